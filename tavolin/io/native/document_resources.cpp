#include "platform/renderer/impasto.h"
#include "platform/toolbox/memory.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/cloning/auto_painting_settings.h"
#include "tavolin/colour/document_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/nozzle_cells.h"
#include "tavolin/document/save_format.h"
#include "tavolin/document/selection.h"
#include "tavolin/effects/mosaic/mosaic.h"
#include "tavolin/io/document_preview.h"
#include "tavolin/io/formats/embedded_profile.h"
#include "tavolin/io/formats/thumbnail_jpeg.h"
#include "tavolin/io/native/record_reader.h"
#include "tavolin/io/native/record_writer.h"
#include "tavolin/io/native/resources.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/selection/stored_selection.h"

#include <algorithm>
#include <memory>
#include <ranges>

namespace
{

using Block = std::vector<uint8_t>;

Block bytes_of(Handle handle)
{
    return handle && *handle ? Block(*handle, *handle + GetHandleSize(handle)) : Block();
}

// --- One pair of functions for each block: an empty one is not written, and missing ones are not read.

Block preview_block(canvas& document, const std::function<void(int rows)>& after_some)
{
    const std::unique_ptr<Ptr, void (*)(Handle)> preview(build_document_preview(&document, after_some), DisposeHandle);
    return bytes_of(preview.get());
}

Block paper_colour_block(canvas& document)
{
    Block bytes(4);
    put_native(bytes, 0, document.paper_color);
    return bytes;
}

void read_paper_colour(canvas& document, const Block& bytes)
{
    if (bytes.size() >= 4)
        document.paper_color = get_native<uint32_t>(bytes, 0) & 0xFFFFFF;
}

Block paper_texture_block(canvas& document)
{
    return bytes_of(document.paper_texture);
}

void read_paper_texture_block(canvas& document, const Block& bytes)
{
    const Handle texture = NewHandle(int64_t(bytes.size()));
    if (texture)
        std::copy(bytes.begin(), bytes.end(), *texture);
    document.SetPaper(texture);
}

Block wrap_block(canvas& document)
{
    Block bytes(12);
    bytes[0] = document.wrap_on;
    put_native(bytes, 2, document.wrap_kind);
    put_native(bytes, 4, document.wrap_shift);
    put_native(bytes, 6, document.wrap_value3);
    put_native(bytes, 8, document.wrap_value4);
    return bytes;
}

void read_wrap(canvas& document, const Block& bytes)
{
    if (bytes.size() < 12)
        return;
    document.wrap_on = bytes[0] != 0;
    const auto kind = get_native<int16_t>(bytes, 2);
    document.wrap_kind = kind >= 1 && kind <= 3 ? WrapKind(kind) : WrapKind::Plain;
    document.wrap_shift = get_native<int16_t>(bytes, 4);
    document.wrap_value3 = get_native<int16_t>(bytes, 6);
    document.wrap_value4 = get_native<int16_t>(bytes, 8);
}

// Of a document that is the picture of a nozzle.
Block nozzle_block(canvas& document)
{
    const std::optional<StructuredCloneParams> cells = nozzle_cells_of(document);
    if (!cells)
        return {};
    BigEndianWriter out;
    out.Add(cells->width);
    out.Add(cells->height);
    out.Add(cells->rank_dimensions);
    for (const int16_t count : cells->rank_counts)
        out.Add(count);
    out.Add(int16_t(cells->align_to_grid));
    return out.bytes();
}

void read_nozzle_block(canvas& document, const Block& bytes)
{
    BigEndianReader in(bytes);
    StructuredCloneParams cells;
    cells.width = in.Get<int16_t>();
    cells.height = in.Get<int16_t>();
    cells.rank_dimensions = in.Get<int16_t>();
    for (int16_t& count : cells.rank_counts)
        count = in.Get<int16_t>();
    cells.align_to_grid = in.Get<int16_t>() != 0;
    if (!in.ended_early() && cells.width > 0 && cells.height > 0 && cells.rank_dimensions >= 1 &&
        cells.rank_dimensions <= 3)
        set_nozzle_cells(document, cells);
}

constexpr size_t ruler_block_size = 14;

Block ruler_block(canvas& document)
{
    Block bytes(ruler_block_size);
    bytes[0] = document.ruler.shown;
    bytes[1] = document.ruler.snap;
    put_native(bytes, 2, document.ruler.unit);
    put_native(bytes, 4, document.ruler.origin);
    bytes[12] = document.guides.shown;
    bytes[13] = document.guides.snap;
    return bytes;
}

void read_rulers(canvas& document, const Block& bytes)
{
    if (bytes.size() < ruler_block_size)
        return;
    document.ruler.shown = bytes[0] != 0;
    document.ruler.snap = bytes[1] != 0;
    document.ruler.unit = get_native<int16_t>(bytes, 2);
    document.ruler.origin = get_native<TNxPoint>(bytes, 4);
    document.guides.shown = bytes[12] != 0;
    document.guides.snap = bytes[13] != 0;
}

constexpr size_t guide_size = 10;

// The last guide comes first, so that older versions, which put each before the others, get them in order.
Block guides_block(canvas& document)
{
    Block bytes;
    for (const bool vertical : {true, false})
        for (const RulerGuide& guide : document.guides.Along(vertical) | std::views::reverse) {
            const size_t at = bytes.size();
            bytes.resize(at + guide_size);
            bytes[at] = vertical;
            put_native(bytes, at + 1, guide.position);
            put_native(bytes, at + 5, guide.colour);
            bytes[at + 9] = guide.locked;
        }
    return bytes;
}

void read_guides(canvas& document, const Block& bytes)
{
    for (const bool vertical : {true, false})
        document.guides.Along(vertical).clear();
    for (size_t at = 0; at + guide_size <= bytes.size(); at += guide_size)
        insert_guide(
            document.guides.Along(bytes[at] != 0),
            {get_native<Fixed>(bytes, at + 1), get_native<uint32_t>(bytes, at + 5) & 0xFFFFFF, bytes[at + 9] != 0});
}

// The lights of the relief: one count, 20 lights of 32 bytes, and the settings of the surface.
void swap_eimp_block(Block& bytes)
{
    constexpr int lights = 20;
    std::vector<FieldRun> fields = {{0, 2, 3}, {646, 4, 5}, {666, 2, 3}, {676, 2, 1}};
    for (size_t light = 0; light < lights; light++) {
        fields.push_back({6 + light * 32, 2, 2});
        fields.push_back({10 + light * 32, 4, 7});
    }
    reverse_fields(bytes, fields);
}

Block impasto_block(canvas& document)
{
    if (!document.impasto_map)
        return {};
    Block bytes(CEmap::packed_size);
    document.impasto_map->pack_emap_impasto(bytes.data());
    swap_eimp_block(bytes);
    return bytes;
}

void read_impasto(canvas& document, const Block& stored)
{
    if (stored.size() != CEmap::packed_size || !ensure_impasto_map(&document))
        return;
    Block bytes = stored;
    swap_eimp_block(bytes);
    document.impasto_map->unpack_emap_impasto(bytes.data());
    document.impasto_map->compute_map();
    document.impasto_display = true;
}

Block divine_proportion_block(canvas& document)
{
    const GoldenGridParam& guide = document.divine_proportion;
    if (!guide.shown)
        return {};
    BigEndianWriter out;
    out.Add(uint32_t(1));
    out.Add(uint32_t(guide.orientation));
    out.Add(guide.size);
    out.Add(guide.angle);
    out.Add(uint32_t(guide.grid_shown));
    out.Add(guide.grid_color);
    out.Add(uint32_t(guide.spiral_shown));
    out.Add(guide.spiral_color);
    out.Add(uint32_t(guide.axis_shown));
    out.Add(guide.axis_color);
    out.Add(guide.offset_x);
    out.Add(guide.offset_y);
    out.Add(guide.opacity);
    out.Add(guide.levels);
    return out.bytes();
}

void read_divine_proportion(canvas& document, const Block& bytes)
{
    constexpr size_t size = 68;
    if (bytes.size() != size)
        return;
    BigEndianReader in(bytes);
    GoldenGridParam guide;
    guide.shown = in.Get<uint32_t>() != 0;
    guide.orientation = uint8_t(in.Get<uint32_t>() & 7);
    guide.size = in.GetDouble();
    guide.angle = normalised_angle(in.GetDouble());
    guide.grid_shown = in.Get<uint32_t>() & 0xFF;
    guide.grid_color = in.Get<uint32_t>();
    guide.spiral_shown = in.Get<uint32_t>() & 0xFF;
    guide.spiral_color = in.Get<uint32_t>();
    guide.axis_shown = in.Get<uint32_t>() & 0xFF;
    guide.axis_color = in.Get<uint32_t>();
    guide.offset_x = in.GetDouble();
    guide.offset_y = in.GetDouble();
    guide.opacity = in.Get<int16_t>();
    guide.levels = in.Get<int16_t>();
    document.SetDivineProportion(guide);
}

// The middle of this block has the low bytes first, unlike the rest.
constexpr FieldRun layout_grid_low_first[] = {{12, 4, 1}, {16, 8, 5}};

Block layout_grid_block(canvas& document)
{
    const LayoutGridParam& guide = document.layout_grid;
    if (!guide.shown)
        return {};
    BigEndianWriter out;
    out.Add(uint32_t(1));
    out.Add(guide.vertical_divisions);
    out.Add(guide.horizontal_divisions);
    out.Add(uint32_t(guide.divisions_linked));
    out.Add(uint32_t(guide.sizes_linked));
    out.Add(guide.vertical_size);
    out.Add(guide.horizontal_size);
    out.Add(guide.offset_x);
    out.Add(guide.offset_y);
    out.Add(guide.angle);
    out.Add(uint32_t(guide.vertical_shown));
    out.Add(guide.vertical_color);
    out.Add(uint32_t(guide.horizontal_shown));
    out.Add(guide.horizontal_color);
    out.Add(guide.opacity);
    Block bytes = out.bytes();
    reverse_fields(bytes, layout_grid_low_first);
    return bytes;
}

void read_layout_grid(canvas& document, const Block& stored)
{
    constexpr size_t size = 74;
    if (stored.size() != size)
        return;
    Block bytes = stored;
    reverse_fields(bytes, layout_grid_low_first);
    BigEndianReader in(bytes);
    LayoutGridParam guide;
    guide.shown = in.Get<uint32_t>() != 0;
    guide.vertical_divisions = in.Get<int16_t>();
    guide.horizontal_divisions = in.Get<int16_t>();
    guide.divisions_linked = in.Get<uint32_t>() != 0;
    guide.sizes_linked = in.Get<uint32_t>() != 0;
    guide.vertical_size = in.GetDouble();
    guide.horizontal_size = in.GetDouble();
    guide.offset_x = in.GetDouble();
    guide.offset_y = in.GetDouble();
    guide.angle = normalised_angle(in.GetDouble());
    guide.vertical_shown = in.Get<uint32_t>() != 0;
    guide.vertical_color = in.Get<uint32_t>();
    guide.horizontal_shown = in.Get<uint32_t>() != 0;
    guide.horizontal_color = in.Get<uint32_t>();
    guide.opacity = in.Get<int16_t>();
    document.SetLayoutGrid(guide);
}

Block auto_painting_block(canvas& document)
{
    return document.auto_painting ? write_auto_painting_record(*document.auto_painting) : Block();
}

void read_auto_painting(canvas& document, const Block& bytes)
{
    auto settings = std::make_shared<AutoPaintingSettings>();
    if (read_auto_painting_record(bytes, *settings))
        document.auto_painting = std::move(settings);
}

Block profile_block(canvas& document)
{
    return profile_to_embed(document);
}

void read_profile(canvas& document, const Block& bytes)
{
    colours_of(document).OpenProfileFromMemory(bytes);
}

// A document whose own pixels are hidden is transparent.
constexpr uint32_t stored_as_transparent = 0x0100'0000;
constexpr uint32_t stored_with_hidden_relief = 0x0200'0000;
constexpr uint32_t stored_without_profile = 0x0400'0000;
constexpr uint32_t stored_with_default_link = 0x0800'0000;
constexpr uint32_t stored_with_mask = 0x1000'0000; // holds the selection; paths only tell others where it lies
// Paint does not keep within the selection.
constexpr uint32_t stored_painted_outside = 0x2000'0000, stored_painted_anywhere = 0x4000'0000;
constexpr uint32_t stored_with_lit_slopes = 0x8000'0000; // and flat paint in its own colour, as in movies

uint32_t painted_part(const canvas& document)
{
    const bool has_mode = document.path_mode || document.path_mode_rests;
    if (!picture_has_selection(&document) || (has_mode && document.path_mode_alt))
        return 0;
    return has_mode ? stored_painted_outside : stored_painted_anywhere;
}

uint32_t relief_part(const canvas& document)
{
    if (!document.impasto_map)
        return 0;
    return (document.impasto_display ? 0 : stored_with_hidden_relief) |
           (document.impasto_map->lights_slopes_only ? stored_with_lit_slopes : 0);
}

Block flags_block(canvas& document)
{
    const CMDocument& colours = colours_of(document);
    const uint32_t flags = (document.IsHidden() ? stored_as_transparent : 0) | relief_part(document) |
                           (colours.IsUntagged() || !colours.EmbedsProfile() ? stored_without_profile : 0) |
                           (document.flags & cruiser_flag::link_rectangle ? stored_with_default_link : 0) |
                           (picture_has_selection(&document) && document.selection_is_mask ? stored_with_mask : 0) |
                           painted_part(document);
    if (!flags)
        return {};
    BigEndianWriter out;
    out.Add(flags);
    return out.bytes();
}

void read_flags(canvas& document, const Block& bytes)
{
    const auto flags = BigEndianReader(bytes).Get<uint32_t>();
    if (flags & stored_as_transparent)
        document.flags |= cruiser_flag::hidden;
    if (flags & stored_with_hidden_relief)
        document.impasto_display = false;
    if (document.impasto_map)
        document.impasto_map->lights_slopes_only = flags & stored_with_lit_slopes;
    colours_of(document).SetUntagged(flags & stored_without_profile);
    if (flags & stored_with_default_link)
        document.flags |= cruiser_flag::link_rectangle;
    if (flags & stored_with_mask)
        take_stored_mask(document);
    if (flags & (stored_painted_outside | stored_painted_anywhere)) {
        document.path_mode = flags & stored_painted_outside;
        document.path_mode_alt = !document.path_mode; // something is told, and a stored selection leaves it so
    }
}

struct DocumentBlock {
    OSType type;
    const char* name;
    Block (*write)(canvas& document);
    void (*read)(canvas& document, const Block& bytes);
};

// Annotations, paths and the note stand between the paper and the settings.
constexpr DocumentBlock paper_blocks[] = {
    {resource_type("PCOL"), "Paper Color", paper_colour_block, read_paper_colour},
    {resource_type("QWPG"), "Paper Texture", paper_texture_block, read_paper_texture_block},
};

constexpr DocumentBlock setting_blocks[] = {
    {resource_type("WRAP"), "", wrap_block, read_wrap},
    {resource_type("MOSA"), "", mosaic_write_block, mosaic_read_block},
    {resource_type("NZCL"), "", nozzle_block, read_nozzle_block},
    {resource_type("RULR"), "", ruler_block, read_rulers},
    {resource_type("GUID"), "", guides_block, read_guides},
    {resource_type("EIMP"), "", impasto_block, read_impasto},
    {resource_type("GGIO"), "", divine_proportion_block, read_divine_proportion},
    {resource_type("LGIO"), "", layout_grid_block, read_layout_grid},
    {resource_type("APST"), "", auto_painting_block, read_auto_painting},
    {resource_type("PRFL"), "", profile_block, read_profile},
    {resource_type("CFLG"), "", flags_block, read_flags},
};

void write_block(RiffRecordWriter& writer, OSType type, const char* name, const Block& bytes)
{
    if (!bytes.empty())
        writer.WriteResource(type, 0, name, bytes);
}

} // namespace

void write_document_previews(RiffRecordWriter& writer, canvas& document,
                             const std::function<void(int rows)>& after_some)
{
    write_block(writer, resource_type("RETP"), "Preview", preview_block(document, after_some));
    write_block(writer, resource_type("TJPG"), "Composite", make_thumbnail_jpeg(document, after_some));
}

void write_document_resources(RiffRecordWriter& writer, canvas& document)
{
    for (const DocumentBlock& row : paper_blocks)
        write_block(writer, row.type, row.name, row.write(document));
    write_picture_resources(writer, document);
    for (const DocumentBlock& row : setting_blocks)
        write_block(writer, row.type, row.name, row.write(document));
}

void write_relief_lights(RiffRecordWriter& writer, canvas& document)
{
    if (const Block lights = impasto_block(document); !lights.empty())
        writer.WriteResource(resource_type("EIMP"), 0, "", lights);
}

void read_document_resources(RiffRecordReader& reader, canvas& document)
{
    const auto read = [&](std::span<const DocumentBlock> rows) {
        for (const DocumentBlock& row : rows)
            if (const Block bytes = reader.ReadResource(row.type); !bytes.empty())
                row.read(document, bytes);
    };
    read(paper_blocks);
    read_picture_resources(reader, document);
    read(setting_blocks);
}
