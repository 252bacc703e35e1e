#include "tavolin/document/documents.h"

#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/thumbnail_cache.h"

#include <algorithm>
#include <new>
#include <optional>

namespace
{

constexpr int16_t names_list = 400;
constexpr int16_t composite_channel_name = 22;

bool is_picture_size(int height, int width)
{
    return height >= 1 && height <= max_picture_side && width >= 1 && width <= max_picture_side;
}

void set_size(canvas& document, int height, int width)
{
    document.height = int16_t(height);
    document.width = int16_t(width);
    document.bounds = {0, 0, int16_t(height), int16_t(width)};
}

void set_first_view(canvas& document)
{
    DocumentViewState& view = document.view_state;
    view.content_rect = {100, 100, 300, 300};
    view.window_centre = {200 << 16, 200 << 16};
    view.view_centre = {document.width * 0x8000, document.height * 0x8000};
    view.zoom = 0x10000;
    view.matrix = {};
    set_view_mapping(view.mapping, view.view_centre, view.window_centre, view.zoom, view.matrix);
}

void set_first_settings(canvas& document)
{
    document.selected = true;
    document.resolution = 72;
    document.width_unit = document.height_unit = default_document_unit();
    document.resolution_display_unit = 1;
    document.level_count = 256;
    document.record_kind = 7;
}

// The composite channel stands first in every document's list.
void start_channels(canvas& document)
{
    document.channel_name_counter = 1;
    document.marquee = std::make_unique<SelectionMarquee>();
    TNxStringUTF8 name;
    get_ind_string_utf8(name, names_list, composite_channel_name);
    select_channel_item(&document, new_channel_item(&document, nullptr, ChannelKind::Composite, name, nullptr));
}

void forget_history(canvas& document)
{
    for (UndoQueue* queue : {&document.history.undo, &document.history.redo})
        while (!queue->empty())
            queue->pop_back();
}

void remove_layers(canvas& document)
{
    while (!list_is_empty(&document.members)) {
        auto& first = static_cast<cruiser&>(*document.members.next);
        take_layer_out(first);
        first.Release();
    }
}

} // namespace

int16_t& default_document_unit()
{
    static int16_t unit = 1;
    return unit;
}

canvas* new_canvas(int height, int width, const TNxStringUTF8& path, picture_database pixels, uint32_t fill,
                   bool show_busy)
{
    if (!is_picture_size(height, width))
        return nullptr;
    std::optional<BusyCursor> busy;
    if (show_busy)
        busy.emplace();

    auto* document = new (std::nothrow) canvas;
    if (!document)
        return nullptr;
    document->is_canvas = true;
    set_size(*document, height, width);
    if (database_ref_get(pixels))
        document->pixels = pixels;
    else if (!new_database_ref(document->pixels, document, width, height, fill)) {
        release_cruiser(document);
        return nullptr;
    }

    set_first_view(*document);
    document->paper_color = fill & 0xFFFFFF;
    document->SetFilePath(path);
    document->name = document->file_name;
    set_first_settings(*document);
    document->thumbnails = std::make_unique<ThumbnailCache>();
    start_channels(*document);
    return document;
}

canvas* new_document(int height, int width, const TNxStringUTF8& path, uint32_t fill, bool show_busy)
{
    return new_canvas(height, width, path, {}, fill, show_busy);
}

bool document_exists(const canvas* document)
{
    return std::ranges::find(existing_documents(), document) != existing_documents().end();
}

canvas* reset_current_canvas(int height, int width, bool force)
{
    canvas* document = current_document();
    if (!document || !is_picture_size(height, width))
        return nullptr;
    const bool same_size = height == document->height && width == document->width;
    if (same_size && !force) {
        forget_history(*document);
        return document;
    }

    // All that can fail comes first: the old document survives a failure.
    picture_database pixels, depth;
    const bool has_depth = database_ref_is_valid(document->depth_plane);
    if (!same_size) {
        const BusyCursor busy;
        if (!new_database_ref_like(pixels, document, width, height, document->pixels) ||
            (has_depth && !new_database_ref_like(depth, document, width, height, document->depth_plane))) {
            show_alert_message(message_no_new_document);
            return nullptr;
        }
    }

    if (!set_current_layer(document, nullptr))
        return nullptr; // the tool could not finish its work on a layer
    forget_history(*document);
    remove_layers(*document);
    frisket_list_dispose(document->friskets);
    for (annotation& note : list_members<annotation>(document->annotations))
        delete &note;
    list_init(&document->annotations);
    dispose_picture_channels(document);
    clear_selection(document);
    document->selection_from_paths = false;

    if (!same_size) {
        dispose_database_ref(document->pixels);
        document->pixels = pixels;
        if (has_depth) {
            dispose_database_ref(document->depth_plane);
            document->depth_plane = depth;
        }
        set_size(*document, height, width);
        document->view_state.view_centre = {width * 0x8000, height * 0x8000};
        if (document->view)
            document->view->PictureResized();
    }
    start_channels(*document);
    return document;
}
