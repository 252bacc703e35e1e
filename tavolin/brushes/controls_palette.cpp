#include "tavolin/brushes/controls_palette.h"

#include "platform/drawing/theme.h"
#include "tavolin/base/binding/data_source.h"
#include "tavolin/brushes/brush_controls.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/control_items.h"
#include "tavolin/brushes/control_sections.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/brushes/wanted_controls.h"
#include "tavolin/interface/scroll_bar_item.h"
#include "tavolin/upcalls/brush_feedback.h"
#include "tavolin/upcalls/palettes.h"

#include <algorithm>

namespace
{

constexpr int margin = 8, step_height = 16, usual_height = 420, least_height = 120;

// A bit for each section.
DataBinding::DataSource<int32_t>& shown_sections()
{
    // As long as the program: sources end with their registry.
    static auto* const sections = new DataBinding::DataSource<int32_t>("brush-control-sections", 0, true);
    return *sections;
}

int32_t bit_of(int16_t section)
{
    const auto& all = brush_control_sections();
    const auto place = std::ranges::find(all, BrushSection(section), &ControlSection::section);
    return place == all.end() ? 0 : 1 << (place - all.begin());
}

class ControlsScrollBar : public ScrollBarItem
{
public:
    explicit ControlsScrollBar(BrushControlsPalette& controls) : m_controls(controls) {}

protected:
    Range GetRange() const override
    {
        const BrushControlsPalette::Steps steps = m_controls.GetSteps();
        return {steps.all, steps.seen, steps.first};
    }
    void MoveTo(int step) override { m_controls.ScrollTo(step); }

private:
    BrushControlsPalette& m_controls;
};

} // namespace

bool is_brush_section_shown(int16_t section)
{
    return is_palette_shown(PaletteId::BrushControls) && shown_sections().GetValue() & bit_of(section);
}

void switch_brush_section(int16_t section)
{
    const int32_t before = is_palette_shown(PaletteId::BrushControls) ? shown_sections().GetValue() : 0;
    shown_sections().SetValue(before ^ bit_of(section));
    show_palette(PaletteId::BrushControls, shown_sections().GetValue() != 0);
    arrange_palette_windows();
}

int32_t shown_brush_sections()
{
    return shown_sections().GetValue();
}

void show_brush_sections(int32_t sections)
{
    shown_sections().SetValue(sections);
    arrange_palette_windows();
}

BrushControlsPalette::BrushControlsPalette()
{
    for (const ControlSection& section : brush_control_sections()) {
        bool is_title = true;
        for (ControlRow& row : section.MakeRows())
            m_rows.push_back({Add(std::move(row.item)), row.height, int16_t(section.section), row.expression,
                              std::exchange(is_title, false)});
    }
    m_scroll_bar = Add(std::make_unique<ControlsScrollBar>(*this));
    m_listener = listen_to_brush_selection([this] { Rearrange(); });
}

BrushControlsPalette::~BrushControlsPalette()
{
    stop_listening_to_brush_selection(m_listener);
}

int BrushControlsPalette::HeightFor(int) const
{
    return theme::scaled(usual_height);
}

int BrushControlsPalette::LeastHeight() const
{
    return theme::scaled(least_height);
}

bool BrushControlsPalette::IsWanted(const Row& row) const
{
    constexpr auto direction = Fixed(ExpressionSource::Angle);
    if (row.expression && brush_control_value(row.expression) != direction)
        return false;
    if (!brush_creator_is_active())
        return shown_sections().GetValue() & bit_of(row.section);
    return row.item->IsEnabled() && brush_wants_control(brush_in_hand(), row.item->ObjectId());
}

// A section has its title when there is something below it.
std::vector<const BrushControlsPalette::Row*> BrushControlsPalette::WantedRows() const
{
    std::vector<const Row*> wanted;
    const Row* title = nullptr;
    for (const Row& row : m_rows) {
        if (row.is_title) {
            title = &row;
        } else if (IsWanted(row)) {
            if (title)
                wanted.push_back(std::exchange(title, nullptr));
            wanted.push_back(&row);
        }
    }
    return wanted;
}

BrushControlsPalette::Steps BrushControlsPalette::GetSteps() const
{
    int height = 0;
    for (const Row* const row : WantedRows())
        height += row->height;
    const int seen = (Window()->portRect.bottom - Window()->portRect.top) / theme::scaled(step_height);
    const int all = (height + 2 * margin + step_height - 1) / step_height;
    return {all, seen, std::clamp(m_first_step, 0, std::max(0, all - seen))};
}

void BrushControlsPalette::ScrollTo(int step)
{
    m_first_step = step;
    Rearrange();
}

bool BrushControlsPalette::Scroll(int notches)
{
    constexpr int steps_a_notch = 3;
    ScrollTo(GetSteps().first + notches * steps_a_notch);
    return true;
}

void BrushControlsPalette::Layout(int width, int height)
{
    const int edge = theme::scaled(margin), right = width - theme::scaled(theme::scroll_bar_width);
    m_scroll_bar->SetPlace({right, 0, width, height});
    int top = edge - GetSteps().first * theme::scaled(step_height);
    for (const Row& row : m_rows)
        row.item->SetShown(false);
    for (const Row* const row : WantedRows()) {
        const int bottom = top + theme::scaled(row->height);
        row->item->SetShown(true);
        row->item->SetPlace({edge, top + theme::scaled(2), right - edge, bottom - theme::scaled(2)});
        top = bottom;
    }
}
