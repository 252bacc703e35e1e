#include "tavolin/palettes/composition_items.h"

#include "nxcore/strings/wide_string.h"
#include "platform/drawing/control_parts.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/colour/colour_choice.h"
#include "tavolin/document/guide_changes.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/preset_list.h"
#include "tavolin/interface/slider_item.h"

#include <functional>
#include <numbers>

namespace
{

constexpr float full_turn = 2 * std::numbers::pi_v<float>;

std::wstring guide_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Composition Guides", key);
}

GoldenGridParam& guide_of(GoldenGridParam*)
{
    return current_golden_grid_param();
}
LayoutGridParam& guide_of(LayoutGridParam*)
{
    return current_layout_grid_param();
}
void change(const GoldenGridParam& guide)
{
    change_divine_proportion(guide);
}
void change(const LayoutGridParam& guide)
{
    change_layout_grid(guide);
}

template <class Guide>
Guide& current()
{
    return guide_of(static_cast<Guide*>(nullptr));
}

// `linked` is the field that follows while both are tied together.
template <class Guide, class Value>
class GuideSlider : public SliderItem
{
public:
    GuideSlider(const wchar_t* title, int16_t object_id, NumberScale scale, Value Guide::*field,
                bool Guide::*tie = nullptr, Value Guide::*linked = nullptr)
        : SliderItem(guide_text(title), object_id), m_scale(scale), m_field(field), m_tie(tie), m_linked(linked)
    {
    }

protected:
    NumberScale Scale() const override { return m_scale; }
    float Number() const override { return float(current<Guide>().*m_field) / Part(); }
    void Change(float number) override
    {
        Guide guide = current<Guide>();
        guide.*m_field = Value(number * Part() + (std::is_integral_v<Value> ? 0.5f : 0));
        if (m_tie && guide.*m_tie)
            guide.*m_linked = guide.*m_field;
        change(guide);
    }
    void Finish() override {}

private:
    float Part() const { return m_scale.form == NumberForm::Percent ? 100 : 1; } // guides count whole percents

    const NumberScale m_scale;
    Value Guide::*const m_field;
    bool Guide::*const m_tie;
    Value Guide::*const m_linked;
};

// A box that switches something on, and behind it the colour that it has, if any.
template <class Guide>
class GuideSwitch : public PaletteItem
{
public:
    GuideSwitch(const wchar_t* help, int16_t object_id, bool Guide::*shown, uint32_t Guide::*colour = nullptr)
        : PaletteItem(object_id), m_help(help), m_shown(shown), m_colour(colour)
    {
    }

    void Draw(Graphics& graphics) override
    {
        draw_check_box(graphics, Title().empty() ? Box() : Place(), Title(),
                       {.disabled = !IsEnabled(), .checked = current<Guide>().*m_shown});
        if (!m_colour)
            return;
        graphics.FillRect(Swatch(), IsEnabled() ? 0xFF000000 | current<Guide>().*m_colour : theme::face);
        graphics.FrameRect(Swatch(), theme::border);
    }

    void Click(const EventRecord& event) override
    {
        if (event.message == kTipBounced)
            return;
        Guide guide = current<Guide>();
        if (!m_colour || !contains(Swatch(), {event.where.h, event.where.v}))
            Switch(!(guide.*m_shown));
        else if (pick_color_dialog(guide.*m_colour, guide.*m_colour))
            change(guide);
    }

    bool Take(const palette_obj& sender) override
    {
        if (IsEnabled())
            Switch(sender.HasStateValue() ? sender.GetState() : !(current<Guide>().*m_shown));
        return IsEnabled();
    }

    std::wstring HelpText() const override { return guide_text(m_help); }

protected:
    virtual void Switch(bool on)
    {
        Guide guide = current<Guide>();
        guide.*m_shown = on;
        change(guide);
    }

private:
    // The property bar has room for a single one.
    std::wstring Title() const
    {
        const int width = Place().right - Place().left;
        return width > theme::scaled(80)                ? HelpText()
               : !m_colour && width > theme::scaled(40) ? guide_text(L"Shown Short")
                                                        : std::wstring();
    }
    RECT Box() const
    {
        const RECT& place = Place();
        const int side = theme::scaled(16), top = (place.top + place.bottom - side) / 2;
        return {place.left, top, place.left + side, top + side};
    }
    RECT Swatch() const
    {
        const RECT& place = Place();
        const int left = !Title().empty() ? place.right - theme::scaled(24) : place.left + theme::scaled(20);
        return {left, place.top, place.right, place.bottom};
    }

    const wchar_t* const m_help;
    bool Guide::*const m_shown;
    uint32_t Guide::*const m_colour;
};

// Ties two numbers together: the second takes the value of the first.
template <class Value>
class TieSwitch : public GuideSwitch<LayoutGridParam>
{
public:
    TieSwitch(const wchar_t* help, int16_t object_id, bool LayoutGridParam::*tie, Value LayoutGridParam::*from,
              Value LayoutGridParam::*to)
        : GuideSwitch(help, object_id, tie), m_tie(tie), m_from(from), m_to(to)
    {
    }

protected:
    void Switch(bool on) override
    {
        LayoutGridParam guide = current_layout_grid_param();
        guide.*m_tie = on;
        if (guide.*m_tie)
            guide.*m_to = guide.*m_from;
        change_layout_grid(guide);
    }

private:
    bool LayoutGridParam::*const m_tie;
    Value LayoutGridParam::*const m_from;
    Value LayoutGridParam::*const m_to;
};

std::unique_ptr<PaletteItem> make_preset_list(CompositionGuide guide, int16_t object_id)
{
    return std::make_unique<PresetList>(
        object_id, L"Composition Guides",
        PresetList::Presets{[guide] { return guide_preset_names(guide); },
                            [guide] { return chosen_guide_preset(guide); },
                            [guide](const std::string& name) { apply_guide_preset(guide, name); },
                            [guide](const std::string& name) { delete_guide_preset(guide, name); },
                            [guide](const std::string& name) { return save_guide_preset(guide, name); }});
}

} // namespace

std::vector<PropertyItem> make_composition_items()
{
    using Golden = GoldenGridParam;
    using Grid = LayoutGridParam;
    constexpr int slider = 74, narrow = 58, part = 34, tie = 18, presets = 82, shown = 62;
    constexpr NumberScale sizes = {0.1f, 2, NumberForm::Percent}, opacities = {0, 1, NumberForm::Percent};
    constexpr NumberScale angles = {0, full_turn, NumberForm::Degrees}, counts = {1, 50, NumberForm::Whole};
    std::vector<PropertyItem> items;
    const auto add = [&](PropertySection section, int width, std::unique_ptr<PaletteItem> item) {
        items.push_back({std::move(item), width, {section}});
    };
    const auto golden = [&](int width, auto item) { add(PropertySection::DivineProportion, width, std::move(item)); };
    golden(presets, make_preset_list(CompositionGuide::DivineProportion, objects::golden_presets_popup));
    golden(shown,
           std::make_unique<GuideSwitch<Golden>>(L"Shown", objects::enable_golden_section_update, &Golden::shown));
    golden(narrow,
           std::make_unique<GuideSlider<Golden, uint8_t>>(L"Turn", objects::golden_orientation_update,
                                                          NumberScale{0, 7, NumberForm::Whole}, &Golden::orientation));
    golden(slider, std::make_unique<GuideSlider<Golden, double>>(L"Size", objects::golden_size, sizes, &Golden::size));
    golden(slider,
           std::make_unique<GuideSlider<Golden, double>>(L"Angle", objects::golden_angle, angles, &Golden::angle));
    golden(part, std::make_unique<GuideSwitch<Golden>>(L"Squares", objects::golden_grid_update, &Golden::grid_shown,
                                                       &Golden::grid_color));
    golden(part, std::make_unique<GuideSwitch<Golden>>(L"Spiral", objects::golden_spiral_update, &Golden::spiral_shown,
                                                       &Golden::spiral_color));
    golden(part, std::make_unique<GuideSwitch<Golden>>(L"Diagonals", objects::golden_axis_update, &Golden::axis_shown,
                                                       &Golden::axis_color));
    golden(slider, std::make_unique<GuideSlider<Golden, int16_t>>(L"Opacity", objects::golden_opacity, opacities,
                                                                  &Golden::opacity));
    golden(slider, std::make_unique<GuideSlider<Golden, int16_t>>(
                       L"Levels", objects::golden_levels, NumberScale{0, 20, NumberForm::Whole}, &Golden::levels));

    const auto grid = [&](int width, auto item) { add(PropertySection::LayoutGrid, width, std::move(item)); };
    grid(presets, make_preset_list(CompositionGuide::LayoutGrid, objects::layout_grid_presets_popup));
    grid(shown, std::make_unique<GuideSwitch<Grid>>(L"Shown", objects::enable_layout_grid_update, &Grid::shown));
    grid(narrow, std::make_unique<GuideSlider<Grid, int16_t>>(L"Columns", objects::layout_grid_vertical, counts,
                                                              &Grid::vertical_divisions, &Grid::divisions_linked,
                                                              &Grid::horizontal_divisions));
    grid(tie, std::make_unique<TieSwitch<int16_t>>(L"Equal Divisions", objects::layout_grid_sync_update,
                                                   &Grid::divisions_linked, &Grid::vertical_divisions,
                                                   &Grid::horizontal_divisions));
    grid(narrow, std::make_unique<GuideSlider<Grid, int16_t>>(L"Rows", objects::layout_grid_horizontal, counts,
                                                              &Grid::horizontal_divisions, &Grid::divisions_linked,
                                                              &Grid::vertical_divisions));
    grid(slider, std::make_unique<GuideSlider<Grid, double>>(L"Height", objects::layout_grid_size_vertical, sizes,
                                                             &Grid::vertical_size, &Grid::sizes_linked,
                                                             &Grid::horizontal_size));
    grid(tie, std::make_unique<TieSwitch<double>>(L"Equal Sizes", objects::layout_grid_size_sync_update,
                                                  &Grid::sizes_linked, &Grid::vertical_size, &Grid::horizontal_size));
    grid(slider, std::make_unique<GuideSlider<Grid, double>>(L"Width", objects::layout_grid_size_horizontal, sizes,
                                                             &Grid::horizontal_size, &Grid::sizes_linked,
                                                             &Grid::vertical_size));
    grid(part, std::make_unique<GuideSwitch<Grid>>(L"Upright Lines", objects::layout_grid_vertical_color_update,
                                                   &Grid::vertical_shown, &Grid::vertical_color));
    grid(part, std::make_unique<GuideSwitch<Grid>>(L"Level Lines", objects::layout_grid_horizontal_color_update,
                                                   &Grid::horizontal_shown, &Grid::horizontal_color));
    grid(slider, std::make_unique<GuideSlider<Grid, int16_t>>(L"Opacity", objects::layout_grid_opacity, opacities,
                                                              &Grid::opacity));
    grid(narrow,
         std::make_unique<GuideSlider<Grid, double>>(L"Angle", objects::layout_grid_angle, angles, &Grid::angle));
    return items;
}
