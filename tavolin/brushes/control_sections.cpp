#include "tavolin/brushes/control_sections.h"

#include "tavolin/base/texts/menu_texts.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/control_items.h"
#include "tavolin/brushes/methods.h"
#include "tavolin/cloning/clone_source.h"
#include "tavolin/materials/material_selectors.h"
#include "tavolin/painting/brush_controls.h"
#include "tavolin/painting/brush_kind.h"
#include "tavolin/painting/brush_values.h"
#include "tavolin/painting/engine_state.h"
#include "tavolin/painting/variant_swap.h"
#include "tavolin/plugins/plugin_brushes.h"
#include "tavolin/plugins/plugin_registry.h"

#include <algorithm>

namespace
{

constexpr int title_height = 28, slider_height = 38, choice_height = 28, check_height = 22, dial_height = 56,
              selector_height = 36, preview_height = 104;
using enum NumberForm;

// Gathers the rows of a section.
class Rows
{
public:
    explicit Rows(const char* command)
    {
        rows.push_back({make_section_title(lookup_menu_label(command)), title_height});
    }

    Rows& Slider(const SliderRow& row)
    {
        rows.push_back({make_control_slider(row), slider_height, 0, row});
        return *this;
    }
    Rows& Value(const BrushValue& value)
    {
        rows.push_back({make_value_slider(value), slider_height});
        return *this;
    }
    Rows& Check(uint16_t control, const wchar_t* title, int16_t object)
    {
        rows.push_back({make_control_check_box(control, title, object), check_height});
        return *this;
    }
    Rows& Check(SwitchRow row)
    {
        rows.push_back({make_check_box(std::move(row)), check_height, 0});
        return *this;
    }
    Rows& Choose(uint16_t control, const wchar_t* title, VariantNames names, int16_t object, int offset = 0,
                 bool (*suits)(int value) = nullptr)
    {
        rows.push_back({make_control_choice(control, title, names, object, offset, suits), choice_height});
        return *this;
    }
    Rows& Choose(ChoiceRow row)
    {
        rows.push_back({make_choice(std::move(row)), choice_height});
        return *this;
    }

    Rows& Add(std::unique_ptr<PaletteItem> item, int height)
    {
        rows.push_back({std::move(item), height});
        return *this;
    }

    // What a value follows while the brush paints, and the other way round.
    struct Expression {
        uint16_t control, invert, direction;
        int16_t object, invert_object, direction_object;
    };
    Rows& Follows(const Expression& expression)
    {
        Choose(expression.control, L"Expression", expression_source_names, expression.object);
        if (expression.direction) {
            Slider({expression.direction, L"Direction", Percent, expression.direction_object});
            rows.back().expression = expression.control;
        }
        return Check(expression.invert, L"Invert", expression.invert_object);
    }

    std::vector<ControlRow> Take() { return std::move(rows); }

private:
    std::vector<ControlRow> rows;
};

std::vector<Choice> choices_of(VariantNames names)
{
    std::vector<Choice> choices;
    for (const VariantName& name : names)
        choices.push_back({name.value, choice_text(name.text)});
    return choices;
}

ChoiceRow dab_types()
{
    return {L"Dab Type",
            [] {
                std::vector<Choice> choices = choices_of(dab_type_names);
                std::erase_if(choices, [](const Choice& choice) {
                    return !suits_stroke_type(brush_in_hand(), DabType(choice.value));
                });
                return choices;
            },
            [] { return int(brush_in_hand().dab_type); }, [](int value) { choose_dab_type(DabType(value)); }, 155};
}

ChoiceRow stroke_types()
{
    return {L"Stroke Type",
            [] {
                std::vector<Choice> choices = choices_of(stroke_type_names);
                std::erase_if(choices, [](const Choice& choice) {
                    return !suits_dab_type(brush_in_hand(), StrokeType(choice.value));
                });
                return choices;
            },
            [] { return int(brush_in_hand().stroke_type); }, [](int value) { choose_stroke_type(StrokeType(value)); },
            306};
}

ChoiceRow method_categories()
{
    return {L"Method",
            [] {
                constexpr const char* names[] = {"Buildup", "Cover", "Eraser",      "Drip",  "Mask",
                                                 "Cloning", "Wet",   "Digital Wet", "Marker"};
                std::vector<Choice> choices;
                for (int category = 0; const char* name : names) {
                    if (MethodCategory(category) != MethodCategory::Mask)
                        choices.push_back({category, choice_text(name)});
                    ++category;
                }
                if (!plugin_methods().empty())
                    choices.push_back({int(MethodCategory::PlugIn), choice_text("Plug-in")});
                return choices;
            },
            [] { return int(find_method(brush_in_hand().pen_type).category); },
            [](int value) {
                if (const std::optional<PaintMethod> method = method_at({MethodCategory(value), 0}))
                    choose_method(*method);
            },
            55};
}

// Behind the methods of a plug-in that asks for more.
constexpr int plugin_options = -1;

ChoiceRow methods()
{
    return {L"Subcategory",
            [] {
                std::vector<Choice> choices;
                MethodPlace place = {find_method(brush_in_hand().pen_type).category, 0};
                if (place.category == MethodCategory::PlugIn) {
                    for (const Plugin* const plugin : plugin_methods())
                        choices.push_back({first_plugin_method + plugin->number, plugin->title});
                    if (brush_plugin_has_options())
                        choices.push_back({plugin_options, control_text(L"Plug-in Options")});
                    return choices;
                }
                for (; const std::optional<PaintMethod> method = method_at(place); ++place.index)
                    choices.push_back(
                        {int(*method), choice_text(variant_name_text(paint_method_names, int(*method)).c_str())});
                return choices;
            },
            [] { return int(brush_in_hand().pen_type); },
            [](int value) {
                if (value == plugin_options)
                    brush_plugin_options();
                else
                    choose_method(PaintMethod(value));
            },
            86};
}

ChoiceRow tips()
{
    return {L"Tip",
            [] {
                std::vector<Choice> choices = choices_of(dab_profile_names);
                if (!has_bristle_tip(brush_in_hand()))
                    std::erase_if(choices,
                                  [](const Choice& choice) { return choice.value >= int(DabProfile::SoftRound); });
                return choices;
            },
            [] {
                const BrushVariant& brush = brush_in_hand();
                return int(has_bristle_tip(brush) ? brush.oil_profile : brush.profile);
            },
            [](int value) { choose_brush_tip(DabProfile(value)); }, 87};
}

ChoiceRow clone_types()
{
    return {L"Clone Type", [] { return choices_of(clone_type_names); }, [] { return int(brush_in_hand().clone_type); },
            [](int value) {
                const ToolVariantInUse in_use;
                set_clone_type(uint8_t(value), false, false);
            },
            102};
}

const VariantName draw_to_names[] = {{1, "Color"}, {2, "Depth"}, {3, "Color and Depth"}};

// The switches for inverted and negative depth lie in the same value, and stay as they are.
ChoiceRow draw_to()
{
    constexpr uint16_t control = 119;
    constexpr Fixed targets = ImpastoDrawFlags::DrawColor | ImpastoDrawFlags::DrawDepth;
    return {L"Draw To",
            [] {
                std::vector<Choice> choices = choices_of(draw_to_names);
                if (!can_draw_depth(brush_in_hand()))
                    std::erase_if(choices, [](const Choice& choice) {
                        return (choice.value & ImpastoDrawFlags::DrawDepth) != 0;
                    });
                return choices;
            },
            [] { return int(brush_control_value(control) & targets); },
            [](int value) {
                set_brush_control(control, (brush_control_value(control) & ~targets) | value);
                commit_brush_control(control);
                tell_brush_listeners(); // other rows may have a meaning now
            },
            216};
}

// --- The sections

std::vector<ControlRow> general()
{
    return Rows("MenuWindow|ShowHide_General")
        .Choose(dab_types())
        .Choose(stroke_types())
        .Choose(method_categories())
        .Choose(methods())
        .Choose(107, L"Source", brush_source_names, 84, 0,
                [](int value) { return suits_dab_type(brush_in_hand(), BrushSource(value)); })
        .Value({L"Opacity", Percent, 0, 1, false, brush_opacity, set_brush_opacity, commit_brush_opacity, 75})
        .Follows({22, 87, 160, 172, 173, 37})
        .Value({L"Grain", Percent, 0, 1, false, brush_grain, set_brush_grain, commit_brush_grain, 49})
        .Follows({21, 88, 158, 168, 169, 35})
        .Take();
}

std::vector<ControlRow> size()
{
    return Rows("MenuWindow|ShowHide_Size")
        .Add(make_dab_preview(), preview_height)
        .Value({L"Size", Number, 1, 1000, true, [] { return 2 * brush_radius(); },
                [](float diameter) { set_brush_radius(diameter / 2); }, commit_brush_radius, 80})
        .Slider({106, L"Min Size", Percent, 81})
        .Slider({27, L"Size Step", Number, 82})
        .Follows({19, 85, 163, 176, 177, 40})
        .Choose(tips())
        .Slider({103, L"Feature", Number, 47})
        .Slider({134, L"Min Feature", Percent, 56})
        .Follows({82, 93, 156, 164, 165, 33})
        .Take();
}

std::vector<ControlRow> spacing()
{
    return Rows("MenuWindow|ShowHide_Spacing")
        .Slider({9, L"Spacing", Percent, 154})
        .Slider({10, L"Min Spacing", Number, 153})
        .Slider({175, L"Boost", Percent, 15})
        .Slider({111, L"Points in Curves", Whole, 230})
        .Check(109, L"Continuous Time Deposition", 113)
        .Take();
}

std::vector<ControlRow> angle()
{
    return Rows("MenuWindow|ShowHide_Angle")
        .Slider({31, L"Squeeze", Percent, 12})
        .Slider({28, L"Angle", Degrees, 10})
        .Slider({29, L"Angle Range", Degrees, 11})
        .Slider({30, L"Angle Step", Degrees, 13})
        .Follows({24, 90, 152, 156, 157, 29})
        .Take();
}

std::vector<ControlRow> bristle()
{
    return Rows("MenuWindow|ShowHide_Bristle")
        .Slider({59, L"Thickness", Percent, 9})
        .Slider({60, L"Clumpiness", Percent, 5})
        .Slider({61, L"Hair Scale", Number, 6})
        .Slider({62, L"Scale/Size", Percent, 8})
        .Take();
}

std::vector<ControlRow> well()
{
    return Rows("MenuWindow|ShowHide_Well")
        .Slider({12, L"Resaturation", Percent, 79})
        .Follows({47, 91, 162, 174, 175, 39})
        .Slider({13, L"Bleed", Percent, 14})
        .Follows({48, 92, 153, 158, 159, 30})
        .Slider({44, L"Dryout", Way, 44})
        .Check(84, L"Brush Loading", 325)
        .Check(166, L"Load Several Colors", 394)
        .Take();
}

std::vector<ControlRow> rake()
{
    return Rows("MenuWindow|ShowHide_Rake")
        .Slider({11, L"Bristles", Whole, 7})
        .Slider({41, L"Contact Angle", Degrees, 281})
        .Slider({42, L"Brush Scale", Percent, 280})
        .Slider({43, L"Turn Amount", Percent, 284})
        .Check(38, L"Spread Bristles", 282)
        .Check(39, L"Soften Edge", 283)
        .Take();
}

std::vector<ControlRow> random()
{
    return Rows("MenuWindow|ShowHide_Random")
        .Slider({8, L"Jitter", Number, 152})
        .Follows({20, 86, 159, 170, 171, 36})
        .Check(45, L"Random Grain", 50)
        .Take();
}

std::vector<ControlRow> mouse()
{
    return Rows("MenuWindow|ShowHide_Mouse")
        .Slider({99, L"Pressure", Percent, 62})
        .Slider({100, L"Tilt", Degrees, 63})
        .Slider({101, L"Bearing", Degrees, 61})
        .Slider({102, L"Wheel", Percent, 64})
        .Slider({104, L"Damping", Percent, 24})
        .Take();
}

SwitchRow clone_switch(const wchar_t* title, uint8_t flag, void (*turn)(bool on), int16_t object)
{
    return {title, [flag] { return (brush_in_hand().clone_flags & flag) != 0; }, turn, object};
}

std::vector<ControlRow> cloning()
{
    return Rows("MenuWindow|ShowHide_Cloning")
        .Check(18, L"Clone Color", 326)
        .Choose(clone_types())
        .Check(46, L"Random Clone Source", 100)
        .Slider({14, L"Clone Jitter", Whole, 98})
        .Slider({15, L"How Often", Whole, 101})
        .Check(clone_switch(L"Obey Source Selection", CloneFlags::CloneObeySourceSelection, set_obey_source_selection,
                            242))
        .Check(clone_switch(L"Copy Source Selection", CloneFlags::CloneCopySourceSelection, set_copy_source_selection,
                            114))
        .Check(clone_switch(L"4-Point Tiling", CloneFlags::Clone4PtTiling, set_four_point_tiling, 0))
        .Take();
}

std::vector<ControlRow> impasto()
{
    return Rows("MenuWindow|ShowHide_Impasto")
        .Choose(draw_to())
        .Choose(120, L"Depth Method", impasto_depth_method_names, 215)
        .Slider({112, L"Depth", Percent, 214})
        .Follows({114, 115, 155, 162, 163, 32})
        .Slider({113, L"Smoothing", Percent, 219})
        .Slider({123, L"Plow", Percent, 220})
        .Check(121, L"Invert Paper", 217)
        .Check(122, L"Negative Depth", 218)
        .Take();
}

std::vector<ControlRow> image_hose()
{
    return Rows("MenuWindow|ShowHide_Image_Hose")
        .Add(make_nozzle_selector(), selector_height)
        .Choose(52, L"Rank 1", expression_source_names, 236)
        .Check(116, L"Invert", 237)
        .Choose(53, L"Rank 2", expression_source_names, 238)
        .Check(117, L"Invert", 239)
        .Choose(54, L"Rank 3", expression_source_names, 240)
        .Check(118, L"Invert", 241)
        .Slider({161, L"Direction", Percent, 38})
        .Take();
}

std::vector<ControlRow> airbrush()
{
    return Rows("MenuWindow|ShowHide_Airbrush")
        .Slider({95, L"Spread", Degrees, 85})
        .Slider({96, L"Min Spread", Percent, 58})
        .Slider({97, L"Flow", Whole, 48})
        .Slider({98, L"Min Flow", Percent, 57})
        .Follows({83, 94, 157, 166, 167, 34})
        .Take();
}

std::vector<ControlRow> water()
{
    return Rows("MenuWindow|ShowHide_Water")
        .Slider({142, L"Wetness", Whole, 90})
        .Slider({143, L"Pickup", Percent, 76})
        .Slider({144, L"Dry Rate", Percent, 45})
        .Slider({145, L"Evaporation Threshold", Percent, 46})
        .Slider({146, L"Diffusion Amount", Percent, 28})
        .Slider({147, L"Capillary Factor", Number, 20})
        .Slider({148, L"Grain Soak In", Percent, 51})
        .Slider({149, L"Wind Force", Percent, 27})
        .Add(make_wind_dial(), dial_height)
        .Check(150, L"Accurate Diffusion", 25)
        .Check(167, L"Delay Diffusion", 26)
        .Take();
}

std::vector<ControlRow> liquid_ink()
{
    return Rows("MenuWindow|ShowHide_Liquid_Ink")
        .Choose(133, L"Ink Type", liquid_ink_type_names, 52, 1)
        .Slider({130, L"Smoothness", Percent, 83})
        .Slider({131, L"Volume", Percent, 89})
        .Slider({132, L"Min Volume", Percent, 59})
        .Follows({135, 136, 164, 178, 179, 41})
        .Slider({138, L"Random Size", Percent, 77})
        .Slider({137, L"Random Volume", Percent, 78})
        .Slider({139, L"Bristle Fraction", Percent, 16})
        .Slider({140, L"Random Bristle Volume", Percent, 18})
        .Slider({141, L"Random Bristle Size", Percent, 17})
        .Take();
}

std::vector<ControlRow> digital_watercolor()
{
    return Rows("MenuWindow|S_H_Digital_Watercolor")
        .Slider({49, L"Diffusion", Whole, 344})
        .Slider({16, L"Wet Fringe", Percent, 345})
        .Take();
}

std::vector<ControlRow> artists_oils()
{
    return Rows("MenuWindow|ShowHide_Artists'_Oils")
        .Slider({168, L"Load", Percent, 66})
        .Slider({169, L"Viscosity", Percent, 67})
        .Slider({170, L"Blend", Percent, 68})
        .Slider({174, L"Wetness", Percent, 72})
        .Slider({171, L"Bristles", Percent, 69})
        .Slider({172, L"Clumpiness", Percent, 70})
        .Slider({173, L"Trail-off", Percent, 71})
        .Check(176, L"Subtractive Mixing", 73)
        .Check(177, L"Dirty Brush", 74)
        .Take();
}

std::vector<ControlRow> color_variability()
{
    return Rows("MenuWindow|S_H_Color_Variability")
        .Choose(108, L"Colors From", color_variability_type_names, 111)
        .Slider({35, L"Hue", Percent, 149, L"Red"})
        .Slider({36, L"Saturation", Percent, 150, L"Green"})
        .Slider({34, L"Value", Percent, 151, L"Blue"})
        .Take();
}

std::vector<ControlRow> color_expression()
{
    return Rows("MenuWindow|ShowHide_Color_Expression").Follows({23, 89, 154, 160, 161, 31}).Take();
}

std::vector<ControlRow> deformable_tip()
{
    return Rows("MenuWindow|ShowHide_Fibrelux")
        .Check(179, L"Deformable Tip", 432)
        .Slider({180, L"Fanness", Percent, 433})
        .Slider({181, L"Roundness", Percent, 434})
        .Slider({182, L"Profile", Percent, 435})
        .Slider({183, L"Length", Percent, 436})
        .Slider({184, L"Rigidity", Percent, 437})
        .Slider({185, L"Friction", Percent, 438})
        .Slider({186, L"Height", Percent, 439})
        .Take();
}

std::vector<ControlRow> hard_media()
{
    return Rows("MenuWindow|ShowHide_HardMedia")
        .Slider({187, L"Upright Height", Percent, 481})
        .Slider({188, L"Tilted Height", Percent, 482})
        .Slider({189, L"Upright Width", Percent, 483})
        .Slider({190, L"Tilted Width", Percent, 484})
        .Slider({191, L"Squeeze Step", Number, 485})
        .Slider({192, L"Tilt From", Degrees, 486})
        .Slider({193, L"Tilt To", Degrees, 487})
        .Take();
}

constexpr ControlSection sections[] = {
    {130, general},
    {131, size},
    {132, spacing},
    {133, angle},
    {134, bristle},
    {135, well},
    {136, rake},
    {137, random},
    {138, mouse},
    {139, cloning},
    {140, impasto},
    {141, image_hose},
    {142, airbrush},
    {143, water},
    {144, liquid_ink},
    {145, digital_watercolor},
    {146, artists_oils},
    {147, color_variability},
    {148, color_expression},
    {149, deformable_tip},
    {169, hard_media},
};

} // namespace

std::span<const ControlSection> brush_control_sections()
{
    return sections;
}

std::vector<std::unique_ptr<PaletteItem>> copy_brush_controls(std::span<const int16_t> objects)
{
    std::vector<std::unique_ptr<PaletteItem>> copies(objects.size());
    for (const ControlSection& section : sections)
        for (ControlRow& row : section.make_rows()) {
            const auto wanted = std::ranges::find(objects, row.item->ObjectId());
            if (wanted != objects.end())
                copies[size_t(wanted - objects.begin())] = std::move(row.item);
        }
    return copies;
}
