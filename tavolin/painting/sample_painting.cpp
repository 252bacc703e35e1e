#include "tavolin/painting/sample_painting.h"

#include "bristlon/store/methods.h"
#include "bristlon/wet/digital_wet.h"
#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/brushes/applied_brush.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/layers/wet/water_color_layer.h"
#include "tavolin/materials/nozzle.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/painting/stroke.h"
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
    : m_had_nozzle(current_nozzle().nozzle),
      m_before(current_document()),
      m_brush_before(current_variant()),
      m_main_before(current_colors().main.chosen),
      m_additional_before(current_colors().additional.chosen),
      m_fringe_before(wet_fringe())
{
    std::ranges::transform(current_nozzle().rank_counters, m_nozzle_counters.begin(),
                           [](int16_t* each) { return *each; });
    CommandScope::EnterUnseen();
}

// Where this fails, the destructor gives the painter's document and brush back.
SamplePainting::SamplePainting(const BrushVariant& brush, int width, int height, uint32_t ground, uint32_t paper,
                               uint32_t ink)
    : SamplePainting()
{
    const ScriptRecordingPause pause;
    m_document = new_document(height, width, L"", ground, false);
    if (!m_document)
        return;
    m_document->undo_suspended = true;
    m_document->paper_color = paper;
    set_current_document(m_document);
    current_variant() = brush;
    apply_current_variant(false);
    set_main_and_additional_colors(ink, paper);
}

SamplePainting::~SamplePainting()
{
    if (m_document)
        GiveBack();
    CommandScope::Leave();
}

void SamplePainting::GiveBack()
{
    for (size_t rank = 0; rank < m_nozzle_counters.size(); ++rank)
        *current_nozzle().rank_counters[rank] = m_nozzle_counters[rank];
    if (!m_had_nozzle)
        forget_nozzle();
    const ScriptRecordingPause pause;
    show_within_memory([this] { set_current_document(m_before); });
    release_cruiser(m_document);
    std::swap(current_variant(), m_brush_before);
    set_wet_fringe(m_fringe_before);
    show_within_memory([] { apply_current_variant(false); });
    show_within_memory([this] { set_main_and_additional_colors(m_main_before, m_additional_before); });
}

void SamplePainting::FillStripes(uint32_t colour, int width)
{
    const std::vector<uint32_t> stripe(size_t(width), colour);
    for (int v = 0; v < m_document->height; ++v) {
        for (int h = width; h + width <= m_document->width; h += 2 * width)
            m_document->pixels->pb_put(v, h, width, stripe.data());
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
    let_flow(as_water_color(m_document->current_layer));
    if (m_document->digital_wet)
        m_document->digital_wet->DryAll(m_document, wet_fringe());
    std::vector<uint32_t> pixels(size_t(m_document->width) * size_t(m_document->height));
    composite_rect(m_document, pixels.data(), m_document->height, m_document->width, m_document->Whole());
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
