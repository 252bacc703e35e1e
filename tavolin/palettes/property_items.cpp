#include "tavolin/palettes/property_items.h"

#include "platform/drawing/theme.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection_edges.h"
#include "tavolin/fills/paint_bucket.h"
#include "tavolin/interface/button_item.h"
#include "tavolin/interface/choice_item.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/slider_item.h"
#include "tavolin/layers/layer_options.h"
#include "tavolin/materials/fill_source.h"
#include "tavolin/materials/material_selectors.h"
#include "tavolin/palettes/composition_items.h"
#include "tavolin/palettes/perspective_grid_items.h"
#include "tavolin/palettes/property_bar.h"
#include "tavolin/palettes/shape_items.h"
#include "tavolin/palettes/view_items.h"
#include "tavolin/selection/magic_wand.h"
#include "tavolin/selection/path_commands.h"
#include "tavolin/text/text_controls.h"
#include "tavolin/upcalls/brush_feedback.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/views/tools/crop_tool.h"
#include "tavolin/views/tools/transform_tool.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace
{

std::wstring bar_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Property Bar", key);
}

// From 0 to 255.
class LevelSlider : public SliderItem
{
public:
    using Read = int (*)();
    using Write = void (*)(int value);
    LevelSlider(const wchar_t* title, int16_t object_id, Read read, Write write)
        : SliderItem(bar_text(title), object_id), m_read(read), m_write(write)
    {
    }

protected:
    NumberScale Scale() const override { return {0, 255, NumberForm::Whole}; }
    float Number() const override { return float(m_read()); }
    void Change(float number) override { m_write(int(number)); }
    void Finish() override {}

private:
    const Read m_read;
    const Write m_write;
};

// One side of the crop tool's ratio. The slider goes through whole numbers; any can be typed, such as the sides of a
// sheet of paper.
class RatioSlider : public SliderItem
{
public:
    RatioSlider(const wchar_t* title, int16_t object_id, double CropRatio::*side)
        : SliderItem(bar_text(title), object_id), m_side(side)
    {
    }

protected:
    NumberScale Scale() const override { return {1, 20, NumberForm::Number, NumberScale::Way::Even, 1}; }
    NumberScale ScaleOfTyping() const override { return {0.1f, 10000, NumberForm::Number, NumberScale::Way::Even, 1}; }
    float Number() const override { return float(crop_ratio().*m_side); }
    std::wstring ValueText() const override
    {
        return number_text(Number(), Number() == std::floor(Number()) ? NumberForm::Whole : NumberForm::Number);
    }
    void Change(float number) override { crop_ratio().*m_side = number; }
    void Finish() override {}

private:
    double CropRatio::*const m_side;
};

// Of the picked selection paths, in pixels; they follow when the slider stands.
class PathFeather : public SliderItem
{
public:
    PathFeather() : SliderItem(bar_text(L"Feather"), objects::path_feather) {}

protected:
    NumberScale Scale() const override { return {0, 50, NumberForm::Whole}; }
    float Number() const override { return m_dragged.value_or(float(picked_path_feather(current_document())) / 65536); }
    void Change(float number) override { m_dragged = number; }
    void Finish() override
    {
        if (m_dragged)
            set_picked_path_feather(current_document(), Fixed(*m_dragged * 65536));
        m_dragged.reset();
    }

private:
    std::optional<float> m_dragged;
};

class CropSize : public PaletteItem
{
public:
    CropSize() : PaletteItem(objects::crop_width) {}

    void Draw(Graphics& graphics) override
    {
        const canvas* const document = current_document();
        const Rect crop = document ? document->crop_rect : Rect{};
        if (is_empty_rect(crop))
            return;
        const RECT& place = Place();
        const FRect area = {float(place.left), float(place.top), float(place.right - place.left),
                            float(place.bottom - place.top)};
        graphics.SetFont({{}, float(theme::scaled(theme::text_size))});
        graphics.DrawString(std::to_wstring(rect_width(crop)) + L" \u00D7 " + std::to_wstring(rect_height(crop)), area,
                            theme::text, {Align::Near, Align::Centre, false, false, false});
    }
};

// The value of the objects: 2 new, 1 add, 0 subtract.
ChoiceItem::Source mode_source(SelectionMode& (*mode)())
{
    return {[mode] { return int16_t(2 - int16_t(mode())); },
            [mode](int16_t value) { mode() = SelectionMode(2 - value); }};
}

std::vector<ChoiceItem::Choice> mode_choices()
{
    return {{2, bar_text(L"New")}, {1, bar_text(L"Add")}, {0, bar_text(L"Subtract")}, {-1, bar_text(L"Intersect")}};
}

template <class Value>
void change_bucket(Value BucketOptions::*option, Value value)
{
    BucketOptions options = bucket_options();
    options.*option = value;
    set_bucket_options(options);
}

std::unique_ptr<PaletteItem> make_fill_choice()
{
    std::vector<ChoiceItem::Choice> sources;
    for (const auto& [source, name] : {std::pair{FillSource::Colour, L"Colour"},
                                       {FillSource::Gradation, L"Gradient"},
                                       {FillSource::CloneSource, L"Pattern"},
                                       {FillSource::Weave, L"Weave"}})
        sources.push_back({int16_t(source), bar_text(name)});
    return std::make_unique<ChoiceItem>(
        bar_text(L"Fill"), std::move(sources),
        ChoiceItem::Source{[] { return int16_t(fill_source()); },
                           [](int16_t value) { choose_fill_source(FillSource(value)); }},
        objects::fill_with);
}

template <bool WandOptions::*option>
ChoiceItem::Source wand_source()
{
    return {[] { return int16_t(wand_options().*option); },
            [](int16_t value) {
                WandOptions options = wand_options();
                options.*option = value != 0;
                set_wand_options(options);
            }};
}

template <int WandOptions::*option>
void set_wand_level(int value)
{
    WandOptions options = wand_options();
    options.*option = value;
    set_wand_options(options);
}

int16_t eraser_mode = 1; // 0 hard, 1 soft
PaletteItem* eraser_choice = nullptr;

ChoiceItem::Source named_source(const char* name)
{
    return {[name] {
                const auto* const source = DataBinding::find_source<bool>(name);
                return int16_t(source && source->GetValue());
            },
            [name](int16_t value) { DataBinding::set_source_value(name, value != 0); }};
}

class EraserChoice : public ChoiceItem
{
public:
    EraserChoice()
        : ChoiceItem(bar_text(L"Eraser"), {{0, bar_text(L"Hard")}, {1, bar_text(L"Soft")}},
                     Source{[] { return eraser_mode; },
                            [](int16_t value) {
                                DataBinding::set_source_value("eraser-mode-source", value == 0);
                                show_eraser_mode(value == 0);
                            }})
    {
        eraser_choice = this;
    }
    ~EraserChoice() override { eraser_choice = nullptr; }
};

class StampChoice : public ChoiceItem
{
public:
    StampChoice() : ChoiceItem(bar_text(L"Stamp"), {{1, L"1"}, {0, L"2"}}, named_source("rubber-stamp-mode-source")) {}
    std::wstring HelpText() const override { return bar_text(L"Two Stamps"); }
};

// The objects tell whether strokes are freehand.
class StraightStrokes : public ButtonItem
{
public:
    StraightStrokes()
        : ButtonItem(
              "StraightStrokes", bar_text(L"Straight Strokes"),
              [](const EventRecord&) { set_brush_line_mode(!is_brush_line_mode()); }, objects::freehand)
    {
        SetState(is_brush_line_mode());
    }

    bool HasShortValue() const override { return true; }
    int16_t GetShortValue() const override { return !GetState(); }
    void SetShortValue(int16_t value) override { SetState(value == 0); }
};

std::unique_ptr<PaletteItem> make_align_button()
{
    return std::make_unique<ButtonItem>(
        "AlignToPath", bar_text(L"Align to Path"),
        [](const EventRecord&) { set_brushes_follow_outlines(!brushes_follow_outlines()); }, objects::align_to_path);
}

std::unique_ptr<PaletteItem> make_transform_choice()
{
    using enum Tools::TransformMode;
    std::vector<ChoiceItem::Choice> modes;
    for (const auto& [mode, name] : {std::pair{Move, L"Move"},
                                     {Scale, L"Scale"},
                                     {Rotate, L"Rotate"},
                                     {Skew, L"Skew"},
                                     {Distort, L"Distort"},
                                     {Perspective, L"Perspective"}})
        modes.push_back({int16_t(mode), bar_text(name)});
    return std::make_unique<ChoiceItem>(
        bar_text(L"Transform"), std::move(modes),
        ChoiceItem::Source{[] {
                               const Tools::CTransformTool* const tool = Tools::current_transform_tool();
                               return int16_t(tool ? tool->Mode() : Move);
                           },
                           [](int16_t value) { choose_transform_mode(Tools::TransformMode(value)); }},
        objects::transform_mode);
}

} // namespace

void show_eraser_mode(bool hard)
{
    if (eraser_mode == int16_t(!hard))
        return;
    eraser_mode = int16_t(!hard);
    if (eraser_choice)
        eraser_choice->Redraw(true);
}

bool shows_brush_controls(int16_t section)
{
    using enum PropertySection;
    constexpr PropertySection painting[] = {Brush, RubberStamp, Cloner, Eraser, Dodge, Burn};
    return std::ranges::find(painting, PropertySection(section)) != std::end(painting);
}

std::vector<PropertyItem> make_property_items()
{
    using enum PropertySection;
    constexpr int slider = 130, short_slider = 95, choice = 130, mode_choice = 240;
    std::vector<PropertyItem> items;
    const auto add = [&](std::unique_ptr<PaletteItem> item, int width, std::vector<PropertySection> sections) {
        items.push_back({std::move(item), width, std::move(sections)});
    };
    add(std::make_unique<ChoiceItem>(bar_text(L"Selection"), mode_choices(), mode_source(usual_selection_mode),
                                     objects::selection_mode),
        mode_choice, {Selection});
    add(std::make_unique<ChoiceItem>(bar_text(L"Edges"),
                                     std::vector<ChoiceItem::Choice>{{0, bar_text(L"Hard")}, {1, bar_text(L"Smooth")}},
                                     ChoiceItem::Source{[] { return int16_t(selection_edges_are_smooth()); },
                                                        [](int16_t value) { choose_selection_edges(value != 0); }},
                                     objects::selection_edges),
        choice, {Selection});
    add(std::make_unique<ChoiceItem>(
            bar_text(L"Moves"),
            std::vector<ChoiceItem::Choice>{{0, bar_text(L"Current Layer")}, {1, bar_text(L"Clicked Layer")}},
            ChoiceItem::Source{[] { return int16_t(auto_select_layer()); },
                               [](int16_t value) { set_auto_select_layer(value != 0); }},
            objects::auto_select_layer),
        mode_choice, {LayerAdjuster});
    add(std::make_unique<PathFeather>(), slider, {PathAdjuster});
    add(std::make_unique<ChoiceItem>(bar_text(L"Selection"), mode_choices(), mode_source(usual_wand_selection_mode),
                                     objects::wand_mode),
        mode_choice - 30, {MagicWand});
    add(std::make_unique<LevelSlider>(
            L"Tolerance", objects::wand_tolerance, [] { return wand_options().tolerance; },
            set_wand_level<&WandOptions::tolerance>),
        short_slider, {MagicWand});
    add(std::make_unique<LevelSlider>(
            L"Feather", objects::wand_feather, [] { return wand_options().feather; },
            set_wand_level<&WandOptions::feather>),
        short_slider, {MagicWand});
    add(std::make_unique<ChoiceItem>(bar_text(L"Edges"),
                                     std::vector<ChoiceItem::Choice>{{0, bar_text(L"Hard")}, {1, bar_text(L"Smooth")}},
                                     wand_source<&WandOptions::smooth_edges>(), objects::wand_smooth_edges),
        choice - 30, {MagicWand});
    add(std::make_unique<ChoiceItem>(
            bar_text(L"Reach"),
            std::vector<ChoiceItem::Choice>{{1, bar_text(L"Connected")}, {0, bar_text(L"Everywhere")}},
            wand_source<&WandOptions::contiguous>(), objects::wand_contiguous),
        choice + 40, {MagicWand});
    add(make_fill_choice(), 220, {PaintBucket});
    add(make_fill_selector(), choice + 50, {PaintBucket});
    add(std::make_unique<LevelSlider>(
            L"Tolerance", objects::bucket_tolerance, [] { return bucket_options().tolerance; },
            [](int value) { change_bucket(&BucketOptions::tolerance, value); }),
        short_slider, {PaintBucket});
    add(std::make_unique<LevelSlider>(
            L"Feather", objects::bucket_feather, [] { return bucket_options().feather; },
            [](int value) { change_bucket(&BucketOptions::feather, value); }),
        short_slider, {PaintBucket});
    add(std::make_unique<ChoiceItem>(
            bar_text(L"Edges"), std::vector<ChoiceItem::Choice>{{0, bar_text(L"Hard")}, {1, bar_text(L"Smooth")}},
            ChoiceItem::Source{[] { return int16_t(bucket_options().smooth_edges); },
                               [](int16_t value) { change_bucket(&BucketOptions::smooth_edges, value != 0); }},
            objects::bucket_anti_alias),
        110, {PaintBucket});
    add(std::make_unique<ChoiceItem>(bar_text(L"Ratio"),
                                     std::vector<ChoiceItem::Choice>{{0, bar_text(L"Free")}, {1, bar_text(L"Fixed")}},
                                     ChoiceItem::Source{[] { return int16_t(crop_ratio().locked); },
                                                        [](int16_t value) { crop_ratio().locked = value != 0; }},
                                     objects::crop_ratio_lock),
        choice, {Crop});
    add(std::make_unique<RatioSlider>(L"Width", objects::crop_ratio_width, &CropRatio::width), slider, {Crop});
    add(std::make_unique<RatioSlider>(L"Height", objects::crop_ratio_height, &CropRatio::height), slider, {Crop});
    add(std::make_unique<CropSize>(), choice, {Crop});
    add(std::make_unique<StraightStrokes>(), 28, {Brush, Cloner, Eraser});
    add(make_align_button(), 28, {Brush, Cloner, Eraser, RubberStamp, Dodge, Burn});
    add(std::make_unique<EraserChoice>(), 100, {Eraser});
    add(std::make_unique<StampChoice>(), 100, {RubberStamp});
    add(std::make_unique<ButtonItem>("Reset", bar_text(L"Reset"), [](const EventRecord&) { reset_current_tool(); }), 28,
        {RubberStamp, Eraser, Dodge, Burn, NewShape, DivineProportion, LayoutGrid});
    add(make_transform_choice(), 420, {Transform});
    add(std::make_unique<ButtonItem>("Commit", bar_text(L"Commit"), [](const EventRecord&) { commit_transform(); }), 28,
        {Transform});
    add(std::make_unique<ButtonItem>("Cancel", bar_text(L"Cancel"), [](const EventRecord&) { cancel_transform(); }), 28,
        {Transform});
    std::ranges::move(make_perspective_grid_items(), std::back_inserter(items));
    std::ranges::move(make_composition_items(), std::back_inserter(items));
    std::ranges::move(make_view_items(), std::back_inserter(items));
    std::ranges::move(make_shape_items(), std::back_inserter(items));
    std::ranges::move(make_text_items(), std::back_inserter(items));
    return items;
}
