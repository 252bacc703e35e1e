#include "tavolin/brushes/brush_tracking.h"

#include "bristlon/host/stroke.h"
#include "bristlon/shared/fixed_math.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/upcalls/brush_feedback.h"
#include "tavolin/upcalls/scripted_work.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace
{

constexpr OSType record_type = 'BTST';
constexpr size_t record_size = std::size(brush_tracking_values) * sizeof(Fixed);
constexpr double one = 65536;

void keep_in_range(BrushTrackingSettings& settings)
{
    for (const BrushTrackingValue& row : brush_tracking_values)
        settings.*row.value = std::clamp(settings.*row.value, row.minimum, row.maximum);
}

void use(const BrushTrackingSettings& settings)
{
    EngineState& engine = engine_state();
    engine.tracking_scale = settings.velocity_scale;
    engine.tracking_power = settings.velocity_power;
    engine.pressure_scale = settings.pressure_scale;
    engine.pressure_power = settings.pressure_power;
    set_pen_pressure_curve(engine.current_variant);
}

void save(const BrushTrackingSettings& settings)
{
    if (main_resource_file() == -1)
        return;
    uint8_t record[record_size];
    size_t place = 0;
    for (const BrushTrackingValue& row : brush_tracking_values) {
        put_native(record, place, settings.*row.value);
        place += sizeof(Fixed);
    }
    int16_t id = 0;
    write_resource_bytes(renewed_res_file(main_resource_file()), record, record_type, id, {}, true);
}

} // namespace

void brush_tracking_load()
{
    BrushTrackingSettings settings;
    const auto record = read_resource_bytes(main_resource_file(), record_type, 0);
    if (record && record->size() == record_size) {
        size_t place = 0;
        for (const BrushTrackingValue& row : brush_tracking_values) {
            settings.*row.value = get_native<Fixed>(*record, place);
            place += sizeof(Fixed);
        }
    }
    keep_in_range(settings);
    use(settings);
}

BrushTrackingSettings brush_tracking_get()
{
    const EngineState& engine = engine_state();
    return {engine.tracking_scale, engine.tracking_power, engine.pressure_scale, engine.pressure_power};
}

void brush_tracking_apply(const BrushTrackingSettings& settings)
{
    use(settings);
    save(settings);
    record_stroke_options();
}

void set_pen_pressure_curve(const BrushVariant& variant)
{
    const EngineState& engine = engine_state();
    if (variant.use_brush_tracking)
        set_pressure_curve(to_fixed(variant.brush_tracking_pscale), to_fixed(variant.brush_tracking_ppower));
    else
        set_pressure_curve(engine.pressure_scale, engine.pressure_power);
}

std::optional<double> StrokeMeasure::Add(const BrushSavePnt& sample)
{
    const std::optional<Place> before = std::exchange(m_before, Place{sample.x, sample.y});
    if (!before)
        return {};
    const double way = std::hypot(double(sample.x) - before->x, double(sample.y) - before->y) / one;
    if (way == 0)
        return {};
    m_speed.Add(way);
    m_pressure.Add(sample.pressure / one);
    ++m_count;
    return way;
}

void StrokeMeasure::Adjust(BrushTrackingSettings& settings) const
{
    if (m_count == 0)
        return;
    m_speed.Adjust(m_count, settings.velocity_scale, settings.velocity_power);
    m_pressure.Adjust(m_count, settings.pressure_scale, settings.pressure_power);
    keep_in_range(settings);
}

void StrokeMeasure::Average::Add(double value)
{
    sum += value;
    greatest = std::max(greatest, value);
}

void StrokeMeasure::Average::Adjust(int count, Fixed& scale, Fixed& power) const
{
    const double widest = 32767;
    const double average = sum / count;
    if (greatest <= 0 || average >= greatest)
        return;
    scale = nearest_fixed(std::clamp(greatest, -widest, widest));
    power = nearest_fixed(std::clamp(std::log(0.5) / std::log(average / greatest), -widest, widest));
}
