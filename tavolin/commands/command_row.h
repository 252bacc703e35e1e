#pragma once

#include "tavolin/document/canvas.h"
#include "tavolin/upcalls/command_request.h"
#include "tavolin/upcalls/ui_conditions.h"

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <type_traits>

// The command table, one row with its function for each command (folder `rows/`):
//
//     {"MenuEdit|Undo", 607, run<undo_last, false>,
//      when(kDocumentOpen, kCanUndo, !kTransformPending).titled(undo_menu_text)},

struct CommandAction {
    void (*perform)(const CommandRequest&);
    bool is_effect = false; // the Last Effect commands repeat it
};

// Calls a function with fixed arguments, behind the current document if it takes one; or with the request.
template <auto function, auto... arguments>
inline constexpr CommandAction run{[](const CommandRequest& request) {
    if constexpr (std::is_invocable_v<decltype(function), const CommandRequest&>)
        function(request);
    else if constexpr (std::is_invocable_v<decltype(function), canvas&, decltype(arguments)...>) {
        if (canvas* const document = current_document())
            function(*document, arguments...);
    } else
        function(arguments...);
}};

template <auto function, auto... arguments>
inline constexpr CommandAction effect{run<function, arguments...>.perform, true};

// What an answer must be. "Not applicable" counts as yes, unless told otherwise.
struct Need {
    int16_t condition = kAlways;
    uint8_t accepted = 0b111; // a bit for each answer

    constexpr Need() = default;
    constexpr Need(UiCondition condition) : condition(condition), accepted(0b110) {}
    constexpr Need(UiCondition condition, uint8_t accepted) : condition(condition), accepted(accepted) {}
    bool IsMet() const { return accepted >> query_ui_condition(condition) & 1; }
};
constexpr Need operator!(UiCondition condition)
{
    return {condition, 0b001};
}
constexpr Need unless(UiCondition condition) // no, or not applicable
{
    return {condition, 0b101};
}
constexpr Need surely(UiCondition condition) // yes, and applicable
{
    return {condition, 0b010};
}

// What a menu shows of a command.
struct CommandState {
    bool enabled = true;
    std::optional<bool> checked; // none: stays as it is
    std::wstring title;          // empty: stays as it is
};

struct CommandLook {
    std::array<Need, 10> needs = {};
    int16_t check = -1;                      // the condition that its check mark tells
    std::wstring (*title)() = nullptr;       // in place of its usual text
    void (*adjust)(CommandState&) = nullptr; // what conditions cannot tell
    bool also_modal = false;                 // stays usable while dialogs and the like grey the menus

    constexpr CommandLook checked(UiCondition condition) const
    {
        CommandLook look = *this;
        look.check = condition;
        return look;
    }
    constexpr CommandLook palette(int16_t visibility_id) const { return checked(UiCondition(visibility_id)); }
    constexpr CommandLook titled(std::wstring (*text)()) const
    {
        CommandLook look = *this;
        look.title = text;
        return look;
    }
    constexpr CommandLook adjusted(void (*function)(CommandState&)) const
    {
        CommandLook look = *this;
        look.adjust = function;
        return look;
    }
    constexpr CommandLook even_modal() const
    {
        CommandLook look = *this;
        look.also_modal = true;
        return look;
    }
};

template <class... Needs>
constexpr CommandLook when(Needs... needs)
{
    CommandLook look;
    size_t place = 0;
    ((look.needs[place++] = needs), ...);
    return look;
}
inline constexpr CommandLook always{};

inline constexpr int16_t no_command_number = 7777;

struct CommandTableRow {
    const char* key;
    int16_t number = no_command_number;
    CommandAction action;
    CommandLook look = always;

    CommandState State() const; // now
};

using CommandRows = std::span<const CommandTableRow>;
std::span<const CommandRows> command_rows();
