#include "bristlon/dabs/build.h"

#include "bristlon/dabs/round_mask.h"
#include "bristlon/dabs/static_bristles.h"
#include "bristlon/engine/engine.h"
#include "bristlon/engine/state.h"
#include "bristlon/shared/fixed_math.h"
#include "platform/toolbox/fixed.h"
#include "riplib/rip.h"

#include <algorithm>
#include <new>

using namespace bristlon;

namespace
{

constexpr int64_t most_dabs = 32767;

// How many places within a pixel a dab is drawn for: the smaller, the more.
int phase_count(const BrushVariant& brush, const DabSteps& steps, Fixed radius, Squeeze squeeze)
{
    if (brush.dab_type == DabType::StaticBristle)
        return 4;
    if (steps.squeezed) {
        const Fixed width = FixMul(squeeze.Larger(), radius);
        return width < 2 * fixed_one ? 4 : width < 10 * fixed_one ? 2 : 1;
    }
    return radius < 2 * fixed_one ? 8 : radius < 10 * fixed_one ? 4 : radius < 30 * fixed_one ? 2 : 1;
}

// Bytes of one mask, or more than any memory holds for a dab that is too large.
int64_t mask_bytes(const BrushVariant& brush, Fixed radius, Squeeze squeeze)
{
    constexpr int64_t header = 8;
    if (brush.dab_type == DabType::SinglePixel)
        return header + 1;
    const int64_t half_side = brush.dab_type == DabType::StaticBristle
                                  ? int64_t(radius >> 16) + 1
                                  : round_mask_half_side(radius, squeeze, brush.dab_type == DabType::Captured);
    if (half_side > largest_half_side)
        return int64_t(1) << 60;
    return (2 * half_side + 4) * (2 * half_side + 4) + header;
}

// More than `room` when it does not fit.
uint64_t estimate_dab_table_bytes(const BrushVariant& brush, const DabSteps& steps, uint64_t room)
{
    if (steps.Count() > most_dabs)
        return room + 1;
    uint64_t total = uint64_t(steps.Count()) * sizeof(DabRecord*);
    for (int t = 0; t < steps.squeezes; ++t)
        for (int s = 0; s < steps.sizes; ++s) {
            const Fixed radius = steps.Radius(s);
            const Squeeze squeeze = steps.SqueezeAt(t);
            const int phases = phase_count(brush, steps, radius, squeeze);
            const uint64_t mask = uint64_t(mask_bytes(brush, radius, squeeze));
            if (mask > room)
                return room + 1;
            total += uint64_t(steps.angles) * uint64_t(phases * phases) * mask;
        }
    return total;
}

// Half of the x squeeze range lies on the side of the largest factor; there the pencil's peak moves to the middle.
PencilTip pencil_tip(const BrushVariant& brush, bool squeezed, Fixed x_squeeze)
{
    const double factor = x_squeeze / 65536.0, largest = brush.max_x_squeeze;
    const double middle = (largest + brush.min_x_squeeze) / 2;
    const bool between = (largest < factor && factor < middle) || (middle < factor && factor < largest);
    if (!squeezed || !between || std::abs(middle - largest) <= 0.00001)
        return {};
    return PencilTip::WithPeak(PencilTip{}.peak * (factor - largest) / (middle - largest));
}

class DabBuild
{
public:
    DabBuild(const BrushVariant& brush, const DabSteps& steps, const CapturedDab& captured)
        : m_brush(brush), m_steps(steps), m_captured(captured), m_edge(watercolor_edge(usual_edge_radius))
    {
    }

    // By place in the table: size fastest, then angle, then squeeze.
    std::unique_ptr<DabRecord> MakeDab(int place) const
    {
        const int size = place % m_steps.sizes, angle = place / m_steps.sizes % m_steps.angles;
        const Squeeze squeeze = m_steps.SqueezeAt(place / m_steps.sizes / m_steps.angles);
        const Fixed radius = m_steps.Radius(size);
        const DabTransforms transforms = m_steps.Transforms(m_steps.Angle(angle), squeeze);

        auto dab = std::make_unique<DabRecord>();
        dab->size = squeeze.Smaller() == fixed_one ? radius : FixMul(radius, squeeze.Smaller());
        dab->profile = m_brush.profile;
        dab->phases = int16_t(phase_count(m_brush, m_steps, radius, squeeze));
        if (m_steps.angles > 1)
            std::copy(transforms.forward.begin(), transforms.forward.end(), dab->forward);

        RoundShape shape = ShapeOf(radius, squeeze, m_steps.Angle(angle), transforms.inverse);
        WaterColorEdge own_edge;
        if (NeedsOwnEdge(radius)) {
            own_edge = watercolor_edge(radius / 65536.0);
            shape.edge = &own_edge;
        }
        dab->masks.reserve(size_t(dab->phases) * size_t(dab->phases));
        for (int y = 0; y < dab->phases; ++y)
            for (int x = 0; x < dab->phases; ++x)
                dab->masks.push_back(MakeMask(shape, (x << 16) / dab->phases, (y << 16) / dab->phases));
        return dab;
    }

private:
    RoundShape ShapeOf(Fixed radius, Squeeze squeeze, Fixed angle, const DabMatrix& inverse) const
    {
        RoundShape shape;
        shape.radius = radius;
        shape.squeeze = squeeze;
        shape.squeezed = m_steps.squeezed;
        shape.angle = angle;
        shape.thinness = m_steps.thinness;
        shape.inverse = inverse;
        shape.profile = painted_profile(m_brush);
        shape.pencil = pencil_tip(m_brush, m_steps.squeezed, squeeze.x);
        shape.edge = &m_edge;
        if (m_brush.dab_type == DabType::Captured)
            shape.captured = m_captured;
        return shape;
    }

    bool NeedsOwnEdge(Fixed radius) const
    {
        constexpr Fixed small_dab = 334232; // just under 5.1 pixels
        const bool wet =
            is_digital_wet_method(m_brush.pen_type) && m_brush.pen_type != PaintMethod::DigitalWetRemoveDensity;
        return wet || (m_brush.profile == DabProfile::WaterColor && radius <= small_dab);
    }

    DabMask MakeMask(const RoundShape& shape, Fixed phase_x, Fixed phase_y) const
    {
        switch (m_brush.dab_type) {
        case DabType::SinglePixel: {
            DabMask mask(1, 1, 0, 0);
            mask.coverage[0] = 255;
            return mask;
        }
        case DabType::StaticBristle:
            return render_static_bristle_mask(m_brush, shape.radius, phase_x / 65536.0, phase_y / 65536.0);
        default:
            return render_round_mask(shape, phase_x, phase_y);
        }
    }

    const BrushVariant& m_brush;
    const DabSteps& m_steps;
    const CapturedDab m_captured;
    const WaterColorEdge m_edge; // of dabs that need none of their own
};

using DabList = std::vector<std::unique_ptr<DabRecord>>;

// In batches: between them the user is told, and may stop. Throws what the threads met.
bool draw_dabs(const DabBuild& build, DabList& dabs, bool on_threads, bool show_progress)
{
    constexpr int batch = 64;
    const int count = int(dabs.size());
    bool out_of_memory = false;
    for (int first = 0; first < count; first += batch) {
        const int end = std::min(first + batch, count);
#pragma omp parallel for if (on_threads) schedule(dynamic) reduction(| : out_of_memory)
        for (int place = first; place < end; ++place) {
            try {
                dabs[size_t(place)] = build.MakeDab(place);
            } catch (const std::bad_alloc&) {
                out_of_memory = true;
            }
        }
        if (out_of_memory)
            throw std::bad_alloc();
        if (show_progress && host.progress_update(float(end) / float(count), true))
            return false;
    }
    return true;
}

void publish_dabs(DabList& dabs, const DabSteps& steps)
{
    auto* table = new DabRecord*[dabs.size()];
    Rect reach{};
    int16_t rows = 0, columns = 0;
    for (size_t i = 0; i < dabs.size(); ++i) {
        for (const DabMask& mask : dabs[i]->masks) {
            const Rect covered = mask.RectAt({0, 0});
            MacUnionRect(&reach, &covered, &reach);
            rows = std::max(rows, mask.rows);
            columns = std::max(columns, mask.columns);
        }
        table[i] = dabs[i].release();
    }
    *context.dab_table = table;
    *context.dab_table_count = int16_t(dabs.size());
    *context.dab_size_steps = int16_t(steps.sizes);
    *context.dab_angle_steps = int16_t(steps.angles);
    *context.dab_squeeze_steps = int16_t(steps.squeezes);
    *context.dab_height = rows;
    *context.dab_width = columns;
    *context.well_buff_rect = reach;
}

void mark_applied()
{
    if (context.applied_variant != context.current_variant)
        *context.applied_variant = variant();
}

int16_t refuse_for_memory()
{
    host.show_alert_message(kBrushNoMemory);
    return kBrushNoMemory;
}

// The old table is gone, and there is no new one.
void mark_not_built()
{
    context.applied_variant->radius = 0;
    context.applied_variant->min_radius_fraction = 0;
}

struct DabPlan {
    const BrushVariant& brush;
    const DabSteps steps;
    const CapturedDab captured;
    bool on_threads; // there is enough to do
};

int16_t build_table(const DabPlan& plan, bool show_progress)
{
    try {
        DabList dabs(size_t(plan.steps.Count()));
        if (!draw_dabs(DabBuild(plan.brush, plan.steps, plan.captured), dabs, plan.on_threads, show_progress))
            return kBrushCancelled;
        publish_dabs(dabs, plan.steps);
        return kBrushBuilt;
    } catch (const std::bad_alloc&) {
        return kBrushNoMemory;
    }
}

int16_t build_with_progress(const DabPlan& plan, const char* title)
{
    if (!title)
        return build_table(plan, false);
    host.show_busy_cursor();
    host.progress_begin(title);
    const int16_t result = build_table(plan, true);
    host.progress_end();
    host.restore_cursor();
    return result;
}

} // namespace

int16_t build_brush(const uint8_t* captured_dab, const char* progress_title)
{
    const BrushVariant& brush = variant();
    if (brush.dab_type == DabType::Captured && !captured_dab) {
        host.load_captured_dab();
        host.show_alert_message(kBrushNoCapturedDab);
        return kBrushNoCapturedDab;
    }
    host.refresh_brush_controller();
    if (!is_classic_dab(brush.dab_type) || brush.stroke_type == StrokeType::DuridAzar) {
        mark_applied();
        return kBrushBuilt;
    }
    const DabSteps steps(brush);
    const uint64_t room = engine_irip->GetTotalMemForApp() * 8 / 10;
    const uint64_t needed = estimate_dab_table_bytes(brush, steps, room);
    if (needed > room || !engine_irip->GetTileManager().memory_prep(needed))
        return refuse_for_memory();
    dispose_brush();

    constexpr uint64_t worth_a_team = 1000000;
    const CapturedDab captured = {captured_dab, *context.captured_dab_height, *context.captured_dab_width};
    const bool has_shape = brush.radius > 0 && brush.thinness != 0;
    const int16_t result = has_shape
                               ? build_with_progress({brush, steps, captured, needed > worth_a_team}, progress_title)
                               : int16_t(kBrushNoMemory);
    if (result != kBrushBuilt) {
        mark_not_built();
        return result == kBrushNoMemory ? refuse_for_memory() : result;
    }
    const DabTransforms last = steps.Transforms(steps.Angle(steps.angles - 1), steps.SqueezeAt(steps.squeezes - 1));
    dab_inverse_transform = last.inverse;
    dab_forward_transform = last.forward;
    allocate_brush_buffers();
    mark_applied();
    return kBrushBuilt;
}

void dispose_brush()
{
    DabRecord**& table = *context.dab_table;
    if (!table)
        return;
    for (int i = 0; i < *context.dab_table_count; ++i)
        delete table[i];
    delete[] table;
    table = nullptr;
}
