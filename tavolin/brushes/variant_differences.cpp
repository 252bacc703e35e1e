#include "tavolin/brushes/variant_differences.h"

#include "bristlon/host/brush_variant.h"
#include "bristlon/shared/fixed_math.h"
#include "tavolin/brushes/brush_controls.h"
#include "tavolin/brushes/wind_direction.h"
#include "tavolin/scripts/script_commands.h"

namespace
{

using V = BrushVariant;

class ControlWriter
{
public:
    explicit ControlWriter(ScriptSession* session) : m_session(session) {}

    void Long(uint16_t control, Fixed value) const
    {
        m_session ? session_put_control_long(*m_session, control, value) : record_control_long(control, value);
    }
    void Short(uint16_t control, int16_t value) const
    {
        m_session ? session_put_control_short(*m_session, control, value) : record_control_short(control, value);
    }
    void Change(const BrushControlChange& change) const
    {
        change.wide ? Long(change.id, change.value) : Short(change.id, int16_t(change.value));
    }

private:
    ScriptSession* const m_session;
};

// Values that have functions of their own.
constexpr uint16_t size_control = 105;
constexpr uint16_t kinds[] = {3, 58, 57}; // method, stroke, dab
constexpr uint16_t paint_sliders[] = {1, 2};

struct Choice {
    uint16_t control;
    int16_t (*value)(const V& variant);
};
constexpr uint16_t tip_control = 32;
constexpr uint16_t bristle_tip_control = 178;
template <uint8_t flag>
int16_t clone_flag(const V& variant)
{
    return (variant.clone_flags & flag) != 0;
}
constexpr Choice clone_choices[] = {
    {78, [](const V& v) { return int16_t(v.clone_type); }},
    {79, clone_flag<CloneFlags::CloneObeySourceSelection>},
    {80, clone_flag<CloneFlags::CloneCopySourceSelection>},
    {81, clone_flag<CloneFlags::Clone4PtTiling>},
};
constexpr uint16_t build_control = 33;

// The choice of a tip also sets that of bristles, which therefore follows it.
bool write_tips(const V& variant, const V& reference, const ControlWriter& write)
{
    const bool tip_changed = variant.profile != reference.profile;
    if (tip_changed)
        write.Short(tip_control, int16_t(variant.profile));
    if (!tip_changed && variant.oil_profile == reference.oil_profile)
        return false;
    write.Short(bristle_tip_control, int16_t(variant.oil_profile));
    return true;
}

} // namespace

void record_variant_differences(const BrushVariant& variant, const BrushVariant& reference, ScriptSession* session)
{
    const ControlWriter write(session);
    const std::vector<BrushControlChange> changes = changed_brush_controls(variant, reference);

    bool shape_changed = variant.radius != reference.radius;
    if (shape_changed)
        write.Long(size_control, to_fixed(variant.radius));
    shape_changed |= write_tips(variant, reference, write);
    for (const BrushControlChange& change : changes) {
        if (change.shapes_dab)
            write.Change(change);
        shape_changed |= change.shapes_dab;
    }
    if (shape_changed)
        write.Short(build_control, 0);

    for (const uint16_t kind : kinds) {
        const Fixed value = brush_control_value(variant, kind);
        if (value != brush_control_value(reference, kind))
            write.Short(kind, int16_t(value));
    }
    for (const Choice& choice : clone_choices) {
        if (choice.value(variant) != choice.value(reference))
            write.Short(choice.control, choice.value(variant));
    }
    for (const uint16_t slider : paint_sliders) {
        const Fixed value = brush_control_value(variant, slider);
        if (value != brush_control_value(reference, slider))
            write.Long(slider, value);
    }
    for (const BrushControlChange& change : changes) {
        if (!change.shapes_dab)
            write.Change(change);
    }
    if (variant.diffuse_direction != reference.diffuse_direction)
        record_wind_direction(variant.diffuse_direction, session);
}

void round_variant_differences(BrushVariant& variant, const BrushVariant& reference)
{
    const auto rounded = [](float& value, float other) {
        if (value != other)
            value = float(to_fixed(value) / 65536.0);
    };
    rounded(variant.radius, reference.radius);
    rounded(variant.grain, reference.grain);
    rounded(variant.opacity, reference.opacity);
    for (const BrushControlChange& change : changed_brush_controls(variant, reference))
        change_brush_control(variant, change.id, change.value);
}
