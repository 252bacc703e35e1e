#pragma once

#include "platform/windows/native_window.h"

#include <memory>

// Null for an unknown name; case doesn't matter.
std::shared_ptr<ClassRecord> find_window_class(const wchar_t* name);
