#include "tavolin/effects/tonal/correction_dialog.h"

#include "platform/drawing/graphics.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "tavolin/base/dialogs/mouse_waits.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/tonal/tone_curve.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>

namespace
{

constexpr int16_t dialog_id = 307;
enum Item : int16_t {
    kGraph = 3,
    kMode = 4,
    kFirstChannel = 5,
    kChannelName = 9,
    kReset = 10,
    kReach = 11,
    kAutomatic = 12,
    kBlackPoint = 13,
    kWhitePoint = 14,
    kReadout = 15,
    kPercent = 16,
    kContrast = 17,
    kBrightness = 18,
    kFirstLabel = 19,
    kFirstHandle = 27,
    kLastItem = 41,
};
enum Mode : int16_t { kSliders = 1, kBulge = 2, kDraw = 3, kHandles = 4 };
enum Channel : int { kRed, kGreen, kBlue, kMaster, kChannels };

struct ItemRange {
    int16_t first, last;
};
constexpr ItemRange items_of_mode[] = {
    {}, {kContrast, kBrightness}, {kReach, kWhitePoint}, {kReadout, kPercent}, {kFirstLabel, kLastItem}};

constexpr uint32_t curve_colours[kChannels] = {0xFFE00000, 0xFF00A800, 0xFF0000FF, 0xFF555555};
constexpr int handle_levels[] = {0, 64, 128, 192, 255};
constexpr int near_enough = 3; // levels

struct Curve {
    ToneCurve tones;
    int brightness = 0, contrast = 0; // -50 to 50
    ToneCurve::Handles handles = {};
};

// A level of a channel, and the one that its curve gives it.
struct GraphPoint {
    int from, to;

    friend bool operator==(const GraphPoint&, const GraphPoint&) = default;
};

// Where the levels stand in the graph.
class GraphScale
{
public:
    explicit GraphScale(const Rect& place)
        : m_left(float(place.left + 1)),
          m_bottom(float(place.bottom - 1)),
          m_across(float(place.right - place.left - 2) / 256),
          m_up(float(place.bottom - place.top - 2) / 256)
    {
    }

    float H(int from) const { return m_left + (float(from) + 0.5f) * m_across; }
    float V(int to) const { return m_bottom - (float(to) + 0.5f) * m_up; }
    GraphPoint At(Point place) const
    {
        return {std::clamp(int((float(place.h) - m_left) / m_across), 0, 255),
                std::clamp(int((m_bottom - float(place.v)) / m_up), 0, 255)};
    }

private:
    const float m_left, m_bottom, m_across, m_up;
};

uint8_t level_of(uint32_t colour, int channel)
{
    return uint8_t(colour >> (16 - 8 * channel));
}

class CorrectionDialog
{
public:
    CorrectionDialog() : m_dialog(dialog_id, nullptr)
    {
        if (!m_dialog.IsReady())
            return;
        m_preview.emplace(m_dialog.Target()->Document());
        AddGraph();
        AddChannels();
        AddSliders();
        AddLevelPoints();
        AddReadout();
        AddHandles();
        m_dialog.AddPopup(kMode, modes_menu, m_mode);
        m_dialog.AddButton(kReset, [this] { Reset(); });
        m_dialog.changed = [this] { TakeSettings(); };
        ShowItemsOfMode();
        ShowChannelName();
    }

    std::optional<ToneTables> Run() { return m_dialog.Run() ? std::optional(Tables()) : std::nullopt; }

private:
    static constexpr int16_t modes_menu = 1017;

    Curve& Current() { return m_curves[size_t(m_channel)]; }

    ToneTables Tables() const
    {
        const ToneTable master = m_curves[kMaster].tones.Table();
        const auto through = [&](int channel) {
            ToneTable table = m_curves[size_t(channel)].tones.Table();
            for (uint8_t& level : table)
                level = master[level];
            return table;
        };
        ToneTables tables(master);
        tables.red = through(kRed);
        tables.green = through(kGreen);
        tables.blue = through(kBlue);
        return tables;
    }

    void ShowCurves()
    {
        m_dialog.DrawOwnItem(kGraph);
        m_preview->Show(Tables());
    }

    // Whatever control has changed.
    void TakeSettings()
    {
        if (m_mode != m_shown_mode)
            ShowItemsOfMode();
        const int brightness = Steps(m_brightness), contrast = Steps(m_contrast);
        if (Curve& curve = Current(); brightness != curve.brightness || contrast != curve.contrast) {
            constexpr double step = 0.02772;
            curve.brightness = brightness;
            curve.contrast = contrast;
            curve.tones.Bend(brightness * step, contrast * step);
        }
        for (int channel = kRed; channel <= kBlue; ++channel)
            if (Curve& curve = m_curves[size_t(channel)]; m_handles[size_t(channel)] != curve.handles) {
                curve.handles = m_handles[size_t(channel)];
                curve.tones.PassThrough(curve.handles);
            }
        ShowCurves();
    }

    void Reset()
    {
        m_curves = {};
        m_handles = {};
        ShowSlidersOfChannel();
        m_dialog.RefreshItems();
    }

    // --- Modes and channels

    void ShowItems(const ItemRange& items, bool shown)
    {
        for (int16_t item = items.first; item && item <= items.last; ++item)
            m_dialog.ShowItem(item, shown);
    }

    void ShowItemsOfMode()
    {
        for (const ItemRange& items : items_of_mode) // all modes share one place, which hiding clears
            if (&items != &items_of_mode[m_mode])
                ShowItems(items, false);
        ShowItems(items_of_mode[m_mode], true);
        // Sliders begin at the same place only when all are there. A number that was typed wrong is out of sight now.
        for (int16_t item = kReach; item <= kLastItem; ++item)
            m_dialog.RefreshItem(item);
        m_shown_mode = m_mode;
    }

    void AddChannels()
    {
        for (int channel = kRed; channel < kChannels; ++channel)
            m_dialog.AddOwnItem(int16_t(kFirstChannel + channel),
                                {[this, channel](Graphics& graphics, const Rect& place) {
                                     DrawChannelButton(graphics, place, channel);
                                 },
                                 [this, channel](Point) {
                                     ChooseChannel(channel);
                                     return false;
                                 }});
    }

    void DrawChannelButton(Graphics& graphics, const Rect& place, int channel) const
    {
        const RECT box = {place.left, place.top, place.right, place.bottom};
        graphics.FillRect(box, curve_colours[channel]);
        graphics.FrameRect(box, theme::text);
        if (channel == m_channel)
            graphics.FrameRect({box.left + 1, box.top + 1, box.right - 1, box.bottom - 1}, theme::accent_text,
                               theme::scaled(2));
    }

    void ChooseChannel(int channel)
    {
        m_channel = channel;
        ShowSlidersOfChannel();
        for (int i = kRed; i < kChannels; ++i)
            m_dialog.DrawOwnItem(int16_t(kFirstChannel + i));
        ShowChannelName();
        m_dialog.DrawOwnItem(kGraph);
    }

    void ShowChannelName()
    {
        constexpr int16_t messages = 1, first_name = 473;
        uint8_t text[256];
        get_ind_string(text, messages, int16_t(first_name + m_channel));
        m_dialog.SetItemText(kChannelName, text);
    }

    // --- Brightness and contrast

    static int Steps(Fixed slider) { return (slider * 50 + 0x8000) >> 16; }

    void AddSliders()
    {
        constexpr int16_t contrast_title = 136, brightness_title = 137;
        constexpr DialogSlider::Range range = {-0x10000, 0x10000, 0x10000 / 100};
        m_dialog.AddSlider(kContrast, range, m_contrast, slider_text_percent, contrast_title);
        m_dialog.AddSlider(kBrightness, range, m_brightness, slider_text_percent, brightness_title);
    }

    void ShowSlidersOfChannel()
    {
        m_brightness = Current().brightness * 0x10000 / 50;
        m_contrast = Current().contrast * 0x10000 / 50;
        m_dialog.RefreshItem(kContrast);
        m_dialog.RefreshItem(kBrightness);
    }

    // --- Black and white points

    void AddLevelPoints()
    {
        constexpr int16_t title = 135;
        m_dialog.AddSlider(
            kReach, {0x10000, 256 * 0x10000, 0x10000}, m_reach,
            [](Fixed value) { return std::to_string((value + 0x8000) >> 16); }, title);
        m_dialog.AddButton(kAutomatic, [this] { FindPoints(); });
        m_dialog.AddButton(kBlackPoint, [this] { PickPoint(m_darkest); });
        m_dialog.AddButton(kWhitePoint, [this] { PickPoint(m_brightest); });
    }

    void FindPoints()
    {
        const auto tones = measure_tones(*m_dialog.Target());
        if (!tones)
            return;
        const LevelEnds red = level_ends(tones->red), green = level_ends(tones->green), blue = level_ends(tones->blue);
        m_darkest = uint32_t(red.darkest << 16 | green.darkest << 8 | blue.darkest);
        m_brightest = uint32_t(red.brightest << 16 | green.brightest << 8 | blue.brightest);
        StretchCurves();
    }

    // From the current colour, or with the Alt key to it.
    void PickPoint(uint32_t& point)
    {
        if (m_dialog.Modifiers() & optionKey) {
            set_selected_color_rgb(point);
            return;
        }
        point = current_colors().selected->rgb;
        StretchCurves();
    }

    void StretchCurves()
    {
        for (int channel = kRed; channel <= kBlue; ++channel)
            m_curves[size_t(channel)].tones.Stretch(level_of(m_darkest, channel), level_of(m_brightest, channel));
    }

    // --- Where the mouse is

    void AddReadout()
    {
        m_dialog.AddOwnItem(kReadout,
                            {[this](Graphics& graphics, const Rect& place) { DrawReadout(graphics, place); }});
        m_dialog.AddCheckBox(kPercent, m_percent);
    }

    void DrawReadout(Graphics& graphics, const Rect& place) const
    {
        constexpr int16_t messages = 1, first_label = 477;
        const float height = float(place.bottom - place.top) / 2, width = float(place.right - place.left);
        graphics.FillRect({place.left, place.top, place.right, place.bottom}, theme::face);
        for (int i = 0; i < 2; ++i) {
            std::wstring label;
            get_ind_string_w(label, messages, int16_t(first_label + i));
            const FRect line = {float(place.left), float(place.top) + height * float(i), width, height};
            const int level = i ? m_pointed.to : m_pointed.from;
            const std::wstring value = m_percent ? std::to_wstring(level * 100 / 255) + L'%' : std::to_wstring(level);
            graphics.DrawString(label, line, theme::text, {.vertical = Align::Centre});
            graphics.DrawString(value, line, theme::text, {.horizontal = Align::Far, .vertical = Align::Centre});
        }
    }

    void ShowPointed(GraphPoint pointed)
    {
        if (m_mode != kDraw || pointed == m_pointed)
            return;
        m_pointed = pointed;
        m_dialog.DrawOwnItem(kReadout);
    }

    // --- Points that the curve passes through

    void AddHandles()
    {
        int16_t item = kFirstHandle;
        for (ToneCurve::Handles& handles : m_handles)
            for (int16_t& handle : handles)
                m_dialog.AddNumber(item++, handle, -100, 100);
    }

    // -1: there is none.
    int HandleAt(GraphPoint point) const
    {
        if (m_channel == kMaster || !IsOnCurve(point))
            return -1;
        const auto* const found =
            std::ranges::find_if(handle_levels, [&](int level) { return std::abs(level - point.from) <= near_enough; });
        return found == std::end(handle_levels) ? -1 : int(found - handle_levels);
    }

    // --- The graph

    void AddGraph()
    {
        m_dialog.AddOwnItem(kGraph,
                            {[this](Graphics& graphics, const Rect& place) { DrawGraph(graphics, place); },
                             [this](Point press) { return PressGraph(press); }, [this](Point place) { Hover(place); }});
    }

    void DrawGraph(Graphics& graphics, const Rect& place) const
    {
        const RECT box = {place.left, place.top, place.right, place.bottom};
        const GraphScale scale(place);
        const float line = float(theme::scaled(1));
        graphics.Save();
        graphics.Clip(box);
        graphics.FillRect(box, theme::field);
        const Stroke grid = {.colour = theme::soft_border, .width = line, .dashes = {}};
        for (const int level : {64, 128, 192}) {
            graphics.Line(scale.H(level), float(place.top), scale.H(level), float(place.bottom), grid);
            graphics.Line(float(place.left), scale.V(level), float(place.right), scale.V(level), grid);
        }
        graphics.Line(scale.H(0), scale.V(0), scale.H(255), scale.V(255),
                      {.colour = theme::soft_border, .width = line, .dashes = {4 * line, 4 * line}});
        for (int channel = kRed; channel < kChannels; ++channel)
            DrawCurve(graphics, scale, channel);
        DrawMarks(graphics, scale);
        graphics.Restore();
        graphics.FrameRect(box, theme::border);
    }

    void DrawCurve(Graphics& graphics, const GraphScale& scale, int channel) const
    {
        const ToneCurve& tones = m_curves[size_t(channel)].tones;
        Path path;
        for (int level = 0; level < 256; ++level)
            path.LineTo(scale.H(level), scale.V(tones.Level(level)));
        const int width = channel == m_channel ? 2 : 1;
        graphics.StrokePath(path,
                            {.colour = curve_colours[channel], .width = float(theme::scaled(width)), .dashes = {}});
    }

    // The handles, or where the current colour lies on each curve.
    void DrawMarks(Graphics& graphics, const GraphScale& scale) const
    {
        const auto mark = [&](int channel, int level) {
            const float half = float(theme::scaled(3));
            const float h = scale.H(level), v = scale.V(m_curves[size_t(channel)].tones.Level(level));
            graphics.FillPath(Path().Ellipse({h - half, v - half, 2 * half, 2 * half}), curve_colours[channel]);
        };
        if (m_mode != kHandles)
            for (int channel = kRed; channel <= kBlue; ++channel)
                mark(channel, level_of(current_colors().main.rgb, channel));
        else if (m_channel != kMaster)
            for (const int level : handle_levels)
                mark(m_channel, level);
    }

    bool IsOnCurve(GraphPoint point) const
    {
        return std::abs(m_curves[size_t(m_channel)].tones.Level(point.from) - point.to) <= near_enough;
    }

    void Hover(Point place)
    {
        constexpr int16_t dragging_cursor = 224, cross_cursor = 2, drawing_cursor = 148;
        const GraphPoint point = GraphScale(m_dialog.PlaceOf(kGraph)).At(place);
        ShowPointed(point);
        if (m_mode == kSliders)
            set_cursor(cursor_arrow);
        else if (m_mode == kDraw)
            set_cursor(drawing_cursor);
        else
            set_cursor((m_mode == kBulge ? IsOnCurve(point) : HandleAt(point) >= 0) ? dragging_cursor : cross_cursor);
    }

    bool PressGraph(Point press)
    {
        const GraphPoint point = GraphScale(m_dialog.PlaceOf(kGraph)).At(press);
        switch (m_mode) {
        case kBulge:
            if (IsOnCurve(point))
                DragCurve(press, point);
            break;
        case kDraw:
            DrawFreely(press, point);
            break;
        case kHandles:
            if (const int handle = HandleAt(point); handle >= 0)
                DragHandle(press, size_t(handle));
            break;
        default:
            SysBeep(1);
        }
        return false;
    }

    // Calls `use` for each new place until the button is released.
    template <class Use>
    void FollowMouse(Point place, const Use& use)
    {
        const GraphScale graph(m_dialog.PlaceOf(kGraph));
        while (wait_click_or_drag(place) == MouseWait::Moved) {
            use(graph.At(place));
            ShowCurves();
        }
    }

    void DragCurve(Point press, GraphPoint from)
    {
        const ToneCurve before = Current().tones;
        const int start = before.Level(from.from), reach = (m_reach + 0x8000) >> 16;
        FollowMouse(press, [&](GraphPoint point) {
            Current().tones.Bulge(before, from.from, (point.to - start) / 255.0, reach);
        });
    }

    // With Shift, a straight line from where the last one ended.
    void DrawFreely(Point press, GraphPoint point)
    {
        ToneCurve& curve = Current().tones;
        if ((m_dialog.Modifiers() & shiftKey) && m_last_drawn)
            curve.DrawLine(m_last_drawn->from, m_last_drawn->to, point.from, point.to);
        else
            curve.Set(point.from, point.to);
        m_last_drawn = point;
        ShowCurves();
        FollowMouse(press, [&](GraphPoint next) {
            if (next.from == m_last_drawn->from)
                curve.Set(next.from, next.to);
            else
                curve.DrawLine(m_last_drawn->from, m_last_drawn->to, next.from, next.to);
            m_last_drawn = next;
            ShowPointed(next);
        });
    }

    void DragHandle(Point press, size_t handle)
    {
        int16_t& value = m_handles[size_t(m_channel)][handle];
        FollowMouse(press, [&](GraphPoint point) {
            value = int16_t(std::clamp((point.to - handle_levels[handle]) * 25 / 64, -100, 100));
            Current().handles = m_handles[size_t(m_channel)];
            Current().tones.PassThrough(Current().handles);
            m_dialog.RefreshItem(int16_t(kFirstHandle + 5 * m_channel + int(handle)));
        });
    }

    EffectDialog m_dialog;
    std::optional<TonePreview> m_preview;
    std::array<Curve, kChannels> m_curves;
    int m_channel = kMaster;
    int16_t m_mode = kSliders, m_shown_mode = 0;
    Fixed m_brightness = 0, m_contrast = 0;
    std::array<ToneCurve::Handles, 3> m_handles = {};
    int16_t m_percent = 0;
    GraphPoint m_pointed = {};
    std::optional<GraphPoint> m_last_drawn;

    // Kept from one use to the next
    static inline Fixed m_reach = 128 * 0x10000;
    static inline uint32_t m_darkest = 0, m_brightest = 0xFFFFFF;
};

} // namespace

std::optional<ToneTables> ask_for_correction()
{
    return CorrectionDialog().Run();
}
