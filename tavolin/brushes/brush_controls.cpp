#include "tavolin/brushes/brush_controls.h"

#include "bristlon/dabs/static_bristles.h"
#include "bristlon/engine/engine.h"
#include "bristlon/engine/pen_stroke.h"
#include "bristlon/host/brush_kinds.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/store/methods.h"
#include "tavolin/brushes/brush_dab.h"
#include "tavolin/brushes/brush_kind.h"
#include "tavolin/brushes/brush_kind_controls.h"
#include "tavolin/brushes/control_table.h"
#include "tavolin/brushes/dab_preview.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/interface/value_commands.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/upcalls/shown_colours.h"

#include <algorithm>

namespace
{

using V = BrushVariant;

constexpr Fixed endless_taper = 10 << 16;
Fixed min_spread = 0;
using enum BrushControl::Form;
using enum BrushControl::Effects;

constexpr uint16_t first_direction_amount = 152, last_direction_amount = 164;

bool is_direction_amount(const BrushControl& control)
{
    return control.id >= first_direction_amount && control.id <= last_direction_amount;
}

// --- Reading and changing the fields

bool is_spacing_by_size(float V::*field, const V& variant)
{
    return field == &V::feature_size && hairs_follow_size(variant);
}

struct ReadField {
    const V& variant;
    bool wide;

    Fixed operator()(float V::*field) const
    {
        return to_fixed(is_spacing_by_size(field, variant) ? bristlon::feature_size_by_radius(variant)
                                                           : variant.*field);
    }
    Fixed operator()(int16_t V::*field) const { return variant.*field * (wide ? 65536 : 1); }
    Fixed operator()(const ScaledField& scaled) const { return to_fixed(variant.*scaled.field * scaled.scale); }
    Fixed operator()(const BehaviorBit& bit) const { return (variant.behavior_flags & bit.mask) != 0; }
    Fixed operator()(const ImpastoBit& bit) const { return (variant.z_drawing_mask & bit.mask) != 0; }
    Fixed operator()(const TaperField&) const
    {
        const bool tapers = variant.tapering_resat && variant.resat_taper_dist > 0;
        return tapers ? to_fixed(std::log(variant.resat_taper_dist)) : endless_taper;
    }
    Fixed operator()(const AllDirections&) const { return to_fixed(variant.direction_angle); }
    Fixed operator()(const MinSpread&) const { return min_spread; }
    Fixed operator()(const OwnValue& own) const { return own.value(variant); }
    Fixed operator()(ExpressionSource V::*field) const
    {
        return std::max(Fixed(variant.*field), Fixed(ExpressionSource::None)); // older brushes have 0 for it
    }
    Fixed operator()(LiquidInkType V::*field) const { return Fixed(variant.*field) - 1; }
    template <class Number>
    Fixed operator()(Number V::*field) const
    {
        return Fixed(variant.*field);
    }
};

struct ChangeField {
    V& variant;
    Fixed value;
    bool wide;

    void operator()(float V::*field) const
    {
        variant.*field = float(value / 65536.0);
        if (is_spacing_by_size(field, variant)) // the same at any size from now on
            variant.min_feature_map = variant.max_feature_map = variant.*field;
    }
    void operator()(int16_t V::*field) const
    {
        variant.*field = int16_t(wide ? (int64_t(value) + 0x8000) >> 16 : value);
    }
    void operator()(bool V::*field) const { variant.*field = value != 0; }
    void operator()(const ScaledField& scaled) const { variant.*scaled.field = float(value / 65536.0 / scaled.scale); }
    void operator()(const BehaviorBit& bit) const { SetBit(variant.behavior_flags, bit.mask); }
    void operator()(const ImpastoBit& bit) const { SetBit(variant.z_drawing_mask, bit.mask); }
    void operator()(const TaperField&) const
    {
        variant.tapering_resat = value != endless_taper;
        if (variant.tapering_resat)
            variant.resat_taper_dist = float(std::exp(value / 65536.0));
    }
    void operator()(const AllDirections&) const
    {
        for (const BrushControl& amount : brush_controls())
            if (is_direction_amount(amount))
                std::visit(*this, amount.field);
    }
    void operator()(const MinSpread&) const { min_spread = value; }
    void operator()(const OwnValue&) const {}
    void operator()(uint16_t V::*field) const { variant.*field = uint16_t(value); }
    void operator()(ExpressionSource V::*field) const
    {
        Choose(field, ExpressionSource::None, ExpressionSource::Sequential);
    }
    void operator()(BrushSource V::*field) const { Choose(field, BrushSource::Color, BrushSource::PatternOpacity); }
    void operator()(ColorVariabilityType V::*field) const
    {
        Choose(field, ColorVariabilityType::HSV, ColorVariabilityType::ColorSet);
    }
    void operator()(ImpastoDepthMethod V::*field) const
    {
        Choose(field, ImpastoDepthMethod::Default, ImpastoDepthMethod::PenWeaving);
    }
    void operator()(LiquidInkType V::*field) const
    {
        ChangeField{variant, value + 1, wide}.Choose(field, LiquidInkType::InkPlusColor,
                                                     LiquidInkType::PresoftenedInkPlusColor);
    }

private:
    // Scripts may hold any number.
    template <class Kind>
    void Choose(Kind V::*field, Kind first, Kind last) const
    {
        variant.*field = Kind(std::clamp(value, Fixed(first), Fixed(last)));
    }
    template <class Word>
    void SetBit(Word& word, Word mask) const
    {
        word = Word(value != 0 ? word | mask : word & ~mask);
    }
};

Fixed value_of(const BrushControl& control, const V& variant)
{
    return std::visit(ReadField{variant, control.IsWide()}, control.field);
}

// Whether two brushes paint differently by this control, be it by less than scripts can tell.
struct FieldDiffers {
    const V& one;
    const V& other;
    bool wide;

    bool operator()(float V::*field) const
    {
        if (is_spacing_by_size(field, one))
            return one.min_feature_map != other.min_feature_map || one.max_feature_map != other.max_feature_map;
        return one.*field != other.*field;
    }
    bool operator()(const ScaledField& scaled) const { return (*this)(scaled.field); }
    bool operator()(const TaperField&) const
    {
        return one.tapering_resat != other.tapering_resat || (*this)(&V::resat_taper_dist);
    }
    bool operator()(const AllDirections&) const { return false; } // each has a control of its own
    template <class Field>
    bool operator()(const Field& field) const
    {
        return ReadField{one, wide}(field) != ReadField{other, wide}(field);
    }
};

int16_t menu_item(const BrushControl& control, Fixed value)
{
    if (std::holds_alternative<uint16_t V::*>(control.field)) { // what is drawn: colour, depth or both
        const bool depth = value & ImpastoDrawFlags::DrawDepth;
        return depth ? 1 + ((value & ImpastoDrawFlags::DrawColor) != 0) : 0;
    }
    const bool counts_from_one = std::holds_alternative<ExpressionSource V::*>(control.field) ||
                                 std::holds_alternative<ImpastoDepthMethod V::*>(control.field);
    return int16_t(value - counts_from_one);
}

// The other way round.
Fixed value_of_menu_item(const BrushControl& control, int16_t item)
{
    if (std::holds_alternative<uint16_t V::*>(control.field))
        return (item != 1 ? ImpastoDrawFlags::DrawColor : 0) | (item > 0 ? ImpastoDrawFlags::DrawDepth : 0) |
               (brush_in_hand().z_drawing_mask & (ImpastoDrawFlags::Invert | ImpastoDrawFlags::Subtract));
    return item - menu_item(control, 0);
}

std::optional<Fixed> value_held_by(const palette_obj& object, const BrushControl& control)
{
    if (control.IsWide() && object.HasFixedValue())
        return object.GetFixedValue();
    if (control.form == CheckBox && object.HasStateValue())
        return object.GetState();
    if (control.form == PopUp && object.HasShortValue())
        return value_of_menu_item(control, object.GetShortValue());
    return {};
}

void show_control(const BrushControl& control, const V& variant)
{
    if (control.object == kNoObjectId)
        return;
    if (control.IsOwnValue()) {
        RedrawObjects(control.object, false);
        return;
    }
    const Fixed value = value_of(control, variant);
    if (control.IsWide())
        SetObjectsValue(control.object, value, false);
    else if (control.form == CheckBox)
        SetObjectsState(control.object, value != 0, false);
    else
        SetObjectsShortValue(control.object, menu_item(control, value), false);
}

// The transition of the tilt never ends before it starts: the value that is changed takes the other along.
void keep_transition_in_order(V& variant, const BrushControl& control)
{
    if (variant.transition_start <= variant.transition_finish)
        return;
    if (std::string_view(control.keyword) == "transition_start")
        variant.transition_finish = variant.transition_start;
    else
        variant.transition_start = variant.transition_finish;
}

bool is_transition(const BrushControl& control)
{
    return control.object == objects::hard_media_transition_start ||
           control.object == objects::hard_media_transition_finish;
}

// Some controls change others.
void show_with_dependents(const BrushControl& control, const V& variant)
{
    const bool all_directions = std::holds_alternative<AllDirections>(control.field);
    if (!all_directions && !is_transition(control))
        return show_control(control, variant);
    for (const BrushControl& other : brush_controls())
        if (all_directions ? is_direction_amount(other) : is_transition(other))
            show_control(other, variant);
}

void take_effect(const BrushControl& control)
{
    if (control.effects & kTransform)
        update_transform();
    if (control.effects & kMethod) {
        set_pen_type();
        check_paint_target();
    }
    if (control.effects & kStore)
        set_standard_store_level_procs();
    if (control.effects & kDynamicBrush)
        select_dynamic_brush();
    if (control.effects & kDab)
        rebuild_brush_dab_if_stale(true);
}

void set_own_value(const BrushControl& control, Fixed value)
{
    const bool is_choice = !control.IsWide();
    const float number = is_choice ? float(value) : float(value / 65536.0);
    if (is_choice && (number < control.range.least || number > control.range.greatest))
        return;
    std::get<OwnValue>(control.field).set(number);
}

// Paint that is wet keeps its fringe whatever is chosen next, until another brush for washes brings one.
void take_wet_fringe(const V& variant)
{
    if (is_digital_wet_method(variant.pen_type) && !is_marker_method(variant.pen_type))
        set_wet_fringe(to_fixed(variant.wet_fringe));
}

void record_control(const BrushControl& control, Fixed value)
{
    if (std::holds_alternative<AllDirections>(control.field)) {
        for (uint16_t amount = first_direction_amount; amount <= last_direction_amount; ++amount)
            record_control_long(amount, value);
    } else if (control.IsWide())
        record_control_long(control.id, value);
    else
        record_control_short(control.id, int16_t(value));
}

} // namespace

uint16_t find_brush_control(std::string_view keyword)
{
    const auto found = std::ranges::find(brush_controls(), keyword, &BrushControl::keyword);
    return found == brush_controls().end() ? uint16_t(0) : found->id;
}

Fixed brush_control_value(uint16_t id)
{
    return brush_control_value(brush_in_hand(), id);
}

Fixed brush_control_value(const BrushVariant& variant, uint16_t id)
{
    const BrushControl* const control = brush_control(id);
    return control ? value_of(*control, variant) : 0;
}

void change_brush_control(BrushVariant& variant, uint16_t id, Fixed value)
{
    const BrushControl* const control = brush_control(id);
    if (!control || std::holds_alternative<MinSpread>(control->field))
        return;
    std::visit(ChangeField{variant, value, control->IsWide()}, control->field);
    keep_transition_in_order(variant, *control);
}

void set_brush_control(uint16_t id, Fixed value)
{
    const BrushControl* const control = brush_control(id);
    if (!control)
        return;
    if (control->IsOwnValue())
        return set_own_value(*control, value);
    V& variant = brush_in_hand();
    std::visit(ChangeField{variant, value, control->IsWide()}, control->field);
    keep_transition_in_order(variant, *control);
    withdraw_depth(variant);
    if (control->effects & kFringe)
        take_wet_fringe(variant);
    show_with_dependents(*control, variant);
    if (control->effects & kPreview)
        refresh_dab_preview(true);
    if (control->effects & kColours) {
        set_standard_store_level_procs();
        redraw_color_objects();
    }
}

void commit_brush_control(uint16_t id)
{
    const BrushControl* const control = brush_control(id);
    if (!control)
        return;
    if (const auto* const own = std::get_if<OwnValue>(&control->field)) {
        if (own->commit)
            own->commit();
        return;
    }
    record_control(*control, brush_control_value(id));
    const V& variant = brush_in_hand();
    enable_brush_controls(variant);
    if (&variant == &current_variant())
        take_effect(*control);
}

bool set_brush_control_from(const palette_obj& object)
{
    if (object.ObjectId() == kNoObjectId)
        return false;
    const auto control = std::ranges::find(brush_controls(), object.ObjectId(), &BrushControl::object);
    const std::optional<Fixed> value =
        control == brush_controls().end() || control->IsOwnValue() ? std::nullopt : value_held_by(object, *control);
    if (!value)
        return false;
    set_brush_control(control->id, *value);
    commit_brush_control(control->id);
    return true;
}

std::vector<BrushControlChange> changed_brush_controls(const BrushVariant& variant, const BrushVariant& reference)
{
    std::vector<BrushControlChange> changes;
    for (const BrushControl& control : brush_controls())
        if (!control.IsOwnValue() && std::visit(FieldDiffers{variant, reference, control.IsWide()}, control.field))
            changes.push_back(
                {control.id, value_of(control, variant), control.IsWide(), (control.effects & kDab) != 0});
    return changes;
}

void show_brush_controls()
{
    for (const BrushControl& control : brush_controls())
        show_control(control, brush_in_hand());
    show_brush_kind();
}

void apply_variant_to_controls()
{
    const V& variant = current_variant();
    update_transform();
    set_brush_state_grain(to_fixed(variant.grain));
    set_brush_state_opacity(to_fixed(variant.opacity));
    SetObjectsValue(objects::brush_grain, to_fixed(variant.grain), false);
    SetObjectsValue(objects::brush_opacity, to_fixed(variant.opacity), false);
    set_pen_type();
    set_standard_store_level_procs();
    select_dynamic_brush();
    take_wet_fringe(variant);
    show_brush_controls();
}

namespace
{

// Those with functions of their own are set in brush_object_values.cpp.
std::vector<ValueSetter> setters_of_controls()
{
    std::vector<ValueSetter> setters;
    for (const BrushControl& control : brush_controls())
        if (control.object != kNoObjectId && !control.IsOwnValue())
            setters.push_back(
                {control.object, nullptr, [](const palette_obj& sender) { set_brush_control_from(sender); }});
    return setters;
}

const ObjectValues values(std::span<const ValueSetter>{setters_of_controls()});

} // namespace
