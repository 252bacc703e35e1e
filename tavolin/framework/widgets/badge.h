#pragma once

#include "tavolin/base/binding/click_responder.h"
#include "tavolin/framework/widgets/button.h"

#include <memory>
#include <string>

namespace Framework
{

struct BadgeSetup {
    std::wstring on_picture, off_picture; // of the interface's images; empty: none
    ImageAlign position = ImageAlign::TopRight;
    float scale = 20;                          // percent of the button; from 0 to below 100
    int offset = 0;                            // pixels from its edges
    std::string responder;                     // "event-responder: NAME"; without one a click turns the switch
    DataBinding::IDataSource* shown = nullptr; // a switch that chooses the picture
    std::wstring item_value;
};

// A small picture in a corner of a button that says whether something is on, such as the eye of a layer. The button
// draws it and gives it the clicks on its area.
class Badge : public Object, public DataBinding::IClickSender
{
public:
    explicit Badge(Object* host) : Object(host) {}

    void Configure(const BadgeSetup& setup);

    const NativePicture* GetCurrentPicture() const; // null: nothing to be seen
    ImageAlign GetPosition() const { return m_setup.position; }
    int GetOffset() const { return m_setup.offset; }
    void Place(int host_width, int host_height); // sizes its pictures
    bool Covers(POINT point, SIZE host) const;

    void Click();
    DataBinding::EventClick& ClickEvent() { return m_click; }
    std::wstring GetValueText() const override { return m_setup.item_value; }
    void OnDataChanged(DataBinding::IDataSource* source) override;

private:
    BadgeSetup m_setup;
    std::unique_ptr<NativePicture> m_on, m_off;
    DataBinding::EventClick m_click;
};

} // namespace Framework
