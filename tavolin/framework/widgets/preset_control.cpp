#include "tavolin/framework/widgets/preset_control.h"

#include "nxcore/strings/wide_string.h"
#include "platform/drawing/theme.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/framework/core/item_factory.h"
#include "tavolin/framework/services/dialog.h"
#include "tavolin/framework/widgets/button.h"
#include "tavolin/framework/widgets/combo_box.h"
#include "tavolin/framework/widgets/label.h"

#include <algorithm>
#include <map>
#include <utility>

namespace Framework
{

namespace
{

std::wstring own_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"PresetControlStrings", key);
}

// The mark of a changed preset, around a name.
std::wstring marked_name(const std::wstring& name)
{
    constexpr std::wstring_view place = L"{presetName}";
    std::wstring text = own_text(L"PresetsModifiedString");
    if (const size_t at = text.find(place); at != text.npos)
        text.replace(at, place.size(), name);
    return text;
}

std::map<std::string, PresetControl*>& controls()
{
    static std::map<std::string, PresetControl*> live;
    return live;
}

} // namespace

struct PresetControl::MemberListener : DataBinding::IDataListener {
    explicit MemberListener(PresetControl& control) : control(control) {}
    void OnDataChanged(DataBinding::IDataSource*) override { control.KeepChange(); }

    PresetControl& control;
};

class PresetControl::ButtonResponder : public DataBinding::EventResponder
{
public:
    ButtonResponder(PresetControl& control, void (PresetControl::*command)())
        : EventResponder(""), m_control(control), m_command(command)
    {
    }
    void OnClick(intptr_t, intptr_t) override { (m_control.*m_command)(); }

private:
    PresetControl& m_control;
    void (PresetControl::*const m_command)();
};

PresetControl::PresetControl(Object* parent) : Container(parent) {}

PresetControl::~PresetControl()
{
    DeleteChildren();
    if (const auto entry = controls().find(m_id); entry != controls().end() && entry->second == this)
        controls().erase(entry);
}

PresetControl* PresetControl::Find(const std::string& id)
{
    const auto entry = controls().find(id);
    return entry == controls().end() ? nullptr : entry->second;
}

void PresetControl::LoadAttributes(AttributeMap& attributes)
{
    Container::LoadAttributes(attributes);
    SetFlow(Flow::EqualHorizontal);
    m_id = attributes["ID"];
    m_default_key = utf8_to_w(attributes["default"]);
    m_default_name = StringTable::Instance().LookupPath(m_default_key);
    m_allows_custom = attributes["custom"] != "false";
    m_set.Initialize(m_id, m_default_name);
    SetDataSourceName(m_set.GetSelectedName());
    m_caption = GetCaption().empty() ? own_text(L"PresetsComboCaption") : GetCaption();
    if (m_caption == L"none")
        m_caption.clear();
}

void PresetControl::BindDataSource()
{
    controls()[m_id] = this;
    ApplySelection(m_set.Selected().GetValue());
    MakeParts();
    Container::BindDataSource();
    CollectPresetMembers();
}

// --- Its parts

Button* PresetControl::MakeButton(const wchar_t* picture, const wchar_t* tip, void (PresetControl::*command)())
{
    auto* const button = ItemFactory::Instance().Create<Button>("button", this);
    if (!button)
        return nullptr;
    m_responders.push_back(std::make_unique<ButtonResponder>(*this, command));
    button->SetFlowable(false);
    button->SetHasBackground(false);
    button->SetImageAlign(ImageAlign::SizeToFit);
    button->SetToolTip(own_text(tip));
    button->Setup({{0, 0, 1, 1}, ButtonType::Iconic, {}});
    button->SetImagePath(picture);
    button->ClickEvent().AddResponder(m_responders.back().get());
    return button;
}

void PresetControl::MakeParts()
{
    if (m_list)
        return;
    ItemFactory& factory = ItemFactory::Instance();
    if (!m_caption.empty()) {
        factory.CreateChild("label", this,
                            {{"weight", "3"}, {"text-style", "right"}, {"caption", w_to_utf8(m_caption)}});
    }
    m_list = dynamic_cast<ComboBox*>(factory.CreateChild("combo", this,
                                                         {{"weight", "5"},
                                                          {"items", "data-source: " + m_set.GetContentName() + ";"},
                                                          {"data-source", m_set.GetSelectedName()}}));
    if (!m_allows_custom)
        return;
    m_add = MakeButton(L"Presets/add.png", L"PresetsAddTooltip", &PresetControl::AddPreset);
    m_remove = MakeButton(L"Presets/minus.png", L"PresetsDeleteTooltip", &PresetControl::DeletePreset);
    factory.CreateChild("divider", this, {}); // room for the two
    factory.CreateChild("divider", this, {});
}

bool PresetControl::LayoutChildren()
{
    const bool fits = Container::LayoutChildren();
    if (!m_list || !m_add || !m_remove)
        return fits;
    const Utility::Bounds list = m_list->GetBounds();
    const auto side = int32_t(list.height * 0.7);
    const int32_t gap = std::max(GetSpacingX(), theme::scaled(4)), top = list.y + (list.height - side) / 2;
    m_add->SetBounds(list.x + list.width + 2 * gap, top, side, side);
    m_remove->SetBounds(list.x + list.width + 3 * gap + side, top, side, side);
    return fits;
}

// --- Choosing

bool PresetControl::IsModified(const std::wstring& name) const
{
    const std::wstring mark = marked_name({});
    return !mark.empty() && name.find(mark) != name.npos;
}

std::wstring PresetControl::ShownName() const
{
    return m_list ? m_list->GetSelectedText() : std::wstring();
}

std::wstring PresetControl::StoredName(const std::wstring& shown) const
{
    const auto name = std::ranges::find(
        m_stored_names, shown, [](const std::wstring& stored) { return StringTable::Instance().LookupPath(stored); });
    return name == m_stored_names.end() ? shown : *name;
}

void PresetControl::ApplySelection(const std::wstring& name)
{
    m_set.ReloadItems();
    std::vector<std::wstring>& items = m_set.Items();
    if (!IsModified(name))
        if (const auto marked = std::ranges::find_if(items, [this](const auto& item) { return IsModified(item); });
            marked != items.end()) {
            m_set.DeletePreset(*marked);
            items.erase(marked);
        }
    m_stored_names = items;
    for (std::wstring& item : items)
        item = StringTable::Instance().LookupPath(item);
    const bool found = std::ranges::find(items, name) != items.end();
    m_set.PublishItems();
    m_applying = true;
    m_set.ApplyPreset(found && name != m_default_name ? StoredName(name) : StoredName(m_default_name));
    m_applying = false;
}

void PresetControl::OnDataChanged(DataBinding::IDataSource*)
{
    if (!m_applying)
        ApplySelection(m_set.Selected().GetValue());
}

void PresetControl::CollectPresetMembers()
{
    m_members.clear();
    for (Object* const member : preset_control_members(m_id))
        if (DataBinding::IDataSource* const source = member->GetSource()) {
            m_members.push_back(std::make_unique<MemberListener>(*this));
            source->AddListener(m_members.back().get(), false);
        }
    m_applying = true;
    m_set.ApplyPreset(StoredName(m_set.Selected().GetValue()));
    m_applying = false;
}

// --- Keeping

// The changed values are a preset of their own.
void PresetControl::KeepChange()
{
    if (m_applying || !m_list)
        return;
    const std::wstring shown = ShownName();
    const std::wstring name = IsModified(shown) ? shown : marked_name(shown);
    m_applying = true;
    m_set.SavePreset(name);
    m_set.ReloadItems();
    m_stored_names = m_set.Items();
    for (std::wstring& item : m_set.Items())
        item = StringTable::Instance().LookupPath(item);
    m_set.PublishItems();
    m_set.Selected().SetValue(name);
    m_applying = false;
}

bool PresetControl::IsNewPresetName(const std::wstring& name) const
{
    const auto shown = [](const std::wstring& stored) { return StringTable::Instance().LookupPath(stored); };
    return !IsModified(name) && std::ranges::find(m_stored_names, name, shown) == m_stored_names.end();
}

void PresetControl::AddPreset()
{
    if (!run_dialog_layout(L"Add Preset"))
        return;
    const std::wstring name = m_new_name.GetValue();
    m_new_name.SetValue({});
    if (name.empty())
        return;
    if (!IsNewPresetName(name)) {
        show_alert_message(message_name_is_taken);
        return;
    }
    m_set.SavePreset(name);
    m_set.Selected().SetValue(name);
}

void PresetControl::DeletePreset()
{
    const std::wstring name = ShownName();
    if (name.empty() || name == m_default_name || !run_dialog_layout(L"Delete Preset"))
        return;
    m_set.DeletePreset(StoredName(name));
    m_set.Selected().SetValue(m_default_name);
}

} // namespace Framework
