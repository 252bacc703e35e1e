#include "tavolin/materials/item_bodies.h"

#include "bristlon/host/picture_database.h"
#include "riplib/combine_methods.h"
#include "riplib/picture_database.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/rects.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/materials/image_portfolio.h"
#include "tavolin/materials/library_items.h"
#include "tavolin/materials/material_libraries.h"
#include "tavolin/materials/nozzle.h"

#include <algorithm>
#include <array>
#include <span>

namespace
{

constexpr size_t nozzle_words = 28, pattern_words = 22, layer_words = 24;

struct Body {
    std::array<int32_t, nozzle_words> header = {}; // height, width, and what the kind has besides
    OwnedCruiser<layer> picture;
};

void read_rows(BigEndianReader& words, const layer& picture, const picture_database& target)
{
    std::vector<uint32_t> row(size_t(picture.width), 0);
    for (int v = 0; v < picture.height; ++v) {
        std::ranges::generate(row, [&words] { return words.Get<uint32_t>(); });
        target->pb_put(v, 0, picture.width, row.data());
    }
}

void write_rows(BigEndianWriter& words, const layer& picture, const Rect& area, const picture_database& source)
{
    std::vector<uint32_t> row(size_t(rect_width(area)), 0);
    for (int v = area.top; v < area.bottom; ++v) {
        source->pb_get(v - picture.origin_v, area.left - picture.origin_h, rect_width(area), row.data());
        for (const uint32_t word : row)
            words.Add(word);
    }
}

Body read_body(const ItemBody& bytes, size_t header_words)
{
    Body body;
    BigEndianReader words(bytes);
    std::generate_n(body.header.begin(), header_words, [&words] { return words.Get<int32_t>(); });
    const int32_t height = body.header[0], width = body.header[1];
    if (height < 1 || width < 1 || height > max_picture_side || width > max_picture_side ||
        bytes.size() / 4 < header_words + size_t(height) * size_t(width))
        return body;
    body.picture.reset(new_layer(height, width, clear_pixel));
    if (body.picture) {
        read_rows(words, *body.picture, body.picture->pixels);
        body.picture->bounds = {0, 0, int16_t(height), int16_t(width)};
    }
    return body;
}

OwnedCruiser<layer> picture_of(const LibraryItemPlace& item, StructuredCloneParams* cells = nullptr)
{
    OwnedCruiser<cruiser> loaded(item.library ? load_library_item(*item.library, item.name, {}, cells) : nullptr);
    return OwnedCruiser<layer>(dynamic_cast<layer*>(loaded.get()) ? static_cast<layer*>(loaded.release()) : nullptr);
}

bool came_with_program(const LibraryItemPlace& item)
{
    return item.library && item.library->GetPath().starts_with(GetContentsManager().GetFolderPath(FolderKind::Shipped));
}

ItemBody write_body(const layer& picture, std::span<const int32_t> numbers, size_t header_words, bool relief = false)
{
    const Rect area = is_empty_rect(picture.bounds) ? picture.Whole() : picture.bounds;
    BigEndianWriter words;
    words.Add(int32_t(rect_height(area)));
    words.Add(int32_t(rect_width(area)));
    for (const int32_t number : numbers)
        words.Add(number);
    for (size_t word = numbers.size() + 2; word < header_words; ++word)
        words.Add(int32_t(0));
    write_rows(words, picture, area, picture.pixels);
    if (relief)
        write_rows(words, picture, area, picture.depth_plane);
    return words.bytes();
}

ItemBody make_nozzle_body(const layer& picture, const StructuredCloneParams& cells)
{
    const int32_t columns = picture.width / std::max<int>(cells.width, 1),
                  rows = picture.height / std::max<int>(cells.height, 1);
    const int32_t numbers[] = {cells.width,
                               cells.height,
                               cells.rank_dimensions,
                               cells.rank_counts[0],
                               cells.rank_counts[1],
                               cells.rank_counts[2],
                               columns,
                               rows,
                               cells.align_to_grid};
    return write_body(picture, numbers, nozzle_words);
}

ItemBody make_nozzle_body(const LibraryItemPlace& item)
{
    StructuredCloneParams cells;
    const OwnedCruiser<layer> picture = picture_of(item, &cells);
    return picture ? make_nozzle_body(*picture, cells) : ItemBody();
}

ItemBody make_pattern_body(const LibraryItemPlace& item)
{
    const OwnedCruiser<layer> picture = picture_of(item);
    return picture ? body_of_pattern(*picture) : ItemBody();
}

ItemBody make_floater_body(const LibraryItemPlace& item)
{
    const OwnedCruiser<layer> picture = picture_of(item);
    if (!picture)
        return {};
    const bool relief = database_ref_is_valid(picture->depth_plane);
    const int32_t numbers[] = {picture->masking_on,
                               picture->masking_inverted,
                               picture->feathered,
                               picture->opacity,
                               picture->feather,
                               picture->composite_method,
                               relief ? 1 + picture->depth_method : 0};
    return write_body(*picture, numbers, layer_words, relief);
}

std::optional<ItemBody> carried(const LibraryItemPlace& item, ItemBody (*body_of)(const LibraryItemPlace& item))
{
    if (came_with_program(item))
        return ItemBody();
    const ItemBody body = body_of(item);
    return body.empty() ? std::nullopt : std::optional(body);
}

StructuredCloneParams cells_of(const Body& body)
{
    const auto number = [&body](size_t word) { return int16_t(std::clamp(body.header[word], 0, 0x7FFF)); };
    return {.columns = number(8),
            .width = number(2),
            .height = number(3),
            .rank_counts = {number(5), number(6), number(7)},
            .rank_dimensions = number(4),
            .align_to_grid = number(10) != 0};
}

bool store_nozzle(AttrLibrary& library, const std::string& name, const ItemBody& bytes)
{
    const Body body = read_body(bytes, nozzle_words);
    const StructuredCloneParams cells = cells_of(body);
    return body.picture && cells.width > 0 && cells.height > 0 &&
           save_library_item(library, *body.picture, name, &cells);
}

bool store_pattern(AttrLibrary& library, const std::string& name, const ItemBody& bytes)
{
    const Body body = read_body(bytes, pattern_words);
    if (!body.picture)
        return false;
    body.picture->wrap_on = true;
    body.picture->wrap_kind = WrapKind(std::clamp(body.header[2], 1, 3));
    body.picture->wrap_shift = int16_t(body.header[3]);
    body.picture->wrap_value3 = int16_t(body.header[4]);
    body.picture->wrap_value4 = int16_t(body.header[5]);
    return save_library_item(library, *body.picture, name);
}

// Heights of thick paint follow the pixels; older programs pass them over.
void read_relief(const ItemBody& bytes, const Body& body)
{
    layer& picture = *body.picture;
    const size_t size = 4 * size_t(picture.height) * size_t(picture.width), before = 4 * layer_words + size;
    if (body.header[8] < 1 || bytes.size() < before + size || !ensure_impasto_depth_database(&picture))
        return;
    picture.depth_method = int16_t(std::clamp(body.header[8] - 1, 0, 3));
    BigEndianReader words{std::span(bytes).subspan(before)};
    read_rows(words, picture, picture.depth_plane);
}

bool store_image(const std::string& name, const ItemBody& bytes)
{
    const Body body = read_body(bytes, layer_words);
    if (!body.picture)
        return false;
    body.picture->masking_on = body.header[2] != 0;
    body.picture->masking_inverted = body.header[3] != 0;
    body.picture->feathered = body.header[4] != 0;
    body.picture->opacity = uint16_t(std::clamp(body.header[5], 0, 0xFFFF));
    body.picture->feather = body.header[6];
    body.picture->composite_method = int16_t(std::clamp(body.header[7], 0, method_count - 1));
    read_relief(bytes, body);
    return store_in_image_portfolio(*body.picture, name);
}

struct MaterialBodies {
    MaterialKind kind;
    ItemBody (*read)(const LibraryItemPlace& item);
    bool (*store)(AttrLibrary& library, const std::string& name, const ItemBody& body);
};
constexpr MaterialBodies patterns = {MaterialKind::Patterns, make_pattern_body, store_pattern},
                         nozzles = {MaterialKind::Nozzles, make_nozzle_body, store_nozzle};

bool take_brought_material(const MaterialBodies& bodies, const LibraryItemCommand& choosing,
                           const LibraryItemNames& names, ItemBody body)
{
    const auto present = [&](const std::string& name) { return find_scripted_item(bodies.kind, names.library, name); };
    if (body.empty() && came_with_program(present(names.item)))
        return true;
    if (body.empty())
        body = bodies.read(shipped_material_item(bodies.kind, names.item));
    AttrLibrary* const own = material_libraries(bodies.kind).user.get();
    if (own && !body.empty())
        take_brought_item({choosing, names, body},
                          {[&](const std::string& name) { return bodies.read(present(name)); },
                           [&](const std::string& name) { return bodies.store(*own, name, body); }});
    return true;
}

} // namespace

ItemBody body_of_pattern(const layer& tile)
{
    const int32_t numbers[] = {int32_t(tile.wrap_kind), tile.wrap_shift, tile.wrap_value3, tile.wrap_value4};
    return write_body(tile, numbers, pattern_words);
}

ItemBody unlisted_nozzle()
{
    const layer* const picture = get_current_nozzle_name().empty() ? current_nozzle_picture() : nullptr;
    return picture ? make_nozzle_body(*picture, current_nozzle_cells()) : ItemBody();
}

bool use_unlisted_nozzle(const ItemBody& bytes)
{
    Body body = read_body(bytes, nozzle_words);
    return body.picture && use_nozzle(body.picture.release(), cells_of(body));
}

std::optional<ItemBody> carried_nozzle(const LibraryItemPlace& item)
{
    return carried(item, make_nozzle_body);
}

std::optional<ItemBody> carried_pattern(const LibraryItemPlace& item)
{
    return carried(item, make_pattern_body);
}

std::optional<ItemBody> carried_image(const LibraryItemPlace& item)
{
    return carried(item, make_floater_body);
}

bool take_brought_nozzle(const LibraryItemCommand& choosing, const LibraryItemNames& names, const ItemBody& body)
{
    return take_brought_material(nozzles, choosing, names, body);
}

bool take_brought_pattern(const LibraryItemCommand& choosing, const LibraryItemNames& names, const ItemBody& body)
{
    return take_brought_material(patterns, choosing, names, body);
}

bool take_brought_image(const LibraryItemCommand& choosing, const LibraryItemNames& names, const ItemBody& body)
{
    if (!body.empty())
        take_brought_item({choosing, names, body},
                          {[](const std::string& name) {
                               return make_floater_body({portfolio_library(), name});
                           },
                           [&body](const std::string& name) { return store_image(name, body); }});
    return true;
}
