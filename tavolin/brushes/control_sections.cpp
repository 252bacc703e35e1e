#include "tavolin/brushes/control_sections.h"

#include "tavolin/base/texts/menu_texts.h"
#include "tavolin/brushes/brush_controls.h"
#include "tavolin/brushes/brush_kind.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/brush_values.h"
#include "tavolin/brushes/control_items.h"
#include "tavolin/brushes/methods.h"
#include "tavolin/brushes/plugin_brushes.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/materials/material_selectors.h"
#include "tavolin/plugins/plugin_registry.h"

#include <algorithm>

namespace
{

constexpr int title_height = 28, slider_height = 38, choice_height = 28, check_height = 22, dial_height = 56,
              selector_height = 36, preview_height = 104;

// The names that a choice shows. Their numbers lie `offset` above the control's; some suit only some brushes.
struct ChoiceNames {
    VariantNames names;
    int offset = 0;
    bool (*suits)(int value) = nullptr;
};
struct FindNames {
    ChoiceNames operator()(ExpressionSource BrushVariant::*) const { return {expression_source_names}; }
    ChoiceNames operator()(ImpastoDepthMethod BrushVariant::*) const { return {impasto_depth_method_names}; }
    ChoiceNames operator()(ColorVariabilityType BrushVariant::*) const { return {color_variability_type_names}; }
    ChoiceNames operator()(LiquidInkType BrushVariant::*) const { return {liquid_ink_type_names, 1}; }
    ChoiceNames operator()(BrushSource BrushVariant::*) const
    {
        return {brush_source_names, 0, [](int value) { return suits_dab_type(brush_in_hand(), BrushSource(value)); }};
    }
    ChoiceNames operator()(const auto&) const { return {}; }
};

// Gathers the rows of a section.
class Rows
{
public:
    explicit Rows(const char* command)
    {
        m_rows.push_back({make_section_title(lookup_menu_label(command)), title_height});
    }

    Rows& Control(const BrushControl& control)
    {
        if (control.IsWide()) {
            const BrushControl* const expression = expression_above(control);
            return Add(make_control_slider(control), slider_height, expression ? expression->id : uint16_t(0));
        }
        if (control.form == BrushControl::Form::CheckBox)
            return Add(make_control_check_box(control), check_height);
        const ChoiceNames choice = std::visit(FindNames(), control.field);
        return Add(make_control_choice(control, choice.names, choice.offset, choice.suits), choice_height);
    }
    Rows& Check(SwitchRow row) { return Add(make_check_box(std::move(row)), check_height); }
    Rows& Choose(ChoiceRow row) { return Add(make_choice(std::move(row)), choice_height); }
    Rows& Add(std::unique_ptr<PaletteItem> item, int height, uint16_t expression = 0)
    {
        m_rows.push_back({std::move(item), height, expression});
        return *this;
    }

    std::vector<ControlRow> Take() { return std::move(m_rows); }

private:
    std::vector<ControlRow> m_rows;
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

// Files have no name for one of them.
std::wstring method_text(PaintMethod method)
{
    return choice_text(method == PaintMethod::GrainPenOpacity
                           ? "GrainPenOpacity"
                           : variant_name_text(paint_method_names, int(method)).c_str());
}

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
                    choices.push_back({int(*method), method_text(*method)});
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

SwitchRow clone_switch(const wchar_t* title, uint8_t flag, void (*turn)(bool on), int16_t object)
{
    return {title, [flag] { return (brush_in_hand().clone_flags & flag) != 0; }, turn, object};
}

constexpr BrushValue diameter = {L"Size",
                                 NumberForm::Number,
                                 1,
                                 1000,
                                 true,
                                 [] { return 2 * brush_radius(); },
                                 [](float diameter) { set_brush_radius(diameter / 2); },
                                 commit_brush_radius,
                                 80};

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

// --- What stands in the palette in place of a plain control, or beside one

struct OwnRows {
    uint16_t control;
    void (*add)(Rows& rows, const BrushControl& control);
};
constexpr OwnRows own_rows[] = {
    {57, [](Rows& rows, const BrushControl&) { rows.Choose(dab_types()); }},
    {58, [](Rows& rows, const BrushControl&) { rows.Choose(stroke_types()); }},
    {3, [](Rows& rows, const BrushControl&) { rows.Choose(method_categories()).Choose(methods()); }},
    {105,
     [](Rows& rows, const BrushControl&) {
         rows.Add(make_dab_preview(), preview_height).Add(make_value_slider(diameter), slider_height);
     }},
    {32, [](Rows& rows, const BrushControl&) { rows.Choose(tips()); }},
    {18, [](Rows& rows, const BrushControl& control) { rows.Control(control).Choose(clone_types()); }},
    {15,
     [](Rows& rows, const BrushControl& control) {
         rows.Control(control)
             .Check(clone_switch(L"Obey Source Selection", CloneFlags::CloneObeySourceSelection,
                                 set_obey_source_selection, 242))
             .Check(clone_switch(L"Copy Source Selection", CloneFlags::CloneCopySourceSelection,
                                 set_copy_source_selection, 114))
             .Check(clone_switch(L"4-Point Tiling", CloneFlags::Clone4PtTiling, set_four_point_tiling, 0));
     }},
    {119, [](Rows& rows, const BrushControl&) { rows.Choose(draw_to()); }},
    {52, [](Rows& rows,
            const BrushControl& control) { rows.Add(make_nozzle_selector(), selector_height).Control(control); }},
    {149, [](Rows& rows, const BrushControl& control) { rows.Control(control).Add(make_wind_dial(), dial_height); }},
};

constexpr ControlSection sections[] = {
    {BrushSection::General, "MenuWindow|ShowHide_General"},
    {BrushSection::Size, "MenuWindow|ShowHide_Size"},
    {BrushSection::Spacing, "MenuWindow|ShowHide_Spacing"},
    {BrushSection::Angle, "MenuWindow|ShowHide_Angle"},
    {BrushSection::Bristle, "MenuWindow|ShowHide_Bristle"},
    {BrushSection::Well, "MenuWindow|ShowHide_Well"},
    {BrushSection::Rake, "MenuWindow|ShowHide_Rake"},
    {BrushSection::Random, "MenuWindow|ShowHide_Random"},
    {BrushSection::Mouse, "MenuWindow|ShowHide_Mouse"},
    {BrushSection::Cloning, "MenuWindow|ShowHide_Cloning"},
    {BrushSection::Impasto, "MenuWindow|ShowHide_Impasto"},
    {BrushSection::ImageHose, "MenuWindow|ShowHide_Image_Hose"},
    {BrushSection::Airbrush, "MenuWindow|ShowHide_Airbrush"},
    {BrushSection::Water, "MenuWindow|ShowHide_Water"},
    {BrushSection::LiquidInk, "MenuWindow|ShowHide_Liquid_Ink"},
    {BrushSection::DigitalWatercolor, "MenuWindow|S_H_Digital_Watercolor"},
    {BrushSection::ArtistsOils, "MenuWindow|ShowHide_Artists'_Oils"},
    {BrushSection::ColorVariability, "MenuWindow|S_H_Color_Variability"},
    {BrushSection::ColorExpression, "MenuWindow|ShowHide_Color_Expression"},
    {BrushSection::DeformableTip, "MenuWindow|ShowHide_Fibrelux"},
    {BrushSection::HardMedia, "MenuWindow|ShowHide_HardMedia"},
};

} // namespace

std::span<const ControlSection> brush_control_sections()
{
    return sections;
}

std::vector<ControlRow> ControlSection::MakeRows() const
{
    Rows rows(command);
    for (const BrushControl& control : brush_controls()) {
        if (control.section != section || !control.title)
            continue;
        const auto own = std::ranges::find(own_rows, control.id, &OwnRows::control);
        if (own != std::end(own_rows))
            own->add(rows, control);
        else
            rows.Control(control);
    }
    return rows.Take();
}

std::vector<std::unique_ptr<PaletteItem>> copy_brush_controls(std::span<const int16_t> objects)
{
    std::vector<std::unique_ptr<PaletteItem>> copies(objects.size());
    for (const ControlSection& section : sections)
        for (ControlRow& row : section.MakeRows()) {
            const auto wanted = std::ranges::find(objects, row.item->ObjectId());
            if (wanted != objects.end())
                copies[size_t(wanted - objects.begin())] = std::move(row.item);
        }
    return copies;
}
