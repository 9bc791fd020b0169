#pragma once
#include "core/server.h"

struct Shop;

/// Signs on while the windows stay alive. Empty when no connection could be made.
std::unique_ptr<Server> signOn(Shop &shop, const ServerLogin &login);

/// The button 測試通道: tries to sign on and tells the user how it went.
void testConnection(Shop &shop, const ServerLogin &login);
