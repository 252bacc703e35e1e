#include "tavolin/effects/preset_popup.h"

#include "platform/toolbox/text.h"
#include "tavolin/base/toolbox/menu_lines.h"
#include "tavolin/effects/effect_dialog.h"

#include <algorithm>
#include <utility>

PresetPopup::PresetPopup(EffectDialog& dialog, int16_t item, int16_t menu, OSType type)
    : m_dialog(dialog), m_item(item), m_menu(menu), m_presets(type)
{
    Show();
}

void PresetPopup::Show()
{
    const std::string chosen = m_choice > 0 ? m_names[size_t(m_choice - 1)] : std::string();
    m_names = m_presets.Names();
    const auto place = std::ranges::find(m_names, chosen);
    m_choice = m_used_choice = place == m_names.end() ? 0 : int16_t(place - m_names.begin() + 1);
    const MenuHandle menu = MacGetMenu(m_menu);
    for (const std::string& name : m_names)
        if (menu)
            append_menu_text(menu, utf8_to_wide(name));
    m_dialog.AddPopup(m_item, menu, m_choice);
}

std::vector<uint8_t> PresetPopup::NewChoice()
{
    if (m_choice < 1 || std::exchange(m_used_choice, m_choice) == m_choice)
        return {};
    return m_presets.Read(m_names[size_t(m_choice - 1)]);
}

void PresetPopup::Save(std::span<const uint8_t> record)
{
    constexpr int16_t name_dialog = 539, question = 538;
    if (m_presets.Save(record, name_dialog, question))
        Show();
}
