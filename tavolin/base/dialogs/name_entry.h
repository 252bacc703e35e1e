#pragma once

#include "platform/toolbox/types.h"

#include <optional>
#include <string>

// Small questions to the user. Nothing: cancelled.

enum class NameKind { Short = 0, Long = 1 }; // at most 31 or 63 characters
std::optional<std::string> name_entry_dialog(const std::string& name, NameKind kind);

// Counted in letters, whatever they take where the name is kept. False after a message.
inline constexpr size_t short_name_length = 31, long_name_length = 63;
bool check_name_length(const std::wstring& name, size_t most = short_name_length);

// The same in a dialog of one's own: item 3 holds the name, of at most 31 characters.
std::optional<std::string> name_entry_dialog(const std::string& name, int16_t dialog);
