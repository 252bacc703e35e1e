#include "tavolin/effects/preset_chooser.h"

#include "tavolin/base/dialogs/dialog_list.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/pascal_strings.h"

PresetChooser::PresetChooser(EffectPresets& presets, int16_t dialog, int16_t question)
    : CDialogHandler({.dialog = dialog}), m_presets(presets), m_question(question), m_names(presets.Names())
{
    if (!IsOpen())
        return;
    m_list = new_dialog_list(Dialog(), kList);
    LAddRow(int16_t(m_names.size()), 0, m_list);
    for (size_t row = 0; row < m_names.size(); ++row)
        LSetCell(m_names[row].data(), int16_t(m_names[row].size()), {int16_t(row), 0}, m_list);
    InstallUserItem(kList);
    ShowButtons();
}

PresetChooser::~PresetChooser()
{
    if (m_list)
        LDispose(m_list);
}

std::optional<std::string> PresetChooser::Choose()
{
    if (!IsOpen() || !RunModal() || m_deletes || m_chosen.empty())
        return {};
    return m_chosen;
}

std::string PresetChooser::Selected() const
{
    Point cell = {0, 0};
    return LGetSelect(true, &cell, m_list) ? m_names[size_t(cell.v)] : std::string();
}

void PresetChooser::ShowButtons()
{
    m_accept_enabled = !Selected().empty();
    EnableControl(kLoad, m_accept_enabled);
    EnableControl(kDelete, m_accept_enabled);
}

void PresetChooser::DrawItem(int16_t)
{
    draw_dialog_list(Dialog(), m_list);
}

CDialogHandler::Request PresetChooser::ItemHit(int16_t item, const EventRecord& event)
{
    if (item == kDelete && m_accept_enabled) {
        m_deletes = true;
        DeleteSelected();
        return Request::Accept;
    }
    if (item != kList)
        return Request::GoOn;
    Point place = event.where;
    GlobalToLocal(&place);
    const bool twice = LClick(place, int16_t(event.modifiers), m_list);
    ShowButtons();
    return twice && m_accept_enabled ? Request::Accept : Request::GoOn;
}

void PresetChooser::DeleteSelected()
{
    constexpr int16_t yes = 1;
    const PascalName name(Selected()), none("");
    ParamText(name.text, none.text, none.text, none.text);
    if (caution_alert(m_question) == yes)
        m_presets.Delete(Selected());
}

bool PresetChooser::Accept()
{
    m_chosen = Selected();
    return true;
}
