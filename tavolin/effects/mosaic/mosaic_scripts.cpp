#include "platform/toolbox/fixed.h"
#include "tavolin/document/canvas.h"
#include "tavolin/effects/mosaic/mosaic_step.h"
#include "tavolin/effects/mosaic/tile_laying.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/settings_commands.h"

#include <cstdio>
#include <functional>

namespace
{

constexpr double one = 65536;
constexpr int32_t most_tiles = 1000000;

uint16_t opcode_of(MosaicCommand command)
{
    return uint16_t(command);
}

template <class... Values>
std::string formatted(const char* format, Values... values)
{
    char text[400];
    std::snprintf(text, sizeof text, format, values...);
    return text;
}

bool read_place(ScriptTextCursor& text, TNxPoint& place)
{
    return text.ReadFixed("x", place.x) && text.ReadFixed("y", place.y);
}

bool get_place(ScriptSession& session, TNxPoint& place)
{
    return session_get_long(session, place.x) && session_get_long(session, place.y);
}

void put_place(ScriptSession& session, TNxPoint place)
{
    session_put_long(session, place.x);
    session_put_long(session, place.y);
}

bool get_colour(ScriptSession& session, uint32_t& colour)
{
    int32_t value = 0;
    if (!session_get_long(session, value))
        return false;
    colour = uint32_t(value) & 0xFFFFFF;
    return true;
}

void register_command(const char* keyword, MosaicCommand command, ScriptCommandProc proc)
{
    register_script_keyword(keyword, proc);
    register_script_opcode(opcode_of(command), proc, ScriptNeeds::Picture);
}

// --- Tiles that were laid

struct LaidTile {
    uint32_t colour = 0;
    TileSettings settings;
    TilePoints shape, outline;
};

constexpr struct {
    const char* keyword;
    Fixed TileSettings::*value;
} settings_in_order[] = {{"width", &TileSettings::width},
                         {"length", &TileSettings::length},
                         {"pressure", &TileSettings::pressure},
                         {"grout", &TileSettings::grout},
                         {"random_cut", &TileSettings::cut_variation},
                         {"random_width", &TileSettings::length_variation},
                         {"random_length", &TileSettings::width_variation},
                         {"random_grout", &TileSettings::grout_variation}};

int32_t size_in_record(const LaidTile& tile)
{
    return int32_t(40 + 8 * (tile.shape.size() + tile.outline.size()));
}

ScriptRecordHeader header_of(const std::vector<LaidTile>& tiles)
{
    ScriptRecordHeader header = {opcode_of(MosaicCommand::LayTiles), 0, 12};
    for (const LaidTile& tile : tiles)
        header.length += size_in_record(tile);
    return header;
}

void put_tiles(ScriptSession& session, const std::vector<LaidTile>& tiles)
{
    session_put_header(session, header_of(tiles));
    session_put_long(session, int32_t(tiles.size()));
    for (const LaidTile& tile : tiles) {
        session_put_long(session, int32_t(tile.colour));
        for (const auto& [keyword, value] : settings_in_order)
            session_put_long(session, tile.settings.*value);
        session_put_short(session, int16_t(tile.shape.size()));
        session_put_short(session, int16_t(tile.outline.size()));
        for (const TilePoints* const points : {&tile.shape, &tile.outline})
            for (const TNxPoint point : *points)
                put_place(session, point);
    }
}

bool counts_are_sound(int shape, int outline)
{
    constexpr int most_corners = 1000;
    return shape >= 2 && shape <= most_corners && outline >= 1 && outline <= most_corners;
}

bool get_tile(ScriptSession& session, LaidTile& tile)
{
    if (!get_colour(session, tile.colour))
        return false;
    for (const auto& [keyword, value] : settings_in_order)
        if (!session_get_long(session, tile.settings.*value))
            return false;
    int16_t shape = 0, outline = 0;
    if (!session_get_short(session, shape) || !session_get_short(session, outline) || !counts_are_sound(shape, outline))
        return false;
    tile.shape.resize(size_t(shape));
    tile.outline.resize(size_t(outline));
    for (TilePoints* const points : {&tile.shape, &tile.outline})
        for (TNxPoint& point : *points)
            if (!get_place(session, point))
                return false;
    return true;
}

// Those before the end of the record, or before one that makes no sense.
std::vector<LaidTile> get_tiles(const ScriptCall& call)
{
    std::vector<LaidTile> tiles;
    int32_t count = 0, left = call.header.PayloadSize() - 4;
    if (left < 0 || !session_get_long(*call.session, count))
        return tiles;
    for (LaidTile tile; count > 0 && left >= size_in_record({}) && get_tile(*call.session, tile); --count) {
        left -= size_in_record(tile);
        tiles.push_back(std::exchange(tile, {}));
    }
    return tiles;
}

bool parse_tile(ScriptTextCursor& text, LaidTile& tile)
{
    if (!text.NextLineExpecting("mosaic_tile") || !text.ExpectKeyword("color") || !text.ReadColour(tile.colour))
        return false;
    for (const auto& [keyword, value] : settings_in_order)
        if (!text.ReadFixed(keyword, tile.settings.*value))
            return false;
    int16_t shape = 0, outline = 0;
    if (!text.ReadShort("n_pts", shape) || !text.ReadShort("n_out_pts", outline) || !text.ExpectEnd() ||
        !counts_are_sound(shape, outline))
        return false;
    tile.shape.resize(size_t(shape));
    tile.outline.resize(size_t(outline));
    for (TilePoints* const points : {&tile.shape, &tile.outline})
        for (TNxPoint& point : *points)
            if (!text.NextLineExpecting("mosaic_tile_boundary_point") || !read_place(text, point) || !text.ExpectEnd())
                return false;
    return true;
}

bool parse_tiles(const ScriptCall& call)
{
    ScriptTextCursor& text = *call.text;
    int32_t count = 0, length = 0; // the length follows from the tiles
    if (!text.ReadLong("tiles", count, 0, most_tiles) || !text.ReadLong("length", length) || !text.ExpectEnd())
        return false;
    std::vector<LaidTile> tiles;
    for (int32_t i = 0; i < count; ++i)
        if (!parse_tile(text, tiles.emplace_back()))
            return false;
    if (!text.NextLineExpecting("end_lay_tiles"))
        return false;
    put_tiles(*call.session, tiles);
    return true;
}

void print_tiles(const std::vector<LaidTile>& tiles)
{
    script_print_line(formatted("lay_tiles tiles %d length %d", int(tiles.size()), int(header_of(tiles).length)));
    for (const LaidTile& tile : tiles) {
        std::string line = "  mosaic_tile color " + script_colour(tile.colour);
        for (const auto& [keyword, value] : settings_in_order)
            line += formatted(" %s %5.2f", keyword, tile.settings.*value / one);
        script_print_line(line + formatted(" n_pts %d n_out_pts %d", int(tile.shape.size()), int(tile.outline.size())));
        for (const TilePoints* const points : {&tile.shape, &tile.outline})
            for (const TNxPoint point : *points)
                script_print_line(
                    formatted("    mosaic_tile_boundary_point x %5.2f y %5.2f", point.x / one, point.y / one));
    }
    script_print_line("end_lay_tiles");
}

void map_tile(const RectMapping& mapping, LaidTile& tile)
{
    for (TilePoints* const points : {&tile.shape, &tile.outline})
        for (TNxPoint& point : *points)
            rect_mapping_map_fixed_point(mapping, point);
    for (Fixed TileSettings::*const size : {&TileSettings::width, &TileSettings::length, &TileSettings::grout})
        tile.settings.*size = FixMul(tile.settings.*size, mapping.scale_h);
}

void lay_recorded(std::vector<LaidTile> tiles, const RectMapping& mapping)
{
    canvas& document = *current_document();
    MosaicStep step(document);
    for (LaidTile& recorded : tiles) {
        map_tile(mapping, recorded);
        auto tile = std::make_shared<MosaicTile>();
        tile->shape = TilePolygon(std::move(recorded.shape));
        tile->outline = TilePolygon(std::move(recorded.outline));
        tile->colour = recorded.colour;
        tile->settings = mosaic_of(document).IdOf(recorded.settings);
        step.Lay(std::move(tile));
    }
}

bool lay_tiles_script(const ScriptCall& call)
{
    switch (call.mode) {
    case ScriptMode::Register:
        register_command("lay_tiles", MosaicCommand::LayTiles, lay_tiles_script);
        return true;
    case ScriptMode::ParseText:
        return parse_tiles(call);
    case ScriptMode::PrintText:
        print_tiles(get_tiles(call));
        return true;
    case ScriptMode::PlayBack:
        lay_recorded(get_tiles(call), playback_mapping(call));
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

// --- Tiles that were erased or coloured. They are found by a place within them.

struct PlacedColour {
    TNxPoint place;
    uint32_t colour = 0; // without a meaning for erased ones
};

struct PlacesCommand {
    const char* keyword;
    const char* end;
    MosaicCommand command;
    bool has_colours;
    void (*play)(MosaicStep& step, const OwnedTile& tile, uint32_t colour);
};

constexpr PlacesCommand erasing = {"erase_tiles", "end_erase_tiles", MosaicCommand::EraseTiles, false,
                                   [](MosaicStep& step, const OwnedTile& tile, uint32_t) { step.Erase(tile); }};
constexpr PlacesCommand colouring = {
    "color_tiles", "end_color_tiles", MosaicCommand::ColorTiles, true,
    [](MosaicStep& step, const OwnedTile& tile, uint32_t colour) { step.Colour(tile, colour); }};

void put_places(ScriptSession& session, const PlacesCommand& command, const std::vector<PlacedColour>& places)
{
    const int size = command.has_colours ? 12 : 8;
    session_put_header(session, {opcode_of(command.command), 0, int32_t(12 + size * int(places.size()))});
    session_put_long(session, int32_t(places.size()));
    for (const PlacedColour& placed : places) {
        put_place(session, placed.place);
        if (command.has_colours)
            session_put_long(session, int32_t(placed.colour));
    }
}

std::vector<PlacedColour> get_places(const ScriptCall& call, const PlacesCommand& command)
{
    std::vector<PlacedColour> places;
    int32_t count = 0, left = call.header.PayloadSize() - 4;
    if (left < 0 || !session_get_long(*call.session, count))
        return places;
    const int size = command.has_colours ? 12 : 8;
    for (PlacedColour placed; count > 0 && left >= size; --count, left -= size) {
        if (!get_place(*call.session, placed.place) ||
            (command.has_colours && !get_colour(*call.session, placed.colour)))
            break;
        places.push_back(placed);
    }
    return places;
}

bool parse_places(const ScriptCall& call, const PlacesCommand& command)
{
    ScriptTextCursor& text = *call.text;
    int32_t count = 0;
    if (!text.ReadLong("tiles", count, 0, most_tiles) || !text.ExpectEnd())
        return false;
    std::vector<PlacedColour> places;
    for (int32_t i = 0; i < count; ++i) {
        PlacedColour& placed = places.emplace_back();
        if (!text.NextLineExpecting("tile_location") || !read_place(text, placed.place) ||
            (command.has_colours && !(text.ExpectKeyword("color") && text.ReadColour(placed.colour))) ||
            !text.ExpectEnd())
            return false;
    }
    if (!text.NextLineExpecting(command.end))
        return false;
    put_places(*call.session, command, places);
    return true;
}

void print_places(const PlacesCommand& command, const std::vector<PlacedColour>& places)
{
    script_print_line(formatted("%s tiles %d", command.keyword, int(places.size())));
    for (const auto& [place, colour] : places)
        script_print_line(formatted("  tile_location x %5.2f y %5.2f", place.x / one, place.y / one) +
                          (command.has_colours ? " color " + script_colour(colour) : ""));
    script_print_line(command.end);
}

void play_places(const PlacesCommand& command, std::vector<PlacedColour> places, const RectMapping& mapping)
{
    MosaicStep step(*current_document());
    for (auto& [place, colour] : places) {
        rect_mapping_map_fixed_point(mapping, place);
        if (const OwnedTile tile = mosaic_of(step.Document()).TileAt(place))
            command.play(step, tile, colour);
    }
}

bool run_places_command(const ScriptCall& call, const PlacesCommand& command, ScriptCommandProc proc)
{
    switch (call.mode) {
    case ScriptMode::Register:
        register_command(command.keyword, command.command, proc);
        return true;
    case ScriptMode::ParseText:
        return parse_places(call, command);
    case ScriptMode::PrintText:
        print_places(command, get_places(call, command));
        return true;
    case ScriptMode::PlayBack:
        play_places(command, get_places(call, command), playback_mapping(call));
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

void record_places(const PlacesCommand& command, std::span<const OwnedTile> tiles)
{
    std::vector<PlacedColour> places;
    for (const OwnedTile& tile : tiles)
        places.push_back({tile->shape.Middle(), tile->colour});
    record_with([&](ScriptSession& session) { put_places(session, command, places); });
}

bool erase_tiles_script(const ScriptCall& call)
{
    return run_places_command(call, erasing, erase_tiles_script);
}

bool color_tiles_script(const ScriptCall& call)
{
    return run_places_command(call, colouring, color_tiles_script);
}

// --- The whole mosaic

bool init_mosaic_script(const ScriptCall& call)
{
    uint32_t colour = 0;
    return run_settings_command(call, {"init_mosaic", opcode_of(MosaicCommand::InitMosaic)}, init_mosaic_script,
                                {colour_setting("", colour).After("grout_color")},
                                [&] { mosaic_start_canvas(*current_document(), colour); });
}

bool grout_colour_script(const ScriptCall& call)
{
    uint32_t colour = 0;
    return run_settings_command(call, {"grout_color_change", opcode_of(MosaicCommand::GroutColorChange)},
                                grout_colour_script, {colour_setting("", colour)},
                                [&] { change_grout_colour(*current_document(), colour); });
}

bool respect_edge_script(const ScriptCall& call)
{
    int16_t on = 0;
    return run_settings_command(call, {"respect_edge", opcode_of(MosaicCommand::RespectEdge)}, respect_edge_script,
                                {short_setting("is", on, {0, 255})},
                                [&] { respect_edge(*current_document(), on != 0); });
}

template <MosaicCommand command>
constexpr BareScriptCommand bare(const char* keyword)
{
    return {keyword, uint16_t(command), ScriptNeeds::Picture};
}

bool reset_script(const ScriptCall& call)
{
    return run_bare_script_command(call, bare<MosaicCommand::ResetMosaic>("reset_mosaic"), reset_script, reset_mosaic);
}

bool rerender_script(const ScriptCall& call)
{
    return run_bare_script_command(call, bare<MosaicCommand::RerenderMosaic>("rerender_mosaic"), rerender_script,
                                   rerender_mosaic);
}

bool render_into_mask_script(const ScriptCall& call)
{
    return run_bare_script_command(call, bare<MosaicCommand::RenderTilesIntoMask>("render_tiles_into_mask"),
                                   render_into_mask_script, mosaic_render_tiles_into_mask);
}

// What older versions needed before they went on with a mosaic.
bool alloc_fd_script(const ScriptCall& call)
{
    return run_bare_script_command(call, bare<MosaicCommand::AllocFd>("alloc_fd"), alloc_fd_script,
                                   [] { record_script_opcode(opcode_of(MosaicCommand::AllocFd)); });
}

const ScriptCommands commands = {lay_tiles_script,        erase_tiles_script,  color_tiles_script, init_mosaic_script,
                                 grout_colour_script,     respect_edge_script, reset_script,       rerender_script,
                                 render_into_mask_script, alloc_fd_script};

} // namespace

void record_lay_tiles(const Mosaic& mosaic, std::span<const OwnedTile> tiles)
{
    std::vector<LaidTile> laid;
    for (const OwnedTile& tile : tiles) {
        const TileSettings* const settings = mosaic.SettingsOf(*tile);
        laid.push_back(
            {tile->colour, settings ? *settings : TileSettings(), tile->shape.Points(), tile->outline.Points()});
    }
    record_with([&](ScriptSession& session) { put_tiles(session, laid); });
}

void record_erase_tiles(std::span<const OwnedTile> tiles)
{
    record_places(erasing, tiles);
}

void record_color_tiles(std::span<const OwnedTile> tiles)
{
    record_places(colouring, tiles);
}
