#include "tavolin/framework/widgets/picture_list.h"

#include "tavolin/framework/core/item_factory.h"
#include "tavolin/framework/core/window_areas.h"
#include "tavolin/framework/widgets/button.h"
#include "tavolin/framework/widgets/group_box.h"
#include "tavolin/framework/widgets/label.h"

#include <algorithm>
#include <utility>

namespace Framework
{

void PictureList::LoadAttributes(AttributeMap& attributes)
{
    Object::LoadAttributes(attributes);
    m_on_click = attributes["onClick"];
}

void PictureList::BindDataSource()
{
    Object::BindDataSource();
    if (const std::string name = GetContentSourceName(); !name.empty())
        m_content.Bind(name, [this](auto*) { TakeEntries(); });
}

void PictureList::SetBounds(int32_t x, int32_t y, int32_t width, int32_t height)
{
    Object::SetBounds(x, y, width, height);
    PlaceParts();
}

void PictureList::Show()
{
    Object::Show();
    for (Object* const child : GetChildren())
        child->Show();
}

void PictureList::Hide()
{
    Object::Hide();
    for (Object* const child : GetChildren())
        child->Hide();
}

int PictureList::IndexOfKey(const std::wstring& key) const
{
    const auto entry = std::ranges::find(m_entries, key, &NativePicturePromise::GetKey);
    return entry == m_entries.end() ? -1 : int(entry - m_entries.begin());
}

// A click may have changed the entries, and its button is still at work.
void PictureList::RemoveButtons()
{
    for (Button* const button : m_buttons)
        delete_element_later(button);
    m_buttons.clear();
}

void PictureList::MakeButton(const NativePicturePromise& entry, DataBinding::EventResponder& responder)
{
    auto* const button = ItemFactory::Instance().Create<Button>("button", m_box);
    if (!button)
        return;
    m_buttons.push_back(button);
    button->SetFlowable(false);
    button->SetHasBackground(false);
    button->SetDataSourceName(GetDataSourceName());
    button->SetToolTip(entry.GetDisplayName());
    PrepareButton(*button);
    button->Setup({{0, 0, 1, 1}, ButtonType::Iconic, entry.GetKey()});
    button->ClickEvent().AddResponder(&responder);
    FinishButton(*button);
}

void PictureList::TakeEntries()
{
    const Entries before = std::exchange(m_entries, m_content.GetValue()); // keeps the pictures that both have
    if (!m_buttons.empty() && m_entries == before) { // but some look different
        PlaceParts();
        return;
    }
    RemoveButtons();
    if (!m_label && !GetCaption().empty()) {
        m_label_height = int(layout_unit());
        m_label = new Label(this);
        m_label->SetFlowable(false);
        m_label->CreateWithText(GetCaption(), {0, 0, 1, m_label_height});
    }
    if (!m_box) {
        m_box = new GroupBox(this);
        m_box->SetFlowable(false);
        m_box->CreateWithBounds({0, m_label_height, 1, 1}, {});
    }
    PrepareParts();
    DataBinding::EventResponder* const responder =
        DataBinding::EventResponderRegistry::Instance().Find(DataBinding::responder_name(m_on_click));
    if (responder && GetSource())
        for (const NativePicturePromise& entry : Entries(m_entries))
            MakeButton(entry, *responder);
    PlaceParts();
    if (GetSource())
        OnDataChanged(GetSource());
}

void PictureList::PlaceButton(size_t index, float x, float y, float size)
{
    Button& button = *m_buttons[index];
    button.SetBounds(int32_t(x), int32_t(y), int32_t(size), int32_t(size));
    if (const NativePicture* const picture = m_entries[index].Get())
        button.SetPicture(picture);
    if (!button.IsShown() && IsShown())
        button.Show();
}

} // namespace Framework
