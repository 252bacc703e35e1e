#pragma once

#include <cstdint>

#include "tavolin/upcalls/scripted_work.h"
#include <string>

std::wstring look_library_path();
