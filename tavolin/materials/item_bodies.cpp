#include "tavolin/materials/item_bodies.h"

#include "bristlon/host/picture_database.h"
#include "riplib/picture_database.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/rects.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/materials/image_portfolio.h"
#include "tavolin/materials/library_items.h"
#include "tavolin/materials/material_libraries.h"

#include <algorithm>
#include <array>
#include <span>

namespace
{

constexpr size_t nozzle_words = 28, pattern_words = 22, layer_words = 24;

struct Body {
    std::array<int32_t, nozzle_words> header = {}; // height, width, and what the kind has besides
    owned_cruiser<layer> picture;
};

Body read_body(const std::vector<uint8_t>& bytes, size_t header_words)
{
    Body body;
    big_endian_reader words(bytes);
    std::generate_n(body.header.begin(), header_words, [&words] { return words.Get<int32_t>(); });
    const int32_t height = body.header[0], width = body.header[1];
    if (height < 1 || width < 1 || height > max_picture_side || width > max_picture_side ||
        bytes.size() / 4 < header_words + size_t(height) * size_t(width))
        return body;
    body.picture.reset(new_layer(height, width, clear_pixel));
    std::vector<uint32_t> row(size_t(width), 0);
    for (int v = 0; body.picture && v < height; ++v) {
        std::ranges::generate(row, [&words] { return words.Get<uint32_t>(); });
        body.picture->pixels->pb_put(v, 0, width, row.data());
    }
    if (body.picture)
        body.picture->bounds = {0, 0, int16_t(height), int16_t(width)};
    return body;
}

// The picture of an item that did not come with the program.
owned_cruiser<layer> own_picture(const library_item_place& item, StructuredCloneParams* cells = nullptr)
{
    if (!item.library || item.library->GetPath().starts_with(GetContentsManager().GetFolderPath(FolderKind::Shipped)))
        return nullptr;
    owned_cruiser<cruiser> loaded(load_library_item(*item.library, item.name, {}, cells));
    return owned_cruiser<layer>(dynamic_cast<layer*>(loaded.get()) ? static_cast<layer*>(loaded.release()) : nullptr);
}

std::vector<uint8_t> write_body(const layer& picture, std::span<const int32_t> numbers, size_t header_words)
{
    const int height = rect_height(picture.bounds), width = rect_width(picture.bounds);
    big_endian_writer words;
    words.Add(int32_t(height));
    words.Add(int32_t(width));
    for (const int32_t number : numbers)
        words.Add(number);
    for (size_t word = numbers.size() + 2; word < header_words; ++word)
        words.Add(int32_t(0));
    std::vector<uint32_t> row(size_t(width), 0);
    for (int v = 0; v < height; ++v) {
        picture.pixels->pb_get(picture.bounds.top - picture.origin_v + v, picture.bounds.left - picture.origin_h, width,
                               row.data());
        for (const uint32_t pixel : row)
            words.Add(pixel);
    }
    return words.bytes();
}

AttrLibrary* library_without(MaterialKind kind, const LibraryItemNames& names)
{
    AttrLibrary* const own = material_libraries(kind).user.get();
    const bool there = names.library == own_library_in_scripts
                           ? own && library_item_exists(*own, names.item)
                           : find_material_item(kind, names.item).library != nullptr;
    return there ? nullptr : own;
}

} // namespace

std::vector<uint8_t> own_nozzle_body(const library_item_place& item)
{
    StructuredCloneParams cells;
    const owned_cruiser<layer> picture = own_picture(item, &cells);
    if (!picture)
        return {};
    const int32_t rows = rect_height(picture->bounds) / std::max<int>(cells.height, 1);
    const int32_t numbers[] = {cells.width,          cells.height,         cells.rank_dimensions, cells.rank_counts[0],
                               cells.rank_counts[1], cells.rank_counts[2], cells.columns,         rows,
                               cells.align_to_grid};
    return write_body(*picture, numbers, nozzle_words);
}

std::vector<uint8_t> own_pattern_body(const library_item_place& item)
{
    const owned_cruiser<layer> picture = own_picture(item);
    if (!picture)
        return {};
    const int32_t numbers[] = {int32_t(picture->wrap_kind), picture->wrap_shift, picture->wrap_value3,
                               picture->wrap_value4};
    return write_body(*picture, numbers, pattern_words);
}

std::vector<uint8_t> own_portfolio_body(const library_item_place& item)
{
    const owned_cruiser<layer> picture = own_picture(item);
    if (!picture)
        return {};
    const int32_t numbers[] = {picture->masking_on, picture->masking_inverted, picture->feathered,
                               picture->opacity,    picture->feather,          picture->composite_method};
    return write_body(*picture, numbers, layer_words);
}

bool add_missing_nozzle(const LibraryItemNames& names, const std::vector<uint8_t>& bytes)
{
    AttrLibrary* const library = library_without(MaterialKind::Nozzles, names);
    const Body body = library ? read_body(bytes, nozzle_words) : Body();
    if (!body.picture)
        return true;
    const auto number = [&body](size_t word) { return int16_t(std::clamp(body.header[word], 0, 0x7FFF)); };
    const StructuredCloneParams cells = {.columns = number(8),
                                         .width = number(2),
                                         .height = number(3),
                                         .rank_counts = {number(5), number(6), number(7)},
                                         .rank_dimensions = number(4),
                                         .align_to_grid = number(10) != 0};
    if (cells.width > 0 && cells.height > 0)
        save_library_item(*library, *body.picture, names.item, &cells);
    return true;
}

bool add_missing_pattern(const LibraryItemNames& names, const std::vector<uint8_t>& bytes)
{
    AttrLibrary* const library = library_without(MaterialKind::Patterns, names);
    const Body body = library ? read_body(bytes, pattern_words) : Body();
    if (!body.picture)
        return true;
    body.picture->wrap_on = true;
    body.picture->wrap_kind = WrapKind(std::clamp(body.header[2], 1, 3));
    body.picture->wrap_shift = int16_t(body.header[3]);
    body.picture->wrap_value3 = int16_t(body.header[4]);
    body.picture->wrap_value4 = int16_t(body.header[5]);
    save_library_item(*library, *body.picture, names.item);
    return true;
}

bool add_missing_portfolio_item(const LibraryItemNames& names, const std::vector<uint8_t>& bytes)
{
    const Body body = image_portfolio_has(names.item) ? Body() : read_body(bytes, layer_words);
    if (!body.picture)
        return true;
    body.picture->masking_on = body.header[2] != 0;
    body.picture->masking_inverted = body.header[3] != 0;
    body.picture->feathered = body.header[4] != 0;
    body.picture->opacity = uint16_t(std::clamp(body.header[5], 0, 0xFFFF));
    body.picture->feather = body.header[6];
    body.picture->composite_method = int16_t(std::clamp(body.header[7], 0, 25));
    store_in_image_portfolio(*body.picture, names.item);
    return true;
}
