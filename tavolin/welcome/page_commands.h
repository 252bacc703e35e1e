#pragma once

#include "tavolin/commands/command_items.h"
#include "tavolin/welcome/web_control.h"

#include <string>

// What links of the welcome book do: addresses that begin with "daubery://". Most close the book and act once it is
// gone.

struct PendingWelcomeCommand {
    enum class Mode { None, ActAndReopen, Act } mode = Mode::None;
    std::wstring address;
    void (*action)(const std::wstring& rest) = nullptr; // of the address, behind the prefix; null: nothing
    size_t prefix_length = 0;
};

std::vector<CWebControl::UrlHandler> welcome_url_handlers();

// For the book's keys. False when no book is open.
bool dispatch_welcome_command(const std::wstring& address);

// The link that does the same as the command of a key; empty where there is none.
std::wstring link_of_shortcut(ShortcutCode key);

// The page of the web that a distributor, or else the program, names for a side of the welcome book; may be empty.
std::wstring welcome_channel(bool left);

// "%" and two digits or capitals become one byte. What is no such escape stays.
std::string decode_percent_escapes(const std::string& text);

// The text behind `prefix` in an address that may carry several, each up to a ";". Empty: it is not there.
std::wstring parse_command_parameter(const std::wstring& prefix, const std::wstring& address);
