#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "platform/drawing/graphics.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/quickdraw.h"
#include "tavolin/base/content/application_defaults.h"
#include "tavolin/base/dialogs/dialog_placing.h"
#include "tavolin/base/dialogs/mouse_waits.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/toolbox/random_numbers.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/inverting_pen.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/esoterica/grown_figures.h"
#include "tavolin/effects/mosaic/picture_dialog.h"
#include "tavolin/undo/document_change.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

namespace
{

constexpr Fixed one = 0x10000;

// The same figure until a setting changes.
class GrowthPreview
{
public:
    explicit GrowthPreview(const GrowthSettings& settings) : m_settings(settings) {}

    // False: the painter has gone on meanwhile, and it is not complete.
    bool Draw(Graphics& graphics, const Rect& place) const
    {
        const RepeatableRandomNumbers repeatable;
        const int width = rect_width(place), height = rect_height(place);
        CoverageMap map({0, 0, int16_t(height), int16_t(width)});
        const double radius = std::min(width, height) / 2.0;
        const InputWatch input;
        const bool is_complete =
            draw_branches(map, grow_branches(m_settings, {width / 2.0, height / 2.0}, radius), m_settings,
                          DabProfile::Linear, [&input](float) { return !input.HasMore(); });
        std::vector<uint32_t> row(static_cast<size_t>(width));
        for (int v = 0; v < height; ++v) {
            std::ranges::transform(map.Row(v), row.begin(), [colour = current_colors().main.rgb](uint8_t coverage) {
                return 0xFF000000 | blend_pixels(0xFFFFFF, colour, uint16_t(coverage * 257));
            });
            graphics.CopyPixels(place.left, place.top + v, width, 1, row.data(), width);
        }
        return is_complete;
    }

private:
    const GrowthSettings& m_settings;
};

// All figures of one dialog are one step of Undo.
class GrowthDialog
{
public:
    GrowthDialog() : m_settings(last), m_dialog(dialog_id, nullptr, target_of_growth())
    {
        if (!m_dialog.IsReady())
            return;
        move_dialog_aside(m_dialog.Dialog(), m_dialog.Target()->Document());
        AddSliders();
        m_dialog.AddCheckBox(kHardEdge, m_settings.hard_edge);
        m_dialog.AddCheckBox(kTree, m_settings.is_tree);
        m_dialog.AddOwnItem(kPreview, {.draw = [this](Graphics& graphics, const Rect& place) {
                                if (!m_preview.Draw(graphics, place))
                                    inval_window_rect(m_dialog.Dialog(), place); // once there is time
                            }});
        m_dialog.changed = [this] { m_dialog.DrawOwnItem(kPreview); };
        m_dialog.AddPicturePresses(growing_cursor, [this](Point press) { DragOut(press); });
    }

    void Run()
    {
        if (!m_dialog.IsReady())
            return;
        const bool accepted = m_dialog.Run();
        if (accepted)
            last = m_settings;
        if (accepted && !m_figures.empty()) {
            m_change->Finish();
            record_figures(std::move(m_figures));
        } else if (accepted) {
            message_box_by_key("No Growth");
        }
        m_change.reset();
    }

private:
    static constexpr int16_t dialog_id = 41, growing_cursor = 2;
    enum Item : int16_t { kPreview = 3, kFirstSlider = 4, kHardEdge = 12, kTree = 13 };

    void AddSliders()
    {
        constexpr int16_t first_title = 931;
        const struct {
            Fixed& value;
            DialogSlider::Range range;
            DialogSlider::ValueText text;
        } sliders[] = {{m_settings.length_factor, {0, 3 * one / 2, one / 100}, slider_text_percent},
                       {m_settings.width_factor, {0, 3 * one / 2, one / 100}, slider_text_percent},
                       {m_settings.jitter, {0, one, one / 100}, slider_text_percent},
                       {m_settings.first_width, {one / 1000, one / 3, one / 1000}, slider_text_percent},
                       {m_settings.first_branches, {one, 20 * one, one}, slider_text_whole},
                       {m_settings.levels, {one, 11 * one, one}, slider_text_whole},
                       {m_settings.spread, {0, 205888, 1143}, slider_text_radians},
                       {m_settings.spread_factor, {0, 3 * one / 2, one / 100}, slider_text_percent}};
        int16_t i = 0;
        for (const auto& slider : sliders) {
            m_dialog.AddSlider(int16_t(kFirstSlider + i), slider.range, slider.value, slider.text,
                               int16_t(first_title + i));
            ++i;
        }
    }

    // The circle that the figure will fill follows the mouse.
    void DragOut(Point press)
    {
        const canvas& document = m_dialog.Target()->Document();
        const CurrentPort port(document.window);
        Point place = press;
        int radius = 0;
        const auto invert_circle = [&] {
            const Rect circle = {to_short(press.v - radius), to_short(press.h - radius), to_short(press.v + radius),
                                 to_short(press.h + radius)};
            InvertingPen(document).WindowOval(circle);
        };
        invert_circle();
        while (wait_click_or_drag(place) != MouseWait::Released) {
            invert_circle();
            radius = int(std::lround(std::hypot(place.h - press.h, place.v - press.v)));
            invert_circle();
        }
        invert_circle();
        if (radius > 0)
            Grow(document.WindowToPicturePoint(press), radius * (document.InverseZoom() / 65536.0));
    }

    void Grow(Point middle, double radius)
    {
        const EffectTarget& target = *m_dialog.Target();
        if (const double most = double(max_brush_radius()); most > 0)
            radius = std::min(radius, most);
        if (!m_change) {
            m_change.emplace(target.Document());
            target.PrepareUndo(growth_step);
        }
        const GrownFigure figure = {m_settings,     middle.h * one,           middle.v * one, nearest_fixed(radius),
                                    random_state(), current_colors().main.rgb};
        if (paint_figure(target, figure) != Grown::Painted)
            return;
        target.ShowChange();
        m_figures.push_back(figure);
    }

    static inline GrowthSettings last;

    GrowthSettings m_settings;
    EffectDialog m_dialog;
    const GrowthPreview m_preview{m_settings};
    std::optional<DocumentChange> m_change; // from the first drag on
    std::vector<GrownFigure> m_figures;
};

} // namespace

void growth_command()
{
    GrowthDialog().Run();
}
