#include "tavolin/framework/widgets/popup.h"

#include "tavolin/base/content/resource_folders.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/framework/core/item_factory.h"
#include "tavolin/framework/core/layout_loader.h"
#include "tavolin/framework/core/window_areas.h"
#include "tavolin/framework/widgets/button.h"

#include <algorithm>

namespace Framework
{

class Popup::Opener : public DataBinding::EventResponder
{
public:
    explicit Opener(Popup& popup) : EventResponder(""), m_popup(popup) {}
    void OnClick(intptr_t, intptr_t) override { m_popup.PlacePanel(); }

private:
    Popup& m_popup;
};

Popup::Popup(Object* parent) : Object(parent), m_opener(std::make_unique<Opener>(*this)) {}

Popup::~Popup() = default;

void Popup::LoadAttributes(AttributeMap& attributes)
{
    Object::LoadAttributes(attributes);
    m_content = attributes["content"];
    const std::string& toggle = attributes["toggle"];
    if (const std::string name = DataBinding::data_source_name(toggle); !name.empty())
        m_toggle = std::make_unique<DataBinding::DataSource<bool>>(
            name, Utility::field_text(toggle, std::string("default:")) == "true");
    m_button_attributes = {{"behaviour", "toggle; retain-focus;"},
                           {"image-button-type", "iconic; no-background"},
                           {"data-source", m_toggle ? m_toggle->GetName() : ""}};
    for (const char* name : {"image-file", "overlay", "enabled", "tool-tip"})
        m_button_attributes[name] = attributes[name];
    const std::string& position = attributes["content-position"];
    m_placement = position == "bottom-center" ? Placement::BottomCentre
                  : position == "top-left"    ? Placement::TopLeft
                                              : Placement::None;
    if (const std::string& offset = attributes["content-offset"]; !offset.empty())
        m_offset = Utility::Size::FromText(mb_to_w(offset));
    SetWeight(0); // the button takes the room
}

void Popup::BindDataSource()
{
    Object::BindDataSource();
    m_button = dynamic_cast<Button*>(ItemFactory::Instance().CreateChild("button", GetParent(), m_button_attributes));
    if (m_button)
        m_button->ClickEvent().AddResponder(m_opener.get());
}

void Popup::FinishLoading()
{
    Object::FinishLoading();
    TNxStringUTF8 path;
    if (m_content.empty())
        return;
    if (find_resource_folder(L"Framework/Popups/" + mb_to_w(m_content), path))
        m_panel.reset(load_layout_file(path, nullptr));
    else
        report_layout_problem("there is no layout \"Popups/" + m_content + "\"");
}

// Beside the button, and on the monitor.
void Popup::PlacePanel()
{
    RECT button = {};
    if (!m_toggle || !m_panel || m_placement == Placement::None || !m_button ||
        !GetWindowRect(m_button->GetWindow(), &button))
        return;
    const Utility::Bounds panel = m_panel->GetBounds(), monitor = get_main_screen_rect();
    POINT corner = {button.left, button.top};
    if (m_placement == Placement::BottomCentre)
        corner = {button.left + (button.right - button.left) / 2 - panel.width / 2, button.bottom};
    const auto kept = [](int32_t at, int32_t length, int32_t from, int32_t room) {
        return std::max(std::min(at, from + room - length), from);
    };
    const auto none_if_unset = [](int32_t length) { return length == Utility::kUnset ? 0 : length; };
    POINT place = {kept(corner.x + none_if_unset(m_offset.x), panel.width, monitor.x, monitor.width),
                   kept(corner.y + none_if_unset(m_offset.y), panel.height, monitor.y, monitor.height)};
    ScreenToClient(program_windows().main, &place);
    m_panel->SetPosition(place.x, place.y);
}

} // namespace Framework
