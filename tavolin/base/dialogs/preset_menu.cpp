#include "tavolin/base/dialogs/preset_menu.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/base/binding/value_conversion.h"
#include "tavolin/base/dialogs/name_entry.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/menu_lines.h"

#include <algorithm>

namespace
{

constexpr int16_t menu_id = 0; // in no bar
constexpr int16_t no_preset = 1, first_preset = 2;

std::wstring text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Preset Menu", key);
}

} // namespace

PresetMenu::PresetMenu(DialogPtr dialog, int16_t item, const std::string& group, Fields fields)
    : m_file(DataBinding::PresetFile::ForGroup(group)),
      m_fields(std::move(fields)),
      m_menu(NewMenuUnicode(menu_id, L"")),
      m_popup(dialog, item, m_menu, m_choice)
{
    Build({});
}

PresetMenu::~PresetMenu()
{
    DisposeMenu(m_menu);
}

void PresetMenu::Build(const std::wstring& chosen)
{
    clear_menu(m_menu);
    m_names = m_file.GetPresetNames();
    append_menu_text(m_menu, text(L"None"));
    for (const std::wstring& name : m_names)
        append_menu_text(m_menu, StringTable::Instance().LookupPath(name));
    append_menu_line(m_menu);
    append_menu_text(m_menu, text(L"Keep"));
    append_menu_text(m_menu, text(L"Forget"));
    const auto place = std::ranges::find(m_names, chosen);
    m_choice = place == m_names.end() ? no_preset : int16_t(first_preset + (place - m_names.begin()));
    if (m_choice == no_preset)
        DisableItem(m_menu, CountMenuItems(m_menu));
    m_popup.Refresh();
}

void PresetMenu::TrackClick()
{
    const int16_t before = m_choice;
    if (!m_popup.TrackClick())
        return;
    const auto line = int16_t(first_preset + int16_t(m_names.size()));
    if (m_choice < line) {
        const std::wstring name = m_choice == no_preset ? std::wstring() : m_names[size_t(m_choice - first_preset)];
        Build(name);
        if (const auto values = m_file.ReadPreset(name))
            m_fields.show(*values);
        return;
    }
    const bool keeps = m_choice == line + 1;
    m_choice = before;
    keeps ? Keep() : Forget();
}

void PresetMenu::ValuesChanged()
{
    if (m_choice != no_preset)
        Build({});
}

void PresetMenu::Keep()
{
    const std::wstring chosen = m_choice == no_preset ? std::wstring() : m_names[size_t(m_choice - first_preset)];
    std::wstring kept = chosen;
    if (const std::optional<std::string> name = name_entry_dialog("", NameKind::Short); name && !name->empty()) {
        if (std::ranges::find(m_names, utf8_to_w(*name)) != m_names.end()) {
            show_alert_message(message_name_is_taken);
        } else {
            kept = utf8_to_w(*name);
            m_file.StorePreset(kept, m_fields.read());
        }
    }
    Build(kept);
}

void PresetMenu::Forget()
{
    if (m_choice != no_preset)
        m_file.RemovePreset(m_names[size_t(m_choice - first_preset)]);
    Build({});
}

double preset_number(const PresetMenu::Values& values, const char* name, double otherwise)
{
    const auto value = values.find(name);
    if (value == values.end())
        return otherwise;
    try {
        return DataBinding::ConversionPolicy<double>::FromText(value->second);
    } catch (const DataBinding::BadConversion&) {
        return otherwise;
    }
}
