#include "tavolin/layers/wet/liquid_ink_layer.h"

#include "bristlon/host/functions.h"
#include "platform/renderer/impasto.h"
#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/rects.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_changes.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <cmath>
#include <new>

namespace
{

constexpr uint32_t no_ink = 0xBF000000; // the float -0.5
constexpr int16_t surface_step = 325;

constexpr BareScriptCommand create_record = {"create_new_liquid_ink_layer", 308, ScriptNeeds::Picture};

bool create_command(const ScriptCall& call)
{
    return run_bare_script_command(call, create_record, create_command, [] { new_liquid_ink_layer(false); });
}

const ScriptCommands commands = {create_command};

// The part of a pixel's cell that lies above the level, from the heights of its corners:
//   a b
//   c d
float covered_part(float a, float b, float c, float d, float level)
{
    // Where the edge from a corner to its neighbour meets the level, as a part of that edge.
    const auto edge = [level](float from, float to) { return (from - level) / (from - to); };
    const auto corner_a = [&] { return edge(a, b) * edge(a, c) / 2; };
    const auto corner_b = [&] { return edge(b, a) * edge(b, d) / 2; };
    const auto corner_c = [&] { return edge(c, d) * edge(c, a) / 2; };
    const auto corner_d = [&] { return edge(d, c) * edge(d, b) / 2; };
    switch ((a > level) | (b > level) << 1 | (c > level) << 2 | (d > level) << 3) {
    case 1:
        return corner_a();
    case 2:
        return corner_b();
    case 3:
        return (edge(b, d) + edge(a, c)) / 2;
    case 4:
        return corner_c();
    case 5:
        return (edge(c, d) + edge(a, b)) / 2;
    case 6:
        return corner_b() + corner_c();
    case 7:
        return 1 - corner_d();
    case 8:
        return corner_d();
    case 9:
        return corner_d() + corner_a();
    case 10:
        return (edge(b, a) + edge(d, c)) / 2;
    case 11:
        return 1 - corner_c();
    case 12:
        return (edge(c, a) + edge(d, b)) / 2;
    case 13:
        return 1 - corner_b();
    case 14:
        return 1 - corner_a();
    case 15:
        return 1;
    }
    return 0;
}

// Ink that comes from a neighbour's corner may lie where nothing has a colour yet: then it has that of the neighbour.
// Ink of no opacity left its colour in clear cells.
uint32_t known_colour(std::initializer_list<uint32_t> corners)
{
    const auto* known = std::ranges::find_if(corners, [](uint32_t colour) { return colour >> 24 != 255; });
    if (known == corners.end())
        known = std::ranges::find_if(corners, [](uint32_t colour) { return colour != clear_pixel; });
    return (known == corners.end() ? clear_pixel : *known) & 0xFFFFFF;
}

// Those of its document. What does not lie in one yet is on its way into the painter's.
CEmap* lights_on(const liquid_ink_layer& ink)
{
    canvas* const document = document_for(ink);
    return document ? &impasto_map_of(*document) : nullptr;
}

// Steepens the landscape next to the level.
float steepened(float height, float level)
{
    const float above = height - level;
    return level + std::copysign(std::sqrt(std::abs(above)), above);
}

} // namespace

liquid_ink_layer::liquid_ink_layer()
{
    type = CruiserType::LiquidInk;
    opacity = 0xFFFF;
}

void liquid_ink_layer::SetPlainImageMode(bool plain)
{
    type = plain ? CruiserType::Image : CruiserType::LiquidInk;
    for (const picture_database* database : {&wet_plane, &depth_plane})
        if (database_ref_get(*database))
            (*database)->SetValid(!plain);
}

void liquid_ink_layer::CopyMedium(const layer& source, int, int)
{
    const auto& original = static_cast<const liquid_ink_layer&>(source);
    surface = original.surface;
    reserve = original.reserve;
}

// One more than `count`, for the cells at the end; the layer's last column is repeated.
void liquid_ink_layer::ReadHeights(int v, int left, int count, float* heights) const
{
    const int inside = std::min(count + 1, width - left);
    Ink()->pb_get(v, left, inside, reinterpret_cast<uint32_t*>(heights));
    if (inside == count)
        heights[count] = heights[count - 1];
    std::transform(heights, heights + count + 1, heights,
                   [this](float height) { return steepened(height, surface.threshold); });
}

void liquid_ink_layer::ReadColours(int v, int left, int count, uint32_t* colours) const
{
    const int inside = std::min(count + 1, width - left);
    InkColour()->pb_get(v, left, inside, colours);
    if (inside == count)
        colours[count] = colours[count - 1];
}

void liquid_ink_layer::RenderRect(const Rect* rendered)
{
    const Rect area =
        common_rect(rendered ? *rendered : moved_rect(bounds, -origin_h, -origin_v), {0, 0, height, width});
    if (is_empty_rect(area))
        return;
    CEmap* const lights = surface.relief > 0 ? lights_on(*this) : nullptr;
    keep_tiles_for_undo(pixels, undo_twins_of(*this).pixels, area);
    const int count = rect_width(area);
    std::vector<float> here(count + 1), below(count + 1);
    std::vector<uint32_t> row(count), colours(count + 1), colours_below(count + 1);
    ReadHeights(area.top, area.left, count, here.data());
    ReadColours(area.top, area.left, count, colours.data());
    for (int v = area.top; v < area.bottom; ++v) {
        if (v + 1 < height) {
            ReadHeights(v + 1, area.left, count, below.data());
            ReadColours(v + 1, area.left, count, colours_below.data());
        } else {
            below = here;
            colours_below = colours;
        }
        for (int i = 0; i < count; ++i) {
            const float part = covered_part(here[i], here[i + 1], below[i], below[i + 1], surface.threshold);
            const uint32_t transparency = uint32_t(std::lround((1 - part) * 255));
            uint32_t colour = known_colour({colours[i], colours[i + 1], colours_below[i], colours_below[i + 1]});
            if (part > 0 && lights)
                colour = ShadeColor(*lights, here[i], here[i + 1], below[i], colour);
            row[i] = transparency << 24 | colour;
        }
        pixels->pb_put(v, area.left, count, row.data());
        std::swap(here, below);
        std::swap(colours, colours_below);
    }
}

uint32_t liquid_ink_layer::ShadeColor(CEmap& lights, float here, float right, float below, uint32_t colour) const
{
    const float dx = (right - here) * surface.relief, dy = (below - here) * surface.relief;
    const float length = 4096 / std::sqrt(dx * dx + dy * dy + 1);
    const int16_t normal[2] = {int16_t(-length * dx), int16_t(length * dy)};
    return lights.shade(normal, colour) & 0xFFFFFF;
}

layer* new_liquid_ink_layer_for_rect(canvas* document, const Rect* area)
{
    if (!document)
        document = current_document();
    if (!document)
        return nullptr;
    const BusyCursor busy;
    const Rect covered = area ? *area : document->bounds;
    auto* const made = new (std::nothrow) liquid_ink_layer;
    if (made && init_layer_for_rect(made, *document, covered, clear_pixel)) {
        if (new_database_ref(made->depth_plane, made, made->width, made->height, no_ink, tile_data_floats) &&
            new_database_ref(made->wet_plane, made, made->width, made->height, clear_pixel))
            return made;
        release_cruiser(made);
    }
    show_alert_message(message_out_of_memory);
    return nullptr;
}

layer* new_liquid_ink_layer_in(canvas& document, bool above_current)
{
    layer* const made = new_liquid_ink_layer_for_rect(&document, nullptr);
    if (made)
        add_new_layer(&document, made, create_record.opcode, above_current);
    return made;
}

bool new_liquid_ink_layer(bool above_current)
{
    canvas* const document = current_document();
    return document && new_liquid_ink_layer_in(*document, above_current);
}

void set_ink_surface(canvas& document, liquid_ink_layer& ink, const liquid_ink_layer::Surface& surface)
{
    const auto show = [&document, &ink] {
        ink.RenderRect(nullptr);
        note_layer_changed(&document, &ink);
    };
    DocumentChange change(document);
    prepare_undo_layers(surface_step, &document);
    undo_entry_remember(ink.surface, show);
    ink.surface = surface;
    show();
    change.IsDrawn();
    change.Finish();
}

void light_ink_anew(picture& painted)
{
    if (auto* const ink = dynamic_cast<liquid_ink_layer*>(&painted); ink && ink->surface.relief > 0)
        ink->RenderRect(nullptr);
}

void render_liquid_ink_layers(cruiser_group& holder)
{
    for (cruiser& member : list_members<cruiser>(holder.members)) {
        if (auto* const ink = dynamic_cast<liquid_ink_layer*>(&member))
            ink->RenderRect(nullptr);
        else if (is_container(member))
            render_liquid_ink_layers(static_cast<cruiser_group&>(member));
    }
}

void render_document_liquid_ink_layers()
{
    if (canvas* const document = current_document())
        render_liquid_ink_layers(*document);
}

namespace
{

constexpr int row_entries = INT16_MAX + 1;
constexpr int work_entries = 30000;

template <class Entry, int number>
Entry* thread_row(int entries = row_entries)
{
    thread_local std::vector<Entry> row(entries);
    return row.data();
}

} // namespace

float* liquid_ink_thread_buffer_1()
{
    return thread_row<float, 1>();
}

uint32_t* liquid_ink_thread_buffer_2()
{
    return thread_row<uint32_t, 2>();
}

uint32_t* liquid_ink_thread_buffer_3()
{
    return thread_row<uint32_t, 3>();
}

uint32_t* liquid_ink_thread_buffer_4()
{
    return thread_row<uint32_t, 4>(work_entries);
}

int liquid_ink_buffer_width()
{
    return row_entries;
}

int liquid_ink_buffer_stride()
{
    return work_entries;
}
