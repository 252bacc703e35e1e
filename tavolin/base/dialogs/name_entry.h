#pragma once

#include "platform/toolbox/types.h"

#include <functional>
#include <optional>
#include <string>

// Small questions to the user. Nothing: cancelled.

enum class NameKind { Short = 0, Long = 1 }; // at most 31 or 63 characters
std::optional<std::string> name_entry_dialog(const std::string& name, NameKind kind);

// For a new item of a library. What has the name already is replaced only once the painter agrees to the question, a
// key of "Message Boxes"; else he may choose another name.
std::optional<std::string> ask_item_name(const std::string& proposed,
                                         const std::function<bool(const std::string&)>& is_taken,
                                         const std::string& question);

// A field's text without the spaces around it.
std::string entered_name(ConstPascal text);

// Counted in letters, whatever they take where the name is kept. False after a message.
inline constexpr size_t short_name_length = 31, long_name_length = 63;
bool check_name_length(const std::wstring& name, size_t most = short_name_length);

// The same in a dialog of one's own: item 3 holds the name, of at most 31 characters.
std::optional<std::string> name_entry_dialog(const std::string& name, int16_t dialog);
