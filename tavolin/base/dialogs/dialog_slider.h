#pragma once

#include "platform/toolbox/dialogs.h"
#include "platform/windows/handles.h"

#include <functional>
#include <string>

// A slider in a dialog, bound to a 16.16 value. It takes the place of a user item: from left to right the title, an
// arrow that steps down, the track, an arrow that steps up, the value.
class DialogSlider
{
public:
    struct Range {
        Fixed minimum, maximum;
        Fixed step; // of the arrows
    };
    using ValueText = std::string (*)(Fixed value); // null: the value is not shown

    DialogSlider(DialogPtr dialog, int16_t item, const Range& range, Fixed& value, ValueText text = nullptr,
                 const std::string& title = {});
    ~DialogSlider();
    DialogSlider(const DialogSlider&) = delete;
    DialogSlider& operator=(const DialogSlider&) = delete;

    std::function<void()> changed;             // the user has changed the value
    std::function<Fixed(Fixed, Fixed)> filter; // from the old and the wanted value to the one to take

    void TrackClick(Point press); // in the dialog's coordinates
    void SetValue(Fixed value);   // kept within the range; tells nobody
    void Enable(bool enable);
    void Draw();

private:
    enum class Arrow { Down, Up };

    RECT Place() const;
    int TitleWidth() const;
    RECT Track() const;
    RECT ArrowBox(Arrow arrow) const;
    void DragKnob(Point place);
    void HoldArrow(Arrow arrow, Point place);
    void Take(Fixed value);

    const DialogPtr m_dialog;
    const int16_t m_item;
    const Range m_range;
    Fixed& m_value;
    const ValueText m_text;
    const std::wstring m_title;
    bool m_enabled = true;
    bool m_pressed = false;
};

// Texts of values
std::string slider_text_percent(Fixed value); // 1.0 is 100%
std::string slider_text_whole(Fixed value);
std::string slider_text_pixels(Fixed value);
std::string slider_text_1dp(Fixed value);
std::string slider_text_2dp(Fixed value);
std::string slider_text_3dp(Fixed value);
