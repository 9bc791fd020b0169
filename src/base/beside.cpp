/*
 * Starts the work with std::async and polls its future every 25 milliseconds, calling `meanwhile`
 * between polls. Work that ends within the first 25 may see no call at all.
 */
#include "base/beside.h"
#include <chrono>
#include <future>

void beside(const std::function<void()> &work, const std::function<void()> &meanwhile) {
    std::future<void> ended = std::async(std::launch::async, work);
    while (ended.wait_for(std::chrono::milliseconds(25)) != std::future_status::ready) meanwhile();
    // get() rethrows what the work threw; without it the exception would be lost.
    ended.get();
}
