#include "tests/bristlon/small_host.h"

#include "bristlon/dabs/build.h"
#include "bristlon/engine/paper.h"
#include "bristlon/shared/pixels.h"
#include "bristlon/shared/random.h"
#include "bristlon/store/methods.h"
#include "bristlon/store/well.h"
#include "bristlon/wet/digital_wet.h"
#include "platform/renderer/density_tables.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/resources.h"
#include "riplib/rip.h"
#include "tests/bristlon/host_state.h"
#include "tests/bristlon/plain_brush.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <unistd.h>

using namespace small_host;

namespace
{

void make_plane(picture_database& handle, PictureRecord& owner, uint32_t value, tile_data_type type = tile_data_colour)
{
    adopt_database(handle, &owner, RIP_instance().CreatePictureDatabase(owner.width, owner.height, value, type), 1);
}

// 256 points of a sequence that fills the square evenly, also across the edges.
void write_bristle_points()
{
    constexpr uint16_t count = 256;
    constexpr uint32_t step_x = 3242174889, step_y = 2447445414, spacing = 0x01000000;
    std::vector<uint8_t> record(2 + count * 12);
    std::memcpy(record.data(), &count, 2);
    for (uint32_t i = 0; i < count; ++i) {
        const uint32_t values[3] = {i * step_x, i * step_y, spacing};
        std::memcpy(&record[2 + i * 12], values, sizeof values);
    }
    const Handle handle = NewHandle(int64_t(record.size()));
    std::memcpy(*handle, record.data(), record.size());
    AddResource(handle, 'P' << 24 | 'S' << 16 | 'T' << 8 | '2', 1, nullptr);
}

void start_engine()
{
    static bool started = false;
    if (std::exchange(started, true))
        return;
    const std::filesystem::path file =
        std::filesystem::temp_directory_path() / ("bristles_" + std::to_string(getpid()));
    CreateResFileW(file.wstring());
    app.numbers[kBaseFile] = OpenResFileW(file.wstring(), kChangeResources);
    write_bristle_points();
    RIP_instance().init();
    BEInit(make_context(), make_functions());
    app.brush.absorption_table = getAbsorptionTable();
    app.brush.density_table = getDensityTable();
    if (!Bristlon_brush_init(RIP_instance()))
        throw std::runtime_error("the engine does not start");
    std::filesystem::remove(file);
}

} // namespace

SmallHost::SmallHost(int width, int height, uint32_t paper_color)
{
    app.host = this;
    app.document.height = int16_t(height);
    app.document.width = int16_t(width);
    app.document.is_canvas = true;
    app.document.paper_color = paper_color;
    random_seed(1); // else it begins by the clock
    start_engine();
    make_plane(app.document.pixels, app.document, paper_color);
    app.undo_on = true;
    params.direction = &app.direction;
    Use(PlainBrush());
    SetColor(0);
}

SmallHost::~SmallHost()
{
    end_undo();
    for (PictureRecord* picture : {&app.document, &app.layer, &app.source}) {
        for (picture_database* handle : {&picture->pixels, &picture->wet_plane, &picture->depth_plane,
                                         &picture->digital_wet_plane, &picture->digital_wet_plane2})
            dispose_database_ref(*handle);
        delete std::exchange(picture->digital_wet, nullptr);
        picture->path_mode = picture->path_mode_alt = picture->wrap_on = false;
        picture->type = CruiserType::Image;
        picture->origin_h = picture->origin_v = 0;
    }
    app.brush.transparency_mode = false;
    app.has_layer = app.has_source = false;
    app.channel = nullptr;
    app.grain.clear();
    app.grain_start = nullptr;
    app.numbers[kPaperWidth] = app.numbers[kPaperHeight] = 0;
    app.numbers[kOffsetH] = app.numbers[kOffsetV] = 0;
}

BrushVariant SmallHost::PlainBrush()
{
    return plain_brush();
}

int SmallHost::Use(const BrushVariant& brush)
{
    app.variant = brush;
    update_transform();
    const int result = build_brush(nullptr, nullptr);
    set_pen_type();
    set_standard_store_level_procs();
    select_dynamic_brush();
    return result;
}

void SmallHost::SetColor(uint32_t color)
{
    app.main = color;
    app.main_hls = rgb_to_hls(color);
    set_brush_state_cur_color(color);
    set_brush_state_bkg_color(app.secondary);
    brush_color_change();
}

PictureRecord& SmallHost::AddLayer(CruiserType type, int margin)
{
    app.layer.height = int16_t(app.document.height + 2 * margin);
    app.layer.width = int16_t(app.document.width + 2 * margin);
    app.layer.origin_h = app.layer.origin_v = int16_t(-margin);
    app.layer.type = type;
    make_plane(app.layer.pixels, app.layer, 0xFF000000);
    if (type == CruiserType::LiquidInk) {
        make_plane(app.layer.depth_plane, app.layer, 0, tile_data_floats);
        make_plane(app.layer.wet_plane, app.layer, 0xFF000000);
    }
    if (type == CruiserType::WaterColor) {
        make_plane(app.layer.wet_plane, app.layer, 0, tile_data_floats);
        make_plane(app.layer.digital_wet_plane, app.layer, 0, tile_data_packed_colour);
    }
    app.has_layer = true;
    app.brush.transparency_mode = true;
    set_pen_type();
    return app.layer;
}

void SmallHost::AddDepth()
{
    constexpr uint32_t flat = 0x8000;
    make_plane(target()->depth_plane, *target(), flat, tile_data_integers);
    set_pen_type();
}

PictureRecord& SmallHost::Document()
{
    return app.document;
}

PictureRecord& SmallHost::Target()
{
    return *target();
}

PictureRecord& SmallHost::SetCloneSource(int width, int height, uint32_t color)
{
    app.source.width = int16_t(width);
    app.source.height = int16_t(height);
    make_plane(app.source.pixels, app.source, color);
    app.has_source = true;
    return app.source;
}

void SmallHost::SetPaper(int width, int height, std::vector<uint8_t> grain)
{
    // Rows go on for the width of a tile, as readers expect.
    const int row_bytes = std::max(width + 240, 300);
    app.grain.assign(size_t(row_bytes) * size_t(height), 0);
    for (int row = 0; row < height; ++row)
        for (int column = 0; column < row_bytes; ++column)
            app.grain[size_t(row * row_bytes + column)] = grain[size_t(row * width + column % width)];
    app.grain_start = app.grain.data();
    app.numbers[kPaperWidth] = int16_t(width);
    app.numbers[kPaperHeight] = int16_t(height);
    app.numbers[kPaperRowBytes] = int16_t(row_bytes);
}

BrushSavePnt SmallHost::At(double x, double y, double pressure)
{
    BrushSavePnt point;
    point.x = Fixed(x * 65536);
    point.y = Fixed(y * 65536);
    point.pressure = Fixed(pressure * 65536);
    return point;
}

void SmallHost::Stroke(const std::vector<BrushSavePnt>& points)
{
    if (!test_brush_buffers_allocated())
        throw std::runtime_error("no memory for the stroke");
    const BrushSavePnt& first = points.front();
    app.carried = well_init(&first, app.main, app.variant.clone_sample);
    const Point where = {int16_t((first.y + 0x8000) >> 16), int16_t((first.x + 0x8000) >> 16)};
    if (use_pixel_well())
        pixel_well_init(where);
    if (use_pixel_well_depth())
        pixel_well_depth_init(where);
    Bristlon_brush_first_point(&first, params, hose, false);
    for (size_t i = 1; i < points.size(); ++i)
        Bristlon_brush_next_point(&points[i], params, hose, false);
    Bristlon_brush_draw_end();
}

void SmallHost::Undo()
{
    Rect changed = {32767, 32767, -32767, -32767};
    if (app.twins.pixels)
        painted_plane()->SwapTileArrays(app.twins.pixels, false, changed);
    if (app.twins.depth)
        target()->depth_plane->SwapTileArrays(app.twins.depth, false, changed);
    if (app.twins.wet)
        target()->digital_wet_plane->SwapTileArrays(app.twins.wet, false, changed);
}

uint32_t SmallHost::Pixel(const picture_database& plane, int h, int v)
{
    return plane->GetPixel(v, h);
}

void SmallHost::Fill(picture_database& plane, const Rect& area, uint32_t value)
{
    const std::vector<uint32_t> row(size_t(area.right - area.left), value);
    for (int v = area.top; v < area.bottom; ++v)
        plane->pb_put(v, area.left, area.right - area.left, row.data());
}

std::vector<uint32_t> SmallHost::Pixels()
{
    const size_t width = size_t(target()->width);
    std::vector<uint32_t> pixels(width * size_t(target()->height));
    for (int v = 0; v < target()->height; ++v)
        target()->pixels->pb_get(v, 0, int(width), &pixels[size_t(v) * width]);
    return pixels;
}

uint32_t SmallHost::Sum(const PictureRecord& painted)
{
    uint32_t sum = 0;
    std::vector<uint32_t> row(size_t(painted.width));
    for (const auto plane : {&PictureRecord::pixels, &PictureRecord::wet_plane, &PictureRecord::depth_plane,
                             &PictureRecord::digital_wet_plane})
        for (int v = 0; v < painted.height && database_ref_is_valid(painted.*plane); ++v) {
            (painted.*plane)->pb_get(v, 0, painted.width, row.data());
            for (const uint32_t word : row)
                sum = sum * 31 + word;
        }
    return sum;
}

BrushStateRec& SmallHost::State()
{
    return app.brush;
}

channel_item*& SmallHost::SelectedChannel()
{
    return app.channel;
}
