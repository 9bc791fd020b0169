#include "reports/sold_lines.h"

bool SoldLines::read(Store &store, const Slices &slices, const std::function<void(const Row &)> &each,
                     const Going &going) const {
    return readInSlices(store, slices,
                        "SELECT " + select +
                            " FROM opitem i CROSS JOIN outp o ON o.tradeno = i.tradeno "
                            "WHERE {slice} AND o.outmark = 0 AND " +
                            where.sql + ' ' + rest,
                        where.values, each, going);
}
