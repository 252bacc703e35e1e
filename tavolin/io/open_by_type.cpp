#include "tavolin/io/open_by_type.h"

#include "riplib/tile_manager.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/files/file_messages.h"
#include "tavolin/base/files/file_type_table.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/layer_combine.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/save_format.h"
#include "tavolin/io/document_contents.h"
#include "tavolin/io/document_types.h"
#include "tavolin/io/formats/shown_rows.h"
#include "tavolin/layers/layer_dropping.h"
#include "tavolin/undo/chosen_layers.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <fstream>
#include <sstream>
#include <string_view>
#include <utility>

namespace
{

constexpr int16_t message_type_not_supported = 19;
constexpr float least_resolution = 0.2f;
constexpr float default_resolution = 72;

// Pictures from the web often have another type's extension, or none. TIFF is left to its name: raw photographs begin
// like it.
file_type_id type_of_document(const OpenRequest& request)
{
    constexpr std::pair<std::string_view, file_type_id> beginnings[] = {{"\x89PNG", file_type_id::png},
                                                                        {"\xFF\xD8\xFF", file_type_id::jpeg},
                                                                        {"GIF8", file_type_id::gif},
                                                                        {"8BPS", file_type_id::photoshop}};
    if (!request.contents) {
        char start[4] = {};
        std::ifstream(request.path.GetUTF8(), std::ios::binary).read(start, sizeof start);
        for (const auto& [beginning, type] : beginnings)
            if (std::string_view(start, sizeof start).starts_with(beginning))
                return type;
    }
    return file_format_from_ostype(type_of_file_name(request.path));
}

canvas* read_document(const OpenRequest& request, file_type_id type)
{
    const auto read = document_type_row(type).read;
    if (!read) { // it is only written
        if (request.reading.report)
            show_alert_message(message_type_not_supported);
        return nullptr;
    }
    if (request.contents) {
        std::istringstream stream(*request.contents);
        return read(stream, request.path, request.reading);
    }
    std::ifstream stream(request.path.GetUTF8(), std::ios::binary);
    if (!stream || request.path.IsDirectory()) {
        if (request.reading.report)
            tell_file_problem(L"File could not be opened", request.path);
        return nullptr;
    }
    const BusyCursor busy;
    return read(stream, request.path, request.reading);
}

bool is_shown_unmasked(const cruiser& item)
{
    return !item.IsHidden() && !(item.layer_mask && item.layer_mask->mask_enabled);
}

bool hides_all_below(const canvas& document, const cruiser& item)
{
    const auto* const pixels = is_plain_image(item) ? static_cast<const layer*>(&item) : nullptr;
    const Rect whole = document.Whole();
    if (!pixels || pixels->opacity != 0xFFFF || !is_normal_method(pixels->composite_method) ||
        common_rect(pixels->bounds, whole) != whole)
        return false;
    for (const cruiser* around = &item; around; around = group_around(*around))
        if (!is_shown_unmasked(*around))
            return false;
    return covered_share(document, *pixels) == 1;
}

// Paint on the current layer, or the canvas, would not be seen below it; null: there is none.
cruiser* uppermost_cover(canvas& document)
{
    cruiser_iterator layers(document.members, true, false);
    for (cruiser* item = layers.prev(); item && item != document.current_layer; item = layers.prev())
        if (!floats_on(*item) && hides_all_below(document, *item))
            return item;
    return nullptr;
}

// What is painted on a hidden canvas would not be seen, nor what fingers, which find no list of layers, paint below a
// picture.
void choose_seen_layer(canvas& document)
{
    cruiser* seen = feature_enabled("Chromeless-Mode") ? uppermost_cover(document) : nullptr;
    if (!seen && document.IsHidden() && !document.current_layer && !list_is_empty(&document.members))
        seen = static_cast<cruiser*>(document.members.prev);
    if (!seen)
        return;
    unselect_all_layers(&document);
    document.current_layer = seen;
    seen->selected = true;
    document.selected = false;
}

} // namespace

canvas* open_document_by_type(const OpenRequest& request, file_type_id* type)
{
    if (request.path.Length() == 0)
        return nullptr;
    const file_type_id told = type_of_document(request);
    if (!file_type_enabled(told) && !request.contents) { // scripts bring documents to every edition
        show_alert_message(message_type_not_supported);
        return nullptr;
    }
    if (type)
        *type = told;

    const KnownFile file(request.path.GetUTF8());
    ITileManager& tiles = ITileManager::instance();
    const uint32_t failures = tiles.GetFailures();
    const bool lost_before = tiles.GetPixelsLost();
    canvas* document = read_document(request, told);
    if (!document)
        return nullptr;
    if (tiles.GetFailures() != failures) { // pixels are missing, and no others than these
        release_cruiser(document);
        tiles.SetPixelsLost(lost_before);
        show_alert_message(message_temporary_disk_full);
        return nullptr;
    }
    if (feature_enabled("NoLayers")) {
        drop_all_layers(document, false);
        document->flags &= ~cruiser_flag::hidden;
    }
    choose_seen_layer(*document);
    show_chosen_layers(*document); // files keep groups closed
    settle_chosen_layers(*document);
    deselect_points_of_others(*document);
    spread_locks(*document);
    if (document->resolution < least_resolution)
        document->resolution = default_resolution;
    const bool holds_more = save_format_of(*document).file_holds_more;
    if (request.reverted) {
        take_document_contents(*request.reverted, *document);
        release_cruiser(document);
        document = request.reverted;
    }
    document->SetFilePath(request.path);
    save_format_of(*document).SetType(told);
    save_format_of(*document).keep_alpha |= first_alpha_channel(*document) != nullptr;
    save_format_of(*document).file = file;
    save_format_of(*document).file_holds_more = holds_more;
    return document;
}
