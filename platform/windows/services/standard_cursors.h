#pragma once

#include "platform/windows/handles.h"

#include <string>

HCURSOR standard_cursor(const std::wstring& name); // shared; null for an unknown name
