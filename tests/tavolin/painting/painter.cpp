#include "tests/tavolin/painting/painter.h"

#include "platform/toolbox/memory.h"
#include "platform/toolbox/resources.h"
#include "riplib/rip.h"
#include "tavolin/base/content/features.h"
#include "tavolin/brushes/applied_brush.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas_grid.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/painting/brush_engine_host.h"
#include "tavolin/painting/stroke.h"
#include "tests/bristlon/plain_brush.h"

#include <cstring>
#include <filesystem>
#include <unistd.h>

namespace
{

// A few points on a grid stand for the hairs of bristle brushes.
void add_bristle_points()
{
    constexpr uint32_t side = 16;
    const uint16_t count = side * side;
    const Handle points = NewHandle(2 + count * 12);
    std::memcpy(*points, &count, 2);
    for (uint32_t i = 0; i < count; ++i) {
        const uint32_t values[3] = {(i % side) << 28, (i / side) << 28, 0x01000000};
        std::memcpy(*points + 2 + i * 12, values, sizeof values);
    }
    const uint8_t no_name[1] = {0};
    AddResource(points, 'PST2', 1, no_name);
}

} // namespace

void start_program_once()
{
    static bool started = false;
    if (std::exchange(started, true))
        return;
    const std::filesystem::path file = std::filesystem::temp_directory_path() / ("painter_" + std::to_string(getpid()));
    CreateResFileW(file.wstring());
    OpenResFileW(file.wstring(), kChangeResources);
    add_bristle_points();
    RIP_instance().init();
    init_brush_engine();
    if (!brush_engine_start())
        throw std::runtime_error("the engine does not start");
    std::filesystem::remove(file);
}

Painter::Painter()
{
    start_program_once();
    Feature::Instance().Remove("AutoPaintingPresets"); // such editions paint from photographs
    document = new_document(300, 600, L"", 0xFFFFFF, false);
    document->paper_color = 0xFFFFFF;
    set_current_document(document);
    while (grid_is_shown()) // tools show it, and it is the same for all documents
        toggle_grid();
    reset_colors();
    Use(PlainBrush());
}

Painter::~Painter()
{
    set_current_document(nullptr);
    release_cruiser(document);
}

BrushVariant Painter::PlainBrush()
{
    return plain_brush();
}

BrushVariant Painter::PlainEraser()
{
    BrushVariant eraser = PlainBrush();
    eraser.dab_type = DabType::Eraser;
    eraser.pen_type = PaintMethod::Eraser;
    return eraser;
}

void Painter::Use(const BrushVariant& brush)
{
    current_variant() = brush;
    apply_current_variant(false);
}

BrushSavePnt Painter::At(double x, double y, double pressure)
{
    static int32_t time = 0;
    time += 2;
    return {Fixed(x * 65536), Fixed(y * 65536), time, Fixed(pressure * 65536), 0, 0, 0x10000, 0};
}

void Painter::Stroke(const std::vector<BrushSavePnt>& points)
{
    stroke_begin_at(points.front());
    for (size_t i = 1; i < points.size(); ++i)
        stroke_continue_to(points[i]);
    stroke_finish();
}

layer* Painter::AddLayer()
{
    layer* const made = new_layer(document->height, document->width, 0xFF000000);
    made->bounds = document->Whole();
    put_layer(*made, top_of(*document));
    if (!set_current_layer(document, made))
        document->current_layer = made;
    return made;
}

std::vector<uint32_t> Painter::Pixels(const picture& from)
{
    std::vector<uint32_t> pixels(size_t(from.height) * size_t(from.width));
    for (int v = 0; v < from.height; ++v)
        from.pixels->pb_get(v, 0, from.width, &pixels[size_t(v) * size_t(from.width)]);
    return pixels;
}

uint32_t Painter::Pixel(int h, int v) const
{
    return document->pixels->GetPixel(v, h) & 0xFFFFFF;
}
