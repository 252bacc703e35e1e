#include "tavolin/painting/sample_painting.h"

#include "bristlon/store/methods.h"
#include "bristlon/wet/digital_wet.h"
#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/brushes/applied_brush.h"
#include "tavolin/colour/colour_return.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/materials/nozzle.h"
#include "tavolin/painting/engine_state.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/painting/stroke.h"
#include "tavolin/painting/water_color_layer.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/undo/memory_shortage.h"
#include "tavolin/upcalls/command_scope.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{

void let_flow(water_color_layer* painted)
{
    constexpr int most_steps = 200;
    Rect changed;
    for (int step = 0; painted && step < most_steps && painted->DiffuseStep(changed); ++step)
        continue;
    if (painted)
        painted->RenderDensity(nullptr, false);
}

} // namespace

SamplePainting::SamplePainting()
    : had_nozzle(current_nozzle().nozzle),
      before(current_document()),
      brush_before(current_variant()),
      main_before(current_colors().main.rgb),
      additional_before(current_colors().additional.rgb),
      fringe_before(wet_fringe())
{
    std::ranges::transform(current_nozzle().rank_counters, nozzle_counters.begin(),
                           [](int16_t* each) { return *each; });
    CommandScope::EnterUnseen();
}

// Where this fails, the destructor gives the painter's document and brush back.
SamplePainting::SamplePainting(const BrushVariant& brush, int width, int height, uint32_t ground, uint32_t paper,
                               uint32_t ink)
    : SamplePainting()
{
    const ScriptRecordingPause pause;
    document = new_document(height, width, L"", ground, false);
    if (!document)
        return;
    document->undo_suspended = true;
    document->paper_color = paper;
    set_current_document(document);
    current_variant() = brush;
    apply_current_variant(false);
    set_main_and_additional_colors(ink, paper);
}

SamplePainting::~SamplePainting()
{
    if (document)
        GiveBack();
    CommandScope::Leave();
}

void SamplePainting::GiveBack()
{
    for (size_t rank = 0; rank < nozzle_counters.size(); ++rank)
        *current_nozzle().rank_counters[rank] = nozzle_counters[rank];
    if (!had_nozzle)
        forget_nozzle();
    const ScriptRecordingPause pause;
    show_within_memory([this] { set_current_document(before); });
    release_cruiser(document);
    std::swap(current_variant(), brush_before);
    set_wet_fringe(fringe_before);
    show_within_memory([] { apply_current_variant(false); });
    show_within_memory([this] { set_main_and_additional_colors(main_before, additional_before); });
}

void SamplePainting::FillStripes(uint32_t colour, int width)
{
    const std::vector<uint32_t> stripe(size_t(width), colour);
    for (int v = 0; v < document->height; ++v) {
        for (int h = width; h + width <= document->width; h += 2 * width)
            document->pixels->pb_put(v, h, width, stripe.data());
    }
}

void SamplePainting::Stroke(std::span<const BrushSavePnt> points)
{
    const ScriptRecordingPause pause;
    const AlertSilence silence;
    if (!check_stroke_preconditions(StrokeCaller::Script))
        return;
    set_pen_type(); // paint may have found its relief just now
    stroke_begin_at(points.front());
    for (const BrushSavePnt& point : points.subspan(1))
        stroke_continue_to(point);
    stroke_finish();
}

std::vector<uint32_t> SamplePainting::Pixels()
{
    const ScriptRecordingPause pause; // only the sample dries
    let_flow(as_water_color(document->current_layer));
    if (document->digital_wet)
        document->digital_wet->DryAll(document, wet_fringe());
    std::vector<uint32_t> pixels(size_t(document->width) * size_t(document->height));
    composite_rect(document, pixels.data(), document->height, document->width, document->Whole());
    for (uint32_t& pixel : pixels)
        pixel &= 0xFFFFFF;
    return pixels;
}

std::vector<BrushSavePnt> sample_stroke(int left, int top, int width, int height, int points)
{
    constexpr double least_pressure = 0.05;
    std::vector<BrushSavePnt> stroke;
    for (int i = 0; i < points; ++i) {
        const double t = double(i) / (points - 1);
        const double x = left + width * t;
        const double y = top + height * (0.5 - 0.5 * std::sin(2 * std::numbers::pi * t));
        const double pressure = least_pressure + (1 - least_pressure) * std::sin(std::numbers::pi * t);
        stroke.push_back({.x = Fixed(x * 65536),
                          .y = Fixed(y * 65536),
                          .time = i,
                          .pressure = Fixed(pressure * 65536),
                          .wheel = 0x10000});
    }
    return stroke;
}
