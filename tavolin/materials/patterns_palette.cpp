#include "tavolin/materials/patterns_palette.h"

#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "bristlon/store/clone.h"
#include "platform/drawing/theme.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/document/picture.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/interface/choice_item.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/slider_item.h"
#include "tavolin/materials/current_pattern.h"
#include "tavolin/materials/material_selectors.h"
#include "tavolin/materials/moving_preview.h"
#include "tavolin/materials/size_readout.h"
#include "tavolin/upcalls/command_menus.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr int margin = 10, gap = 8, selector_height = 36, slider_height = 36, preview_height = 96;

std::wstring pattern_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Patterns Palette", key);
}

// A document that the painter clones from stands in the palette before the pattern.
const picture* shown_picture()
{
    const picture* const source = clone_points().clone_source;
    return source && source->is_canvas ? source : get_current_pattern();
}

class PatternPreview : public MovingPreview
{
public:
    PatternPreview() : MovingPreview(objects::pattern_preview) {}
    std::wstring HelpText() const override { return pattern_text(L"Preview"); }

protected:
    void ReadRow(int16_t v, int16_t h, int16_t width, uint32_t* pixels) const override
    {
        if (clone_points().clone_source)
            clone_get(v, h, width, pixels);
    }
};

class ScaleSlider : public SliderItem
{
public:
    ScaleSlider() : SliderItem(pattern_text(L"Scale"), objects::pattern_scale) {}
    void Draw(Graphics& graphics) override
    {
        SetEnabled(shown_picture() == get_current_pattern()); // documents have their size
        SliderItem::Draw(graphics);
    }

protected:
    NumberScale Scale() const override { return {0.25f, 4, NumberForm::Percent, NumberScale::Way::ByFactors}; }
    float Number() const override { return float(get_pattern_scale() / 65536.0); }
    void Change(float number) override { set_pattern_scale(to_fixed(number)); }
    void Finish() override { record_pattern_scale(); }
};

class OffsetSlider : public SliderItem
{
public:
    OffsetSlider() : SliderItem(pattern_text(L"Offset"), objects::pattern_offset) {}
    void Draw(Graphics& graphics) override
    {
        SetEnabled(shown_picture() == tiled_picture());
        SliderItem::Draw(graphics);
    }

protected:
    NumberScale Scale() const override { return {}; }
    float Number() const override { return float(get_pattern_offset_fraction()) / 65536; }
    void Change(float number) override { set_pattern_offset(to_fixed(number)); }
    void Finish() override { record_pattern_options(); }
};

class TypeChoice : public ChoiceItem
{
public:
    TypeChoice()
        : ChoiceItem(pattern_text(L"Tiles"),
                     {{int16_t(WrapKind::Plain), pattern_text(L"Straight")},
                      {int16_t(WrapKind::ShiftedRows), pattern_text(L"Rows")},
                      {int16_t(WrapKind::ShiftedColumns), pattern_text(L"Columns")}},
                     {[] { return int16_t(current_pattern_type()); },
                      [](int16_t value) { set_pattern_type(WrapKind(value)); }},
                     objects::pattern_type)
    {
    }
    void Draw(Graphics& graphics) override
    {
        SetEnabled(shown_picture() == tiled_picture());
        ChoiceItem::Draw(graphics);
    }
};

} // namespace

PatternsPalette::PatternsPalette()
    : m_selector(Add(make_pattern_selector())),
      m_preview(Add(std::make_unique<PatternPreview>())),
      m_pattern_width(
          Add(std::make_unique<SizeReadout>(pattern_text(L"Width"), objects::pattern_width,
                                            [] { return shown_picture() ? shown_picture()->width : int16_t(0); }))),
      m_pattern_height(
          Add(std::make_unique<SizeReadout>(pattern_text(L"Height"), objects::pattern_height,
                                            [] { return shown_picture() ? shown_picture()->height : int16_t(0); }))),
      m_type(Add(std::make_unique<TypeChoice>())),
      m_scale(Add(std::make_unique<ScaleSlider>())),
      m_offset(Add(std::make_unique<OffsetSlider>()))
{
}

int PatternsPalette::HeightFor(int) const
{
    return theme::scaled(2 * margin + selector_height + preview_height + 2 * slider_height + 3 * gap);
}

MenuHandle PatternsPalette::Menu() const
{
    constexpr int16_t palette_kind = 181;
    return get_palette_menu(palette_kind);
}

void PatternsPalette::Layout(int width, int)
{
    const int edge = theme::scaled(margin), between = theme::scaled(gap);
    const int right = width - edge, middle = width / 2;
    int top = edge, bottom = edge + theme::scaled(selector_height);
    m_selector->SetPlace({edge, top, right, bottom});

    const auto next_row = [&](int height) {
        top = bottom + between;
        bottom = top + theme::scaled(height);
    };
    next_row(preview_height);
    const int beside = right - theme::scaled(SizeReadout::width), readout = theme::scaled(SizeReadout::height);
    m_preview->SetPlace({edge, top, beside - between, bottom});
    m_pattern_width->SetPlace({beside, top, right, top + readout});
    m_pattern_height->SetPlace({beside, top + readout + between, right, top + 2 * readout + between});
    next_row(slider_height);
    m_type->SetPlace({edge, top, right, bottom});
    next_row(slider_height);
    m_scale->SetPlace({edge, top, middle - between / 2, bottom});
    m_offset->SetPlace({middle + between / 2, top, right, bottom});
}
