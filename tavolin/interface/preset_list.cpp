#include "tavolin/interface/preset_list.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/base/dialogs/name_entry.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/alerts.h"

#include <algorithm>
#include <utility>

std::optional<std::string> ask_preset_name(const std::string& proposed,
                                           const std::function<std::vector<std::string>()>& names)
{
    const auto is_taken = [&names](const std::string& entered) { return std::ranges::count(names(), entered) > 0; };
    return ask_item_name(proposed, is_taken, "Replace Underpainting Preset");
}

PresetList::PresetList(int16_t object_id, const wchar_t* texts, Presets presets)
    : CDropDownListControl(object_id), m_texts(texts), m_presets(std::move(presets))
{
}

std::wstring PresetList::Text(const wchar_t* key) const
{
    return StringTable::Instance().Lookup(m_texts, key);
}

CellInfo PresetList::CurrentCell() const
{
    const std::string chosen = m_presets.chosen();
    return {chosen, chosen.empty() ? Text(L"Presets") : utf8_to_w(chosen), nullptr, nullptr};
}

std::vector<CellInfo> PresetList::Cells() const
{
    std::vector<CellInfo> cells;
    for (const std::string& name : m_presets.names())
        cells.push_back({name, utf8_to_w(name), nullptr, nullptr});
    cells.push_back({{}, Text(L"Save"), nullptr, nullptr}); // what can be done has no name
    if (!m_presets.chosen().empty())
        cells.push_back({{}, Text(L"Delete"), nullptr, nullptr});
    return cells;
}

void PresetList::SelectionChanged(const CellInfo& cell)
{
    const std::string chosen = m_presets.chosen();
    if (!cell.name.empty())
        m_presets.apply(cell.name);
    else if (cell.label != Text(L"Save"))
        m_presets.remove(chosen);
    else if (const auto name = ask_preset_name(chosen, m_presets.names); name && !m_presets.save(*name))
        show_alert_message(message_not_saved);
    Redraw(true);
}
