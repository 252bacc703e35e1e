#include "tavolin/materials/library_items.h"

#include "bristlon/shared/fixed_math.h"
#include "platform/drawing/bitmap.h"
#include "platform/renderer/depth.h"
#include "riplib/combine_methods.h"
#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/document_run.h"
#include "tavolin/document/compositing/relief_weight.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/pixels/mip.h"
#include "tavolin/document/rects.h"
#include "tavolin/layers/layer_flattening.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/materials/item_previews.h"
#include "tavolin/materials/library_item_record.h"
#include "tavolin/shapes/frisket_block.h"
#include "tavolin/upcalls/document_windows.h"

#include <algorithm>
#include <functional>
#include <memory>
#include <optional>
#include <utility>

namespace
{

using Location = AttrLibrary::Location;

constexpr int tile_side = AttrLibrary::tile_side;
constexpr uint32_t white = 0x00FFFFFF;

// --- Saving

// Gets a run of the document.
using ReadRun = std::function<void(const DocumentRun& run, uint32_t* pixels)>;

// Of the picture's content. What is `flat` throughout needs no page.
bool write_tiles(AttrLibrary& library, const picture& saved, const LibraryItemRecord& item, const ReadRun& read,
                 std::optional<uint32_t> flat, std::vector<int32_t>& pages)
{
    if (!library.ReserveFreePages(item.rows * item.columns))
        return false;
    const Rect content = content_of(saved);
    std::vector<uint32_t> tile(tile_side * tile_side);
    for (int i = 0; i < item.rows * item.columns; ++i) {
        const int top = i / item.columns * tile_side, left = i % item.columns * tile_side;
        const int rows = std::min(tile_side, item.height - top), columns = std::min(tile_side, item.width - left);
        std::ranges::fill(tile, flat.value_or(white));
        for (int v = 0; v < rows; ++v)
            read({content.top + top + v + saved.origin_v, content.left + left + saved.origin_h, columns},
                 &tile[size_t(v) * tile_side]);
        const bool is_flat = flat && std::ranges::all_of(tile, [&flat](uint32_t value) { return value == *flat; });
        pages.push_back(is_flat ? -1 : library.WriteTile(tile));
        if (!is_flat && pages.back() < 0) {
            pages.pop_back();
            return false;
        }
    }
    return true;
}

// Items have no mask: it becomes part of them.
bool is_masked(const picture& saved)
{
    return saved.layer_mask && saved.layer_mask->mask_enabled;
}

bool store_tiles(AttrLibrary& library, const picture& saved, LibraryItemRecord& item)
{
    const auto read = [&saved](const DocumentRun& run, uint32_t* pixels) {
        read_painted_run(saved, run, pixels);
        if (is_masked(saved))
            weaken_by_mask(saved, run, pixels);
    };
    return database_ref_is_valid(saved.pixels) && write_tiles(library, saved, item, read, {}, item.tiles);
}

bool store_relief(AttrLibrary& library, const picture& saved, LibraryItemRecord& item)
{
    const auto* const painted = dynamic_cast<const layer*>(&saved);
    if (!painted || painted->type != CruiserType::Image || library.GetType() != AttrLibrary::portfolio_type ||
        !database_ref_is_valid(saved.depth_plane))
        return true;
    ReliefWeight weight(*painted);
    weight.opacity = 0xFFFF; // the item keeps it
    const auto read = [&saved, &weight](const DocumentRun& run, uint32_t* heights) {
        read_under_run(saved.depth_plane, saved, run, heights);
        if (!is_masked(saved))
            return;
        std::vector<uint8_t> mask(size_t(run.count));
        read_layer_mask_block(*saved.layer_mask, run.Bounds(), mask.data());
        weight.Apply(mask.data(), heights, nullptr, run.count);
    };
    ItemRelief relief = {painted->depth_method, {}};
    if (write_tiles(library, saved, item, read, flat_depth, relief.tiles))
        item.relief = library.AddRecord(LibraryItemRecord::relief_type, write_item_relief(relief));
    if (item.relief)
        return true;
    for (const int32_t page : relief.tiles)
        if (page >= 0)
            library.FreePage(page);
    return false;
}

bool store_selection_shape(AttrLibrary& library, const picture& saved, LibraryItemRecord& item)
{
    if (list_is_empty(&saved.friskets))
        return true;
    const Rect content = content_of(saved);
    ListHead friskets;
    frisket_list_copy(friskets, saved.friskets);
    offset_selected_friskets(friskets, -content.left * 65536, -content.top * 65536);
    BigEndianWriter words;
    for (const uint32_t word : build_frisket_block(friskets, 0))
        words.Add(word);
    frisket_list_dispose(friskets);
    item.shape = library.AddRecord(LibraryItemRecord::shape_type, words.bytes());
    return bool(item.shape);
}

void describe_nozzle(const StructuredCloneParams& nozzle, LibraryItemRecord& item)
{
    item.first = nozzle.rank_counts[0];
    item.second = nozzle.rank_counts[1];
    item.third = nozzle.rank_counts[2];
    item.fourth = nozzle.rank_dimensions;
    item.opacity = uint32_t(nozzle.width) << 16 | uint16_t(nozzle.height);
    item.flags = (item.flags & ~item_flag::feathered) | (nozzle.align_to_grid ? item_flag::feathered : 0);
}

void describe_picture(const AttrLibrary& library, const picture& saved, Point corner, LibraryItemRecord& item)
{
    const Rect content = content_of(saved);
    item.height = int16_t(rect_height(content));
    item.width = int16_t(rect_width(content));
    item.rows = int16_t((item.height + tile_side - 1) / tile_side);
    item.columns = int16_t((item.width + tile_side - 1) / tile_side);
    item.feather = saved.feather;
    if (const auto* const object = dynamic_cast<const layer*>(&saved)) {
        item.flags |= (object->masking_on ? item_flag::masking : 0) |
                      (object->masking_inverted ? item_flag::masking_inverted : 0) |
                      (object->feathered ? item_flag::feathered : 0);
        item.opacity = object->opacity;
        item.third = object->composite_method;
    }
    if (library.GetType() == AttrLibrary::portfolio_type) {
        item.first = int16_t(saved.bounds.left - corner.h);
        item.second = int16_t(saved.bounds.top - corner.v);
    } else if (library.GetType() == AttrLibrary::pattern_type) {
        item.first = int16_t(saved.wrap_kind);
        item.second = saved.wrap_shift;
        item.third = saved.wrap_value3;
        item.fourth = saved.wrap_value4;
    }
}

struct Saving {
    AttrLibrary& library;
    Point corner;
    const StructuredCloneParams* nozzle;
    Location before;        // of the item whose place the listed one takes
    canvas* const document; // null: none is open
};

Location store_item(const Saving& saving, const cruiser& saved, const std::string& name, bool listed);

bool store_members(const Saving& saving, const cruiser_group& group, LibraryItemRecord& item)
{
    for (const cruiser& member : list_members<cruiser>(group.members)) {
        const Location location = store_item(saving, member, cut_item_name(w_to_utf8(member.name)), false);
        if (!location)
            return false;
        item.members.push_back(location);
    }
    item.rows = int16_t(item.members.size());
    return true;
}

bool store_content(const Saving& saving, const cruiser& saved, LibraryItemRecord& item)
{
    if (saved.type == CruiserType::Group) {
        item.flags |= item_flag::group;
        item.height = int16_t(rect_height(saved.bounds));
        item.width = int16_t(rect_width(saved.bounds));
        return store_members(saving, static_cast<const cruiser_group&>(saved), item);
    }
    const auto* const pixels = dynamic_cast<const picture*>(&saved);
    if (!pixels)
        return false;
    if (saving.document && !pixels->is_canvas && is_container(saved)) { // items hold no floaters
        const OwnedCruiser<layer> whole(layer_with_floaters(*saving.document, static_cast<const layer&>(saved)));
        return whole && store_content(saving, *whole, item);
    }
    describe_picture(saving.library, *pixels, saving.corner, item);
    if (saving.nozzle)
        describe_nozzle(*saving.nozzle, item);
    return store_tiles(saving.library, *pixels, item) && store_relief(saving.library, *pixels, item) &&
           store_selection_shape(saving.library, *pixels, item);
}

Location store_item(const Saving& saving, const cruiser& saved, const std::string& name, bool listed)
{
    LibraryItemRecord item;
    item.name = name;
    item.flags = listed ? item_flag::listed : saved.IsHidden() ? item_flag::hidden : 0;
    item.resolution = to_fixed(saving.document ? saving.document->resolution : 72);
    Location location;
    if (store_content(saving, saved, item) && (!listed || saving.library.ReachDisk())) {
        if (const std::vector<uint8_t> preview =
                listed ? make_item_preview(saving.library, saved, saving.document) : std::vector<uint8_t>();
            !preview.empty())
            item.preview = saving.library.AddRecord(LibraryItemRecord::preview_type, preview);
        const std::vector<uint8_t> record = write_item_record(item);
        location = listed && saving.before && saving.library.RewriteRecord(saving.before, record)
                       ? saving.before
                       : saving.library.AddRecord(LibraryItemRecord::item_type, record);
    }
    if (!location)
        free_item_parts(saving.library, item);
    return location;
}

// --- Loading

struct Loading {
    const AttrLibrary& library;
    StructuredCloneParams* nozzle = nullptr;
    canvas* document = nullptr; // that it comes into
    int records_left = 10000;   // a damaged group may hold itself
};

void read_tiles(const AttrLibrary& library, const LibraryItemRecord& item, const std::vector<int32_t>& pages,
                const picture_database& target, Point corner)
{
    std::vector<uint32_t> tile(tile_side * tile_side);
    for (size_t i = 0; i < pages.size(); ++i) {
        if (pages[i] < 0 || !library.ReadTile(pages[i], tile))
            continue;
        const int top = int(i) / item.columns * tile_side, left = int(i) % item.columns * tile_side;
        const int rows = std::min(tile_side, item.height - top), columns = std::min(tile_side, item.width - left);
        for (int v = 0; v < rows; ++v)
            target->pb_put(corner.v + top + v, corner.h + left, columns, &tile[size_t(v) * tile_side]);
    }
}

void read_relief(const AttrLibrary& library, const LibraryItemRecord& item, layer& target, Point corner)
{
    const std::optional<ItemRelief> relief = read_item_relief(library, item);
    if (!relief || !ensure_impasto_depth_database(&target))
        return;
    target.depth_method = std::clamp<int16_t>(relief->method, 0, 3);
    read_tiles(library, item, relief->tiles, target.depth_plane, corner);
}

void read_selection_shape(const AttrLibrary& library, const LibraryItemRecord& item, picture& target, Point corner)
{
    const std::optional<AttrLibrary::Record> record = library.ReadRecord(item.shape);
    if (!record || record->type != LibraryItemRecord::shape_type)
        return;
    std::vector<uint32_t> block(record->payload.size() / 4);
    BigEndianReader words(record->payload);
    std::ranges::generate(block, [&] { return words.Get<uint32_t>(); });
    if (read_frisket_block(target.friskets, block, true))
        offset_selected_friskets(target.friskets, corner.h * 65536, corner.v * 65536);
}

// False when the cells do not fit the picture.
bool read_nozzle(const LibraryItemRecord& item, StructuredCloneParams& nozzle)
{
    const auto width = int16_t(item.opacity >> 16), height = int16_t(item.opacity);
    if (width < 1 || height < 1 || width > item.width || height > item.height)
        return false;
    const int cells = item.width / width * (item.height / height);
    const int16_t counts[] = {item.first, item.second, item.third};
    int product = 1;
    for (int i = 0; i < 3; ++i) {
        nozzle.rank_counts[i] = int16_t(std::clamp<int>(counts[i], 1, cells / product));
        product *= nozzle.rank_counts[i];
    }
    nozzle.rank_dimensions = std::clamp<int16_t>(item.fourth, 1, 3);
    nozzle.columns = int16_t(item.width / width);
    nozzle.width = width;
    nozzle.height = height;
    nozzle.align_to_grid = item.flags & item_flag::feathered;
    return true;
}

void take_attributes(const LibraryItemRecord& item, layer& target)
{
    target.masking_on = item.flags & item_flag::masking;
    target.masking_inverted = item.flags & item_flag::masking_inverted;
    target.feathered = item.flags & item_flag::feathered;
    target.feather = item.feather;
    target.opacity = item.opacity ? uint16_t(item.opacity) : 0xFFFF; // 0: it had none of its own
}

bool take_pattern(const LibraryItemRecord& item, picture& target)
{
    const bool known = item.first >= int16_t(WrapKind::Plain) && item.first <= int16_t(WrapKind::ShiftedColumns);
    target.wrap_on = true;
    target.wrap_kind = known ? WrapKind(item.first) : WrapKind::Plain;
    target.wrap_shift = item.second;
    target.wrap_value3 = item.third;
    target.wrap_value4 = item.fourth;
    attach_reduced_copies(target, false, 1, 1);
    return true;
}

bool take_nozzle(const LibraryItemRecord& item, picture& target, StructuredCloneParams& nozzle)
{
    if (!read_nozzle(item, nozzle))
        return false;
    attach_reduced_copies(target, true, item.width / nozzle.width, item.height / nozzle.height);
    return true;
}

// What patterns and nozzles are apart from their pixels.
bool take_material(const Loading& loading, const LibraryItemRecord& item, picture& target)
{
    StructuredCloneParams ignored;
    if (loading.library.GetType() == AttrLibrary::pattern_type)
        return take_pattern(item, target);
    if (loading.library.GetType() == AttrLibrary::nozzle_type)
        return take_nozzle(item, target, loading.nozzle ? *loading.nozzle : ignored);
    return true;
}

layer* load_image(const Loading& loading, const LibraryItemRecord& item, Point place)
{
    const Rect area = moved_rect({0, 0, item.height, item.width}, place.h, place.v);
    layer* const made = new_layer_for_rect(loading.document, area, clear_pixel);
    if (!made)
        return nullptr;
    made->name = TNxStringUTF8(utf8_to_w(item.name));
    take_attributes(item, *made);
    if (loading.library.GetType() == AttrLibrary::portfolio_type)
        made->composite_method = std::clamp<int16_t>(item.third, 0, method_count - 1);
    const Point corner = {made->content_v, made->content_h};
    read_tiles(loading.library, item, item.tiles, made->pixels, corner);
    read_relief(loading.library, item, *made, corner);
    read_selection_shape(loading.library, item, *made, corner);
    if (take_material(loading, item, *made))
        return made;
    release_cruiser(made);
    return nullptr;
}

cruiser* load_item(Loading& loading, Location location, Point place, int level);

cruiser* load_group(Loading& loading, const LibraryItemRecord& item, Point place, int level)
{
    cruiser_group* const group = new_cruiser_group();
    if (!group)
        return nullptr;
    group->name = TNxStringUTF8(utf8_to_w(item.name));
    for (const Location member : item.members) {
        cruiser* const loaded = load_item(loading, member, place, level + 1);
        if (!loaded) {
            release_cruiser(group);
            return nullptr;
        }
        group->bounds = list_is_empty(&group->members) ? loaded->bounds : united_rects(group->bounds, loaded->bounds);
        loaded->depth = int16_t(level + 1);
        put_layer(*loaded, top_of(*group));
    }
    return group;
}

cruiser* load_item(Loading& loading, Location location, Point place, int level)
{
    const std::optional<LibraryItemRecord> item = read_item_record(loading.library, location);
    if (!item || level > most_item_levels || loading.records_left-- <= 0)
        return nullptr;
    const bool is_listed = item->flags & item_flag::listed;
    const Point corner = is_listed ? place : Point{int16_t(place.v + item->second), int16_t(place.h + item->first)};
    cruiser* const loaded =
        item->IsGroup() ? load_group(loading, *item, place, level) : load_image(loading, *item, corner);
    if (loaded && item->flags & item_flag::hidden)
        loaded->flags |= cruiser_flag::hidden;
    return loaded;
}

} // namespace

static std::vector<LibraryItemRecord> listed_items(const AttrLibrary& library)
{
    std::vector<LibraryItemRecord> items;
    for (const Location location : library.FindRecords(LibraryItemRecord::item_type))
        if (const std::optional<LibraryItemRecord> item = read_item_record(library, location);
            item && item->flags & item_flag::listed)
            items.push_back(*item);
    return items;
}

std::vector<std::string> library_item_names(const AttrLibrary& library)
{
    std::vector<std::string> names;
    for (const LibraryItemRecord& item : listed_items(library))
        names.push_back(item.name);
    return names;
}

AttrLibrary::Location find_item_location(const AttrLibrary& library, const std::string& name)
{
    for (const Location location : library.FindRecords(LibraryItemRecord::item_type))
        if (const std::optional<LibraryItemRecord> item = read_item_record(library, location);
            item && item->flags & item_flag::listed && cut_item_name(item->name) == cut_item_name(name))
            return location;
    return {};
}

static std::vector<uint32_t> preview_of(const AttrLibrary& library, const LibraryItemRecord& item)
{
    const std::optional<AttrLibrary::Record> record = library.ReadRecord(item.preview);
    constexpr size_t pixels = item_preview_side * item_preview_side;
    if (!record || record->type != LibraryItemRecord::preview_type || record->payload.size() < pixels * 4)
        return {};
    std::vector<uint32_t> preview(pixels);
    BigEndianReader words(record->payload);
    std::ranges::generate(preview, [&] { return words.Get<uint32_t>(); });
    return preview;
}

std::vector<uint32_t> get_item_preview(const AttrLibrary& library, const std::string& name)
{
    const std::optional<LibraryItemRecord> item = read_item_record(library, find_item_location(library, name));
    return item ? preview_of(library, *item) : std::vector<uint32_t>();
}

static std::shared_ptr<const NativeBitmap> picture_of(const std::vector<uint32_t>& preview)
{
    constexpr int frame = 1, side = item_preview_side - 2 * frame;
    if (preview.empty())
        return nullptr;
    auto picture = std::make_shared<NativeBitmap>(side, side);
    for (int v = 0; v < side; ++v)
        std::transform(&preview[size_t((v + frame) * item_preview_side + frame)],
                       &preview[size_t((v + frame) * item_preview_side + frame + side)], picture->Row(v),
                       [](uint32_t pixel) { return pixel | 0xFF000000; });
    return picture;
}

std::shared_ptr<const NativeBitmap> item_picture(const AttrLibrary& library, const std::string& name)
{
    return picture_of(get_item_preview(library, name));
}

std::vector<LibraryItemPicture> library_item_pictures(const AttrLibrary& library)
{
    std::vector<LibraryItemPicture> pictures;
    for (const LibraryItemRecord& item : listed_items(library))
        pictures.push_back({item.name, picture_of(preview_of(library, item))});
    return pictures;
}

// In the place of one of that name.
static bool put_item(AttrLibrary& library, const cruiser& saved, const std::string& name,
                     const StructuredCloneParams* nozzle)
{
    const AttrLibrary::Turn turn(library);
    const Location before = find_item_location(library, name);
    const std::optional<LibraryItemRecord> replaced = read_item_record(library, before);
    const Saving saving = {library, {saved.bounds.top, saved.bounds.left}, nozzle, before, document_for(saved)};
    const Location place = store_item(saving, saved, cut_item_name(name), true);
    if (!place)
        return false;
    if (before && place == before) {
        free_item_parts(library, *replaced);
    } else {
        library.AddToItemCount(1);
        if (before)
            delete_item_record(library, before);
    }
    return library.ReachDisk(); // before a layer leaves its document
}

bool save_library_item(AttrLibrary& library, const cruiser& saved, const std::string& name,
                       const StructuredCloneParams* nozzle)
{
    const bool stored = put_item(library, saved, name, nozzle);
    if (!stored)
        show_alert_message(message_library_is_full);
    return stored;
}

bool save_document_as_item(AttrLibrary& library, canvas& document, const std::string& name,
                           const StructuredCloneParams* nozzle)
{
    if (nozzle && count_visible_layers(document) == 0) // its selection tells what is clear
        return save_library_item(library, document, name, nozzle);
    const OwnedCruiser<layer> seen(new_layer(document.height, document.width, clear_pixel));
    if (!seen) {
        show_alert_message(message_library_is_full);
        return false;
    }
    seen->bounds = seen->Whole();
    seen->wrap_kind = document.wrap_kind;
    seen->wrap_shift = document.wrap_shift;
    seen->wrap_value3 = document.wrap_value3;
    seen->wrap_value4 = document.wrap_value4;
    std::vector<uint32_t> row(size_t(document.width));
    reset_impasto_row_cache();
    for (int v = 0; v < document.height; ++v) {
        composite_row(&document, v, 0, document.width, row.data(), {.keep_transparency = nozzle != nullptr});
        if (!nozzle) // patterns cover all
            set_transparency_bytes(row.data(), 0, document.width);
        seen->pixels->pb_put(v, 0, document.width, row.data());
    }
    return save_library_item(library, *seen, name, nozzle);
}

cruiser* load_library_item(const AttrLibrary& library, const std::string& name, Point place,
                           StructuredCloneParams* nozzle)
{
    Loading loading = {library, nozzle};
    return load_item(loading, find_item_location(library, name), place, 0);
}

cruiser* load_library_item_into(canvas& document, const AttrLibrary& library, const std::string& name, Point place)
{
    Loading loading = {library, nullptr, &document};
    return load_item(loading, find_item_location(library, name), place, 0);
}

canvas* load_library_item_as_document(const AttrLibrary& library, const std::string& name,
                                      StructuredCloneParams* nozzle)
{
    const std::optional<LibraryItemRecord> item = read_item_record(library, find_item_location(library, name));
    if (!item || item->IsGroup())
        return nullptr;
    canvas* const document = new_document(item->height, item->width, make_default_document_name(), white, true);
    if (!document) {
        show_alert_message(message_nothing_changed);
        return nullptr;
    }
    read_tiles(library, *item, item->tiles, document->pixels, {});
    if (take_material({library, nozzle}, *item, *document))
        return document;
    release_cruiser(document);
    return nullptr;
}

void copy_item_preview(const AttrLibrary& from, AttrLibrary& to, const std::string& name)
{
    const AttrLibrary::Turn turn(to);
    const std::optional<LibraryItemRecord> original = read_item_record(from, find_item_location(from, name));
    const std::optional<AttrLibrary::Record> preview = original ? from.ReadRecord(original->preview) : std::nullopt;
    const Location place = find_item_location(to, name);
    std::optional<LibraryItemRecord> copy = read_item_record(to, place);
    if (!copy || !preview || preview->type != LibraryItemRecord::preview_type ||
        (copy->preview && to.RewriteRecord(copy->preview, preview->payload)))
        return;
    const Location before =
        std::exchange(copy->preview, to.AddRecord(LibraryItemRecord::preview_type, preview->payload));
    if (!copy->preview)
        return;
    const bool stored = to.RewriteRecord(place, write_item_record(*copy));
    if (const Location unused = stored ? before : copy->preview)
        to.FreeRecord(unused);
}

bool delete_item_by_name(AttrLibrary& library, const std::string& name)
{
    const AttrLibrary::Turn turn(library);
    return delete_item_record(library, find_item_location(library, name));
}

bool rename_item(AttrLibrary& library, const std::string& name, const std::string& new_name)
{
    const AttrLibrary::Turn turn(library);
    const Location before = find_item_location(library, name);
    std::optional<LibraryItemRecord> item = read_item_record(library, before);
    if (!item)
        return false;
    item->name = cut_item_name(new_name);
    return library.RewriteRecord(before, write_item_record(*item)); // it keeps its place in lists
}
