#pragma once

#include <string>

// Switches that an administrator sets for the whole machine; layouts name them.
bool registry_flag_enabled(const std::wstring& name);
