#include "tests/end_to_end/replay/painters_choice.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/selection.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/masks/channel_commands.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/view_rotation.h"
#include "tavolin/views/view_zoom.h"

std::vector<cruiser*> items_of(canvas& document)
{
    std::vector<cruiser*> items;
    for_each_layer_and_group_in(document, [&items](cruiser& item) { items.push_back(&item); });
    return items;
}

PaintersChoice::PaintersChoice(canvas& document)
    : m_tool(current_tool_kind()),
      m_zoom(document.view_state.zoom),
      m_rotation(document.view_state.rotation),
      m_path_mode(document.path_mode),
      m_path_mode_alt(document.path_mode_alt)
{
    const std::vector<cruiser*> items = items_of(document);
    for (size_t i = 0; i < items.size(); ++i) {
        if (items[i] == document.current_layer)
            m_current = i;
        else if (items[i]->selected)
            m_others.push_back(i);
    }
    while (m_channel_row < channel_item_count(&document) &&
           channel_item_at_row(&document, m_channel_row) != document.current_channel_item)
        ++m_channel_row;
    if (document.selection_active)
        m_selection = capture_selection(&document, true);
}

PaintersChoice::~PaintersChoice() = default;

void PaintersChoice::In(canvas& document) const
{
    if (current_tool_kind() != m_tool)
        new_tool(m_tool);
    if (document.view_state.zoom != m_zoom || document.view_state.rotation != m_rotation) {
        set_view_scale(m_zoom, *get_current_edit_area());
        set_view_rotation(*get_current_edit_area(), m_rotation / 65536.0);
    }
    const std::vector<cruiser*> items = items_of(document);
    const auto choose = [&](size_t index, bool extend) {
        if (index < items.size())
            select_layer(&document, items[index], extend);
    };
    clear_current_layer(&document, false);
    for (const size_t other : m_others)
        choose(other, true);
    if (m_current)
        choose(*m_current, !m_others.empty());
    refresh_channels_palette();
    click_channel_item(document, channel_item_at_row(&document, m_channel_row), false);
    if (m_selection && !document.selection_active) {
        m_selection->document = &document;
        document.path_mode = false;
        restore_selection_shown(*m_selection);
    }
    document.path_mode = m_path_mode;
    document.path_mode_alt = m_path_mode_alt;
}
