#include "tavolin/app/preferences/brush_tracking_page.h"

#include "nxcore/strings/wide_string.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/port_graphics.h"
#include "platform/toolbox/quickdraw.h"
#include "tavolin/base/dialogs/dialog_slider.h"
#include "tavolin/base/dialogs/preference_page.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/colour/wheel_geometry.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/interface/pen_drag.h"
#include "tavolin/upcalls/brush_feedback.h"

#include <cmath>
#include <memory>
#include <vector>

namespace
{

constexpr double one = 65536;

// From slow to fast through the colours of the wheel.
uint32_t colour_of_speed(double speed)
{
    constexpr double all_colours = 75;
    constexpr uint32_t full_saturation_half_light = 0x00FF8000, opaque = 0xFF000000;
    const double hue = speed / all_colours * 255;
    return opaque | smooth_hls_to_rgb(uint32_t(hue > 255 ? 0 : hue) << 24 | full_saturation_half_light);
}

class BrushTrackingPage : public PreferencePage
{
public:
    explicit BrushTrackingPage(BrushTrackingSettings& settings)
        : PreferencePage(dialog_id, kPage, PreferencePageNumber::BrushTracking), m_settings(settings)
    {
        if (!IsOpen())
            return;
        constexpr int16_t titles = 2, title_items[] = {13, 14, 20, 21};
        for (const int16_t item : {kScribble, kFirstLine, kSecondLine})
            InstallUserItem(item);
        auto item = int16_t(kFirstSlider);
        for (const BrushTrackingValue& row : brush_tracking_values) {
            const DialogSlider::Range range = {row.minimum, row.maximum, row.step};
            m_sliders.push_back(std::make_unique<DialogSlider>(Dialog(), item, range, m_settings.*row.value,
                                                               slider_text_2dp,
                                                               indexed_text(titles, title_items[item - kFirstSlider])));
            ++item;
        }
    }

private:
    enum Item : int16_t {
        kScribble = 3,
        kFirstSlider = 4,
        kLastSlider = 7,
        kFirstLine = 10,
        kPage = 11,
        kSecondLine = 12
    };
    static constexpr int16_t dialog_id = 20;

    RECT ScribbleArea() const
    {
        Rect place = {};
        GetDialogItem(Dialog(), kScribble, nullptr, nullptr, &place);
        return {place.left, place.top, place.right, place.bottom};
    }

    void DrawItem(int16_t item) override
    {
        if (item == kScribble)
            DrawScribbleArea(true);
        else
            DrawSeparator(item);
    }

    void DrawScribbleArea(bool with_text)
    {
        constexpr int16_t messages = 1, invitation = 76;
        const RECT area = ScribbleArea();
        PortGraphics graphics(*Dialog());
        graphics.FillRect(area, theme::field);
        graphics.FrameRect(area, theme::border);
        graphics.SetFont({{}, float(theme::scaled(theme::text_size))});
        if (with_text)
            graphics.DrawString(
                utf8_to_w(indexed_text(messages, invitation)),
                {float(area.left), float(area.top), float(area.right - area.left), float(area.bottom - area.top)},
                theme::disabled_text, {Align::Centre, Align::Centre});
    }

    void DrawDot(const BrushSavePnt& sample, double speed)
    {
        constexpr double largest_radius = 5;
        const double x = sample.x / one, y = sample.y / one;
        const RECT area = ScribbleArea();
        if (x <= area.left || x >= area.right - 1 || y <= area.top || y >= area.bottom - 1)
            return;
        const auto radius = float(theme::scaled(1) * (0.5 + largest_radius * sample.pressure / one));
        PortGraphics graphics(*Dialog());
        graphics.Clip(RECT{area.left + 1, area.top + 1, area.right - 1, area.bottom - 1});
        graphics.FillPath(Path().Ellipse({float(x) - radius, float(y) - radius, 2 * radius, 2 * radius}),
                          colour_of_speed(speed));
    }

    void Measure(Point press)
    {
        constexpr Fixed straight = 0x10000;
        if (m_measure.IsEmpty())
            DrawScribbleArea(false);
        m_measure.Lift();
        set_pressure_curve(straight, straight);
        PenDrag drag(press);
        while (drag.Follow([&](const BrushSavePnt& sample) {
            if (const auto speed = m_measure.Add(sample))
                DrawDot(sample, *speed);
        })) {
        }
        set_pen_pressure_curve(current_variant());
        m_measure.Adjust(m_settings);
        for (const auto& slider : m_sliders)
            slider->Draw();
    }

    Request PageItemHit(int16_t item, const EventRecord& event) override
    {
        Point place = event.where;
        GlobalToLocal(&place);
        if (item == kScribble)
            Measure(place);
        if (item >= kFirstSlider && item <= kLastSlider)
            m_sliders[size_t(item - kFirstSlider)]->TrackClick(place);
        return Request::GoOn;
    }

    BrushTrackingSettings& m_settings;
    StrokeMeasure m_measure; // of all strokes on the page
    std::vector<std::unique_ptr<DialogSlider>> m_sliders;
};

} // namespace

int16_t brush_tracking_page(BrushTrackingSettings& settings)
{
    return BrushTrackingPage(settings).RunPage();
}
