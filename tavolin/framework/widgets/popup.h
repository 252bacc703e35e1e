#pragma once

#include "tavolin/base/binding/events.h"
#include "tavolin/framework/core/object.h"

#include <memory>

namespace Framework
{

class Button;

// A button, beside this element, that opens a panel of its own layout and closes it again.
class Popup : public Object
{
public:
    explicit Popup(Object* parent);
    ~Popup() override;

    void LoadAttributes(AttributeMap& attributes) override;
    void BindDataSource() override;
    void FinishLoading() override;

private:
    enum class Placement { None, TopLeft, BottomCentre };
    class Opener;

    void PlacePanel();

    AttributeMap m_button_attributes;
    std::string m_content;
    Placement m_placement = Placement::None;
    Utility::Size m_offset{0, 0};
    std::unique_ptr<DataBinding::DataSource<bool>> m_toggle;
    std::unique_ptr<Opener> m_opener;
    Button* m_button = nullptr; // the parent's
    std::unique_ptr<Object> m_panel;
};

} // namespace Framework
