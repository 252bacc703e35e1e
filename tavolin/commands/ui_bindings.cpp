#include "tavolin/upcalls/ui_bindings.h"

#include "platform/toolbox/menus.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/commands/registered_menus.h"
#include "tavolin/commands/state_texts.h"
#include "tavolin/document/marquee.h"
#include "tavolin/framework/services/menu.h"
#include "tavolin/interface/palette_object.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/upcalls/event_loop.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/ui_conditions.h"

#include <algorithm>
#include <array>

namespace
{

struct Binding {
    BoundControl control;
    UiEffect effect;
    int command = -1;
};

struct UiStates {
    std::array<std::vector<Binding>, ui_condition_count> bindings;
    std::array<int16_t, ui_condition_count> told = {};

    UiStates()
    {
        // These mean nothing before their owners speak.
        for (const int16_t state : {kLayerLocked, kLayersWindowShown, kSketchPadShown, kPropertyBarShown,
                                    kColourSetShown, kHasPrintPreview, kClearsNewFrames})
            told[size_t(state)] = 2;
        std::fill(told.begin() + kNewFile, told.begin() + kSecondLastEffect + 1, int16_t(2));
        std::fill(told.begin() + kFirstPaletteShown, told.begin() + kLastPaletteShown + 1, int16_t(2));
    }
};

UiStates& ui_states()
{
    static UiStates states;
    return states;
}

bool is_condition(int condition)
{
    return condition >= 0 && condition < ui_condition_count;
}

void enable_control(const BoundControl& control, bool on)
{
    if (control.object)
        control.object->SetEnabled(on);
    else
        (on ? EnableItem : DisableItem)(GetMenuHandle(control.menu_id), control.item);
}

void check_control(const BoundControl& control, bool on)
{
    if (!control.object)
        CheckItem(GetMenuHandle(control.menu_id), control.item, on);
}

struct StateText {
    int16_t condition;
    std::wstring (*text)();
};
constexpr StateText state_texts[] = {
    {kImpastoShown, impasto_menu_text},
    {kTracingPaperShown, tracing_paper_menu_text},
    {kMarqueeShown, marquee_menu_text},
    {kLayerLocked, lock_menu_text},
    {kLayersWindowShown, layers_menu_text},
    {kSketchPadShown, sketch_pad_menu_text},
    {kLayerIndicatorsShown, layer_indicators_menu_text},
    {kOnlyShapesSelected, shape_attributes_menu_text},
    {kShapeMarqueeShown, shape_marquee_menu_text},
    {kScriptIsRecorded, record_script_menu_text},
    {kToolboxShown, toolbox_menu_text},
    {kBrushSelectorShown, brush_selector_bar_menu_text},
    {kPropertyBarShown, property_bar_menu_text},
    {kColourSetShown, color_set_menu_text},
    {kPalettesShown, palettes_menu_text},
    {kRulersShown, rulers_menu_text},
    {kGuidesShown, guides_menu_text},
    {kGridShown, grid_menu_text},
    {kPerspectiveGridShown, perspective_grid_menu_text},
    {kAnnotationsShown, show_annotations_menu_text},
    {kColourDisplayMode, color_display_menu_text},
    {kColourSetAsRgb, color_set_display_menu_text},
    {kHasLayerMask, layer_mask_menu_text},
};

std::wstring text_of_state(int16_t condition, int command)
{
    if (condition >= kFirstPaletteShown && condition <= kLastPaletteShown)
        return palette_menu_text(condition, GetCommandKeyById(command));
    const auto found = std::ranges::find(state_texts, condition, &StateText::condition);
    return found == std::end(state_texts) ? std::wstring() : found->text();
}

void retitle_ui_binding(const Binding& binding, int16_t condition)
{
    const BoundControl& control = binding.control;
    const std::wstring text = text_of_state(condition, binding.command);
    if (text.empty())
        return;
    if (control.object)
        control.object->SetTitle(text);
    else
        set_menu_item_text(GetMenuHandle(control.menu_id), control.item, text);
    if (condition == kTracingPaperShown && !control.object && !tracing_paper_available())
        enable_control(control, false);
}

void apply(const Binding& binding, int16_t condition, bool holds)
{
    switch (binding.effect) {
    case UiEffect::DisableWhen:
    case UiEffect::DisableUnless:
        // Enabling is done for all before every state has its say.
        if (holds == (binding.effect == UiEffect::DisableWhen))
            enable_control(binding.control, false);
        break;
    case UiEffect::CheckWhen:
    case UiEffect::CheckUnless:
        check_control(binding.control, holds == (binding.effect == UiEffect::CheckWhen));
        break;
    case UiEffect::Retitle:
        retitle_ui_binding(binding, condition);
        break;
    }
}

void broadcast(int16_t condition, int32_t value)
{
    if (value == 2)
        return;
    const std::vector<Binding> bound = ui_states().bindings[size_t(condition)]; // controls may come and go meanwhile
    for (const Binding& binding : bound)
        apply(binding, condition, value != 0);
}

template <class Unwanted>
void unbind_if(Unwanted&& unwanted)
{
    for (std::vector<Binding>& bindings : ui_states().bindings)
        std::erase_if(bindings, [&](const Binding& binding) { return unwanted(binding.control); });
}

} // namespace

void bind_control(const BoundControl& control, UiBindingRule rule)
{
    if (is_condition(rule.condition))
        ui_states().bindings[size_t(rule.condition)].push_back({control, rule.effect});
}

void BindPaletteCommand(const BoundControl& control, const std::string& name)
{
    unbind_control(control);
    const int command = name.empty() ? -1 : FindMenuCommandIdByName(name.c_str());
    for (const UiBindingRule& rule : binding_rules(command))
        ui_states().bindings[size_t(rule.condition)].push_back({control, rule.effect, command});
}

void unbind_control(const BoundControl& control)
{
    unbind_if([&](const BoundControl& bound) { return bound == control; });
}

void unbind_menu(int16_t menu_id)
{
    unbind_if([&](const BoundControl& bound) { return !bound.object && bound.menu_id == menu_id; });
}

void refresh_menu_state(int16_t menu_id)
{
    const auto is_wanted = [&](const Binding& binding) {
        return !binding.control.object && binding.control.menu_id == menu_id;
    };
    for (int16_t condition = 0; condition < ui_condition_count; ++condition) {
        const std::vector<Binding>& bindings = ui_states().bindings[size_t(condition)];
        const int16_t answer = std::ranges::any_of(bindings, is_wanted) ? query_ui_condition(condition) : int16_t(2);
        for (const Binding& binding : bindings)
            if (answer != 2 && is_wanted(binding))
                apply(binding, condition, answer != 0);
    }
}

bool rules_allow(std::span<const UiBindingRule> rules)
{
    return std::ranges::none_of(rules, [](const UiBindingRule& rule) {
        const int16_t answer = query_ui_condition(rule.condition);
        return (rule.effect == UiEffect::DisableWhen && answer == 1) ||
               (rule.effect == UiEffect::DisableUnless && answer == 0);
    });
}

void enable_named_command(const std::string& name, bool on)
{
    const int command = FindMenuCommandIdByName(name.c_str());
    const int16_t primary = primary_condition(command);
    if (!is_condition(primary))
        return;
    for (const Binding& binding : std::vector(ui_states().bindings[size_t(primary)]))
        if (binding.command == command)
            enable_control(binding.control, on);
}

void enable_all_bound_palette_objects(bool on)
{
    for (const std::vector<Binding>& bindings : ui_states().bindings)
        for (const Binding& binding : std::vector(bindings))
            if (binding.control.object)
                binding.control.object->SetEnabled(on);
}

void set_ui_state(int16_t state, int32_t value)
{
    if (!is_condition(state) || value == 2)
        return;
    ui_states().told[size_t(state)] = int16_t(value);
    broadcast(state, value);
}

int16_t told_ui_state(int16_t state)
{
    return is_condition(state) ? ui_states().told[size_t(state)] : int16_t(2);
}

void refresh_ui_state()
{
    enable_all_bound_palette_objects(true);
    enable_all_registered_menus(true);
    for (int16_t condition = 0; condition < ui_condition_count; ++condition)
        if (!ui_states().bindings[size_t(condition)].empty())
            broadcast(condition, query_ui_condition(condition));
    redraw_menu_bar_soon();
}
