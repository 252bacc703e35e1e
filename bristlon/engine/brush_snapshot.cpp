#include "bristlon/engine/brush_snapshot.h"

#include "bristlon/engine/state.h"
#include "bristlon/shared/fixed_math.h"

#include <cstring>

namespace bristlon
{

namespace
{

// Puts fields one after the other; their order and widths are what plug-ins rely on.
class SnapshotWriter
{
public:
    template <class Field>
    SnapshotWriter& operator<<(Field field)
    {
        std::memcpy(&m_record[m_place], &field, sizeof field);
        m_place += sizeof field;
        return *this;
    }
    SnapshotWriter& operator<<(float field) { return *this << to_fixed(field); }
    SnapshotWriter& operator<<(ExpressionSource source) { return *this << int32_t(int8_t(source)); }

    void SkipByte() { ++m_place; }
    const BrushSnapshot& Record() const { return m_record; }

private:
    BrushSnapshot m_record{};
    size_t m_place = 0;
};

} // namespace

BrushSnapshot snapshot_brush_state()
{
    const BrushStateRec& state = brush_state();
    const BrushVariant& brush = variant();
    SnapshotWriter out;
    out << state.current_color << state.background_color << state.paper_color << state.grain.value
        << int16_t(state.selection_kind) << state.opacity.value << state.diffuse_flag << uint8_t(brush.clone_sample)
        << uint8_t(state.random_clone_place);
    out << brush.radius_log << brush.base_angle << brush.thinness << int16_t(brush.profile) << uint8_t(brush.clone_type)
        << brush.clone_flags << brush.delta_angle << brush.min_angle << brush.factor << brush.rand_rad
        << brush.speckle_scale << brush.scale_size << uint16_t(brush.behavior_flags);
    out << brush.advance << brush.min_advance << brush.jitter << brush.h_jitter << brush.s_jitter << brush.v_jitter;
    out << brush.radius_animator << brush.jitter_animator << brush.grain_animator << brush.graduation_animator
        << brush.opacity_animator << brush.angle_animator << brush.bleed_animator << brush.resat_animator
        << brush.rank1_animator << brush.rank2_animator << brush.rank3_animator;
    out.SkipByte();
    out << brush.clone_jitter_amount << brush.clone_jitter_time_threshold << brush.njitter
        << int16_t(brush.resat <= 0 ? -1 : to_fixed(1 - brush.resat))
        << int16_t(brush.bleed >= 1 ? -1 : to_fixed(brush.bleed)) << uint8_t(brush.pressure_radius)
        << uint8_t(brush.wet) << brush.wet_fringe << brush.post_diffuse << int16_t(brush.tapering_resat)
        << brush.contact_angle << brush.bristle_scale << brush.turn << int16_t(brush.stroke_type);
    return out.Record();
}

} // namespace bristlon
