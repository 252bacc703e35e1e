#include "tavolin/materials/gradient_editor.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/port_graphics.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/dialog_slider.h"
#include "tavolin/base/dialogs/mouse_waits.h"
#include "tavolin/base/dialogs/popup_control.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/colour/colour_choice.h"
#include "tavolin/colour/colour_return.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/rects.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/materials/current_gradation.h"
#include "tavolin/materials/gradient_edit.h"
#include "tavolin/materials/gradient_library.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace
{

constexpr Fixed one = 0x10000;

// Where things lie in the field of the dialog: handles of segments, the colours, markers of points.
struct Strip {
    explicit Strip(const Rect& field)
        : left(field.left + theme::scaled(8)),
          right(field.right - theme::scaled(8) - 1),
          top(field.top + theme::scaled(16)),
          bottom(field.bottom - theme::scaled(14))
    {
    }

    int ColumnAt(Fixed position) const { return left + int((int64_t(position) * (right - left) + one / 2) >> 16); }
    Fixed PositionAt(int column) const
    {
        return Fixed(int64_t(std::clamp(column, left, right) - left) * one / (right - left));
    }
    Fixed Step() const { return one / (right - left); }

    bool HoldsColours(Point place) const
    {
        return place.v >= top && place.v < bottom && place.h >= left && place.h <= right;
    }
    bool HitsPoint(Point place, Fixed position) const
    {
        return place.v >= bottom && std::abs(place.h - ColumnAt(position)) <= theme::scaled(6);
    }
    bool HitsSegment(Point place, Fixed middle) const
    {
        return place.v < top && std::abs(place.h - ColumnAt(middle)) <= theme::scaled(6);
    }

    const int left, right, top, bottom; // of the colours; the right column is one of them
};

Fixed middle_of(const Gradation& gradation, size_t segment)
{
    const Fixed from = gradation.points[segment].position, to = gradation.points[segment + 1].position;
    return from + Fixed(int64_t(to - from) * gradation.segments[segment].midpoint / one);
}

class GradientEditor : public CDialogHandler
{
public:
    GradientEditor()
        : CDialogHandler({.dialog = 32}),
          m_edit(current_gradation()),
          m_before(current_gradation()),
          m_shown(current_gradation()),
          m_colours(current_colors())
    {
        if (!IsOpen())
            return;
        InstallUserItem(kField);
        InstallUserItem(kColour);
        constexpr int16_t slider_titles = 2, softness = 100, blend_menu = 176;
        m_slider =
            std::make_unique<DialogSlider>(Dialog(), kSoftness, DialogSlider::Range{0, one, one / 256}, m_softness,
                                           slider_text_percent, indexed_text(slider_titles, softness));
        m_slider->changed = [this] {
            m_edit.SetSlope(3 * (one - m_softness));
            ShowChange();
        };
        m_blends = std::make_unique<PopupControl>(Dialog(), kBlend, blend_menu, m_blend);
        SetControlValue(kLinear, m_edit.IsLinear());
        ShowSelection();
        m_listener = listen_to_colors(set_point_colour_from_selection);
        OpenOne() = this;
    }

    ~GradientEditor() override
    {
        OpenOne() = nullptr;
        stop_listening_to_colors(m_listener);
    }

    static GradientEditor*& OpenOne()
    {
        static GradientEditor* open = nullptr;
        return open;
    }

    void TakeChosenColour()
    {
        if (ColourLoan::IsOn()) // a sample is painted
            return;
        const PaintColour* const selected = current_colors().selected;
        const bool other_one = std::exchange(m_selected_colour, selected) != selected;
        if (!selected || other_one || !m_edit.SelectedPoint() || selected->rgb == SelectedColour() ||
            selected->chosen == SelectedColour())
            return;
        m_edit.SetColour(selected->rgb);
        ShowChange();
        RedrawObjects(objects::current_color, true);
    }

    void GiveBack() const
    {
        set_main_and_additional_colors(m_colours.main.chosen, m_colours.additional.chosen);
        set_current_gradation(m_before);
    }

private:
    enum Item : int16_t { kField = 3, kSoftness = 4, kBlend = 6, kLinear = 7, kColour = 8 };

    Rect PlaceOf(int16_t item) const
    {
        Rect place = {};
        GetDialogItem(Dialog(), item, nullptr, nullptr, &place);
        return place;
    }

    // --- Drawing

    void DrawItem(int16_t item) override { item == kField ? DrawField() : DrawColour(); }

    void DrawField()
    {
        const Rect place = PlaceOf(kField);
        NativeBitmap picture(rect_width(place), rect_height(place));
        Graphics graphics(picture);
        graphics.Clear(theme::face);
        const Strip strip({0, 0, to_short(rect_height(place)), to_short(rect_width(place))});
        for (int column = strip.left; column <= strip.right; ++column) {
            const uint32_t colour = m_edit.Result().PlainColourAt(strip.PositionAt(column)) | 0xFF000000;
            graphics.FillRect({column, strip.top, column + 1, strip.bottom}, colour);
        }
        graphics.FrameRect({strip.left - 1, strip.top - 1, strip.right + 2, strip.bottom + 1}, theme::border);
        DrawSegments(graphics, strip);
        DrawPoints(graphics, strip);
        PortGraphics(*Dialog()).DrawBitmap(picture, float(place.left), float(place.top));
    }

    void DrawSegments(Graphics& graphics, const Strip& strip) const
    {
        const auto scale = float(theme::scale());
        for (size_t i = 0; i < m_edit.Result().segments.size(); ++i) {
            const auto x = float(strip.ColumnAt(middle_of(m_edit.Result(), i))) + 0.5f,
                       y = float(strip.top) - 8 * scale;
            const bool selected = m_edit.SelectedSegment() == int(i);
            const Path handle = Path().Ellipse({x - 4 * scale, y - 4 * scale, 8 * scale, 8 * scale});
            graphics.FillPath(handle, selected ? theme::accent : theme::button);
            graphics.StrokePath(handle, {theme::border, scale, false, {}});
        }
    }

    // A house whose roof points at its colour, which it also shows.
    void DrawPoints(Graphics& graphics, const Strip& strip) const
    {
        const auto scale = float(theme::scale());
        const float half = 5 * scale, height = 12 * scale;
        for (size_t i = 0; i < m_edit.Result().points.size(); ++i) {
            const GradationPoint& point = m_edit.Result().points[i];
            const auto x = float(strip.ColumnAt(point.position)) + 0.5f, y = float(strip.bottom) + 1;
            const bool selected = m_edit.SelectedPoint() == int(i);
            const Path marker = Path()
                                    .MoveTo(x, y)
                                    .LineTo(x + half, y + half)
                                    .LineTo(x + half, y + height)
                                    .LineTo(x - half, y + height)
                                    .LineTo(x - half, y + half)
                                    .Close();
            graphics.FillPath(marker, point.colour | 0xFF000000);
            graphics.StrokePath(marker,
                                {selected ? theme::accent : theme::border, (selected ? 2 : 1) * scale, false, {}});
        }
    }

    void DrawColour()
    {
        const Rect place = PlaceOf(kColour);
        const RECT box = {place.left, place.top, place.right, place.bottom};
        PortGraphics graphics(*Dialog());
        graphics.FillRect(box, m_edit.SelectedPoint() ? SelectedColour() | 0xFF000000 : theme::face);
        graphics.FrameRect(box, theme::border);
    }

    uint32_t SelectedColour() const { return m_edit.Result().points[size_t(*m_edit.SelectedPoint())].colour; }

    // --- What changes

    void ShowChange()
    {
        m_shown = m_edit.Result();
        set_current_gradation(m_shown);
        DrawField();
        DrawColour();
    }

    void ShowSelection()
    {
        const std::optional<int> point = m_edit.SelectedPoint(), segment = m_edit.SelectedSegment();
        if (point)
            m_slider->SetValue(one - m_edit.Result().points[size_t(*point)].slope / 3);
        m_slider->Enable(point && !m_edit.IsLinear());
        if (segment)
            m_blend = int16_t(m_edit.Result().segments[size_t(*segment)].blend);
        m_blends->Enable(segment.has_value());
        m_blends->Refresh();
        DrawField();
        DrawColour();
    }

    // The colour controls of palettes show the point's colour then, and change it.
    void ShowSelectedPoint()
    {
        ShowSelection();
        ShowChange();
        if (m_edit.SelectedPoint())
            set_selected_color_rgb(SelectedColour());
    }

    void ChooseColour()
    {
        uint32_t chosen = 0;
        if (m_edit.SelectedPoint() && pick_color_dialog(SelectedColour(), chosen))
            set_selected_color_rgb(chosen);
    }

    // Another gradient may be chosen in a palette, or this one be laid in another way.
    Request HandleEvent(const EventRecord& event) override
    {
        const Request request = CDialogHandler::HandleEvent(event);
        const Gradation& now = current_gradation();
        if (now == m_shown)
            return request;
        const std::optional<int> point = m_edit.SelectedPoint();
        const bool same_colours = now.points == m_shown.points && now.colours == m_shown.colours;
        if (same_colours)
            m_before.TakeLayout(now);
        else
            m_before = now;
        m_shown = now;
        m_edit = GradientEdit(now);
        if (same_colours && point)
            m_edit.SelectPoint(*point);
        SetControlValue(kLinear, m_edit.IsLinear());
        ShowSelection();
        return request;
    }

    void DragPoint(Point place)
    {
        const Strip strip(PlaceOf(kField));
        while (wait_click_or_drag(place) == MouseWait::Moved) {
            m_edit.MovePoint(strip.PositionAt(place.h));
            ShowChange();
        }
    }

    void ClickField(Point place, const EventRecord& event)
    {
        const Strip strip(PlaceOf(kField));
        const Gradation& shown = m_edit.Result();
        // Inner points come first: the outer ones cannot move out of their way.
        std::vector<int> points;
        for (int i = 1; i + 1 < m_edit.PointCount(); ++i)
            points.push_back(i);
        points.push_back(0);
        points.push_back(m_edit.PointCount() - 1);
        for (const int i : points)
            if (strip.HitsPoint(place, shown.points[size_t(i)].position)) {
                const bool again = m_edit.SelectedPoint() == i && event.when - m_last_click < GetDblTime();
                m_last_click = event.when;
                m_edit.SelectPoint(i);
                ShowSelectedPoint();
                again ? ChooseColour() : DragPoint(place);
                return;
            }
        for (size_t i = 0; i < shown.segments.size(); ++i)
            if (strip.HitsSegment(place, middle_of(shown, i))) {
                m_edit.SelectSegment(int(i));
                ShowSelection();
                return;
            }
        const bool takes_main = event.modifiers & optionKey;
        if (strip.HoldsColours(place) &&
            m_edit.AddPoint(strip.PositionAt(place.h),
                            takes_main ? std::optional(current_colors().main.rgb) : std::nullopt)) {
            ShowSelectedPoint();
            DragPoint(place);
        }
    }

    Request ItemHit(int16_t item, const EventRecord& event) override
    {
        Point place = event.where;
        GlobalToLocal(&place);
        if (item == kField)
            ClickField(place, event);
        if (item == kSoftness)
            m_slider->TrackClick(place);
        if (item == kColour)
            ChooseColour();
        if (item == kBlend && m_blends->TrackClick()) {
            m_edit.SetBlend(GradationBlend(m_blend));
            ShowChange();
        }
        if (item == kLinear) {
            m_edit.SetLinear(!m_edit.IsLinear());
            SetControlValue(kLinear, m_edit.IsLinear());
            ShowSelection();
            ShowChange();
        }
        return Request::GoOn;
    }

    bool FilterKey(uint8_t character, const EventRecord&) override
    {
        const Fixed step = Strip(PlaceOf(kField)).Step();
        const auto move = [&](Fixed by) {
            if (const std::optional<int> point = m_edit.SelectedPoint())
                m_edit.MovePoint(m_edit.Result().points[size_t(*point)].position + by);
        };
        switch (character) {
        case kHomeCharacter:
            m_edit.SelectPoint(0);
            break;
        case kEndCharacter:
            m_edit.SelectPoint(m_edit.PointCount() - 1);
            break;
        case kBackspaceCharacter:
        case kDeleteCharacter:
            m_edit.DeletePoint();
            break;
        case kTabCharacter:
            m_edit.SelectNextPoint();
            break;
        case kLeftArrowCharacter:
            move(-step);
            break;
        case kRightArrowCharacter:
            move(step);
            break;
        default:
            return false;
        }
        ShowSelectedPoint();
        return true;
    }

    GradientEdit m_edit;
    Gradation m_before; // comes back with Cancel
    Gradation m_shown;  // as palettes have it
    const CurrentColors m_colours;
    const PaintColour* m_selected_colour = current_colors().selected;
    int m_listener = 0;
    Fixed m_softness = one;
    int16_t m_blend = 1;
    uint32_t m_last_click = 0;
    std::unique_ptr<DialogSlider> m_slider;
    std::unique_ptr<PopupControl> m_blends;
};

} // namespace

void set_point_colour_from_selection()
{
    if (GradientEditor* const editor = GradientEditor::OpenOne())
        editor->TakeChosenColour();
}

void edit_gradation()
{
    const ColourReturn no_choice; // for selected texts and shapes
    GradientEditor editor;
    if (!editor.IsOpen())
        return;
    if (editor.RunModal())
        record_current_gradation();
    else
        editor.GiveBack();
}
