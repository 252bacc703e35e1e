#pragma once

#include "tavolin/upcalls/current_tool.h"

#include <memory>
#include <span>

namespace Tools
{

class CTool;

// What there is to say about a tool beside its class: one row each, in the order of the toolbox.
struct ToolRow {
    // Tools that belong together share a button. It shows the one that was chosen last, and the others while it is
    // held.
    enum class Button : uint8_t { Own, OfRowAbove, OwnInNewSection, Hidden };

    ToolKind kind;
    std::unique_ptr<CTool> (*make)(ToolKind kind);
    Button button;
    const char* key;          // of its icon and its name
    int16_t property_section; // of the property bar
    bool on_pads = false;     // those of the brush creator have a toolbox of their own

    // Scripts and pens remember which of its kin was in use by counting from this one. They made other groups than the
    // toolbox does now.
    ToolKind first_sub_tool = ToolKind::None;
    int16_t sub_tools = 2; // that the text of a script may name
};

std::span<const ToolRow> tool_rows();
const ToolRow* find_tool_row(ToolKind kind); // null: there is no such tool

} // namespace Tools
