#include "tavolin/io/movies/movie.h"

#include "bristlon/wet/digital_wet.h"
#include "platform/drawing/theme.h"
#include "riplib/picture_database.h"
#include "riplib/tile_manager.h"
#include "tavolin/base/files/file_messages.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/compositing/thumbnails.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/lost_pixels.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/io/movies/layers_above_movie.h"
#include "tavolin/io/movies/movie_window.h"
#include "tavolin/layers/layer_dropping.h"
#include "tavolin/layers/layer_removal.h"
#include "tavolin/layers/shown_item.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/undo/chosen_layers.h"
#include "tavolin/undo/memory_shortage.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/undo/undo_suspension.h"
#include "tavolin/upcalls/ended_pictures.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/selections.h"

#include <algorithm>
#include <array>
#include <filesystem>

namespace
{

constexpr uint32_t white = 0xFFFFFFFF;
constexpr uint32_t unselected = 0xFF000000;

// With tracing paper the document counts half. Two pictures are averaged as they are; of more, the others come
// weakened, so that together they make the other half.
struct Tracing {
    uint32_t missing; // in place of a frame that does not exist
    uint32_t (*weaken)(uint32_t pixel);
};

uint32_t quarter(uint32_t pixel)
{
    return pixel >> 2 & 0x3F3F3F3F;
}

uint32_t sixth(uint32_t pixel)
{
    return (pixel >> 16 & 0xFF) / 6 << 16 | (pixel >> 8 & 0xFF) / 6 << 8 | (pixel & 0xFF) / 6;
}

uint32_t eighth(uint32_t pixel)
{
    return pixel >> 3 & 0x1F1F1F1F;
}

const Tracing& tracing_of(const movie& shown)
{
    static constexpr Tracing by_count[] = {
        {white, nullptr}, {0x3F3F3F3F, quarter}, {0x2A2A2A2A, sixth}, {0x1F1F1F1F, eighth}};
    return by_count[shown.slots.size() - 2];
}

// The frame that stands in memory.
void copy_frame(const FrameStack& frames, const picture& target, uint32_t (*change)(uint32_t) = nullptr)
{
    const FrameFormat& format = frames.Format();
    std::vector<uint32_t> row(size_t(format.width));
    for (int v = 0; v < format.height; ++v) {
        frames.GetRow(v, row.data());
        if (change)
            std::ranges::transform(row, row.begin(), change);
        target.pixels->pb_put(v, 0, format.width, row.data());
    }
}

// Each pixel is the mean of a few that are spread over its part of the frame: thin lines stay visible.
template <class GetRow>
void make_thumbnail(const movie& shown, std::vector<uint32_t>& thumbnail, GetRow&& get_row)
{
    constexpr int spread = 4;
    const FrameFormat& format = shown.frames->Format();
    const ThumbnailSize size = movie_thumbnail_size(format);
    const auto place = [](int i, int from, int to) { return int((2 * i + 1) * int64_t(from) / (2 * to * spread)); };
    thumbnail.resize(size_t(size.height) * size_t(size.width));
    std::vector<uint32_t> row(size_t(format.width));
    std::vector<std::array<uint32_t, 3>> sums(size_t(size.width));
    for (int v = 0; v < size.height; ++v) {
        std::ranges::fill(sums, std::array<uint32_t, 3>{});
        for (int i = 0; i < spread; ++i) {
            get_row(place(v * spread + i, format.height, size.height), row.data());
            for (int h = 0; h < size.width * spread; ++h) {
                const uint32_t pixel = row[size_t(place(h, format.width, size.width))];
                for (size_t channel = 0; channel < 3; ++channel)
                    sums[size_t(h / spread)][channel] += pixel >> 8 * channel & 0xFF;
            }
        }
        constexpr int count = spread * spread;
        for (int h = 0; h < size.width; ++h) {
            const auto& [blue, green, red] = sums[size_t(h)];
            thumbnail[size_t(v * size.width + h)] = (red / count) << 16 | (green / count) << 8 | blue / count;
        }
    }
}

void show_neighbour(movie& shown, int slot)
{
    movie::ShownFrame& neighbour = shown.slots[size_t(slot)];
    const int frame = shown.FrameOfSlot(slot);
    const Tracing& tracing = tracing_of(shown);
    if (!shown.HasFrame(frame) || !shown.frames->LoadFrame(frame)) {
        const Rect whole = neighbour.pixels->Whole();
        fill_picture_rect(neighbour.pixels.get(), whole, tracing.missing, true, false);
        std::ranges::fill(neighbour.thumbnail, white);
        return;
    }
    make_thumbnail(shown, neighbour.thumbnail, [&](int v, uint32_t* row) { shown.frames->GetRow(v, row); });
    copy_frame(*shown.frames, *neighbour.pixels, tracing_paper_on() ? tracing.weaken : nullptr);
}

void show_neighbours(movie& shown)
{
    for (int slot = 0; slot < int(shown.slots.size()); ++slot)
        if (shown.slots[size_t(slot)].pixels)
            show_neighbour(shown, slot);
}

void show_strip(movie& shown)
{
    show_within_memory([&shown] {
        movie_update_current_thumbnail(shown);
        show_neighbours(shown);
        if (&shown == current_movie())
            movie_window_refresh();
    });
}

// Relief and wet paint have become part of the frame that they belong to.
void drop_other_planes(canvas& document)
{
    delete std::exchange(document.digital_wet, nullptr);
    for (picture_database* const plane :
         {&document.depth_plane, &document.digital_wet_plane, &document.digital_wet_plane2})
        if (database_ref_is_valid(*plane))
            dispose_database_ref(*plane);
    show_within_memory([&document] {
        for_each_layer_in(document, [&document](const cruiser& item) {
            if (is_thick(item))
                ensure_impasto_depth_database(&document); // without it theirs does not show
        });
    });
}

void forget_history(canvas& document)
{
    document.history.undo.clear();
    document.history.redo.clear();
    document.removed_selection.reset();
}

bool selects_all(const canvas& document)
{
    std::vector<uint32_t> row(size_t(document.width));
    for (int v = 0; v < document.height; ++v) {
        document.pixels->pb_get(v, 0, document.width, row.data());
        if (std::ranges::any_of(row, [](uint32_t pixel) { return pixel & unselected; }))
            return false;
    }
    return true;
}

// Every frame has a mask of its own, or none, and is then stored as if all of it were selected. A rectangle stays
// selected.
void show_selection_of_frame(canvas& document)
{
    clear_picture_friskets(&document);
    trace_marquee_outline(document);
    document.selection_from_paths = false;
    document.selection_is_mask = !is_empty_rect(document.mask_bounds);
    const ScriptRecordingPause pause;
    if (document.selection_is_mask && std::exchange(document.frame_of->selection_waits, false))
        show_new_selection(&document);
    if (!document.selection_active)
        return;
    if (document.selection_is_rect) {
        const UndoSuspension no_step(document);
        const int draw_mode = frisket_draw_mode(document);
        make_rectangle_selection(&document, document.op_rect, SelectionMode::Replace);
        if (document.selection_active)
            set_frisket_draw_mode(document, draw_mode);
        mark_document_modified(&document, false);
    } else if (!document.selection_is_mask || selects_all(document)) {
        document.selection_is_mask = true; // else there is nothing to end
        clear_selection(&document);
        forget_selection(&document);
        document.frame_of->selection_waits = true;
    }
}

void show_other_picture(canvas& document)
{
    show_within_memory([&document] { show_selection_of_frame(document); });
    if (document.thumbnails)
        thumbnail_cache_clear_all(*document.thumbnails);
    document.clone_document_stale = true;
    forget_clone_look(&document);
    pending_refresh_flag() = true;
    invalidate_picture_rect(&document, nullptr);
    document.UpdateView();
    document.UpdateWindowTitle();
    publish_undo_state();
    rebuild_window_menu();
}

} // namespace

movie::movie(std::unique_ptr<FrameStack> stack, int shown)
    : frames(std::move(stack)), slots(size_t(std::clamp(shown, 2, 5))), current_slot(int(slots.size()) - 1)
{
}

movie::~movie() = default;

void delete_movie(movie* released)
{
    delete released;
}

movie* current_movie()
{
    const canvas* const document = current_document();
    return document ? document->frame_of : nullptr;
}

canvas* document_of_movie_file(const TNxStringUTF8& path)
{
    const std::filesystem::path file = path.GetUTF8();
    for (canvas* const document : existing_documents()) {
        std::error_code error;
        if (document->frame_of &&
            std::filesystem::equivalent(document->frame_of->frames->Path().GetUTF8(), file, error))
            return document;
    }
    return nullptr;
}

void movie_attach(std::unique_ptr<movie> joined, canvas& document)
{
    joined->document = &document;
    delete std::exchange(document.frame_of, joined.release());
    document.from_file = true;
    document.SetFilePath(document.frame_of->frames->Path());
    document.name = document.file_name;
    movie_attach_slots(*document.frame_of, document.frame_of->current_slot);
    movie_window_refresh();
}

void movie_attach_slots(movie& shown, int current_slot)
{
    const FrameFormat& format = shown.frames->Format();
    const ThumbnailSize size = movie_thumbnail_size(format);
    shown.current_slot = current_slot;
    for (int slot = 0; slot < int(shown.slots.size()); ++slot) {
        movie::ShownFrame& frame = shown.slots[size_t(slot)];
        frame.thumbnail.assign(size_t(size.height) * size_t(size.width), white);
        if (slot == current_slot)
            frame.pixels.reset();
        else if (!frame.pixels)
            frame.pixels.reset(new_layer(format.height, format.width, tracing_of(shown).missing));
    }
}

namespace
{

// The frame that the document goes on with, and the layers that are over it by now.
FrameAsRead frame_as_read(movie& source, int frame)
{
    const auto& stored = source.layers_in_frames;
    FrameAsRead read;
    if (size_t(frame) < stored.size())
        read.layers = stored[size_t(frame)];
    if (read.layers.newest > 0)
        read.looks = source.looks.Of(*source.document);
    return read;
}

// Before the frame is stored for the first time since then.
void keep_frame_pixels(movie& source)
{
    FrameAsRead& read = source.as_read;
    if (read.pixels || read.looks.empty() || !source.frames->LoadFrame(source.loaded_frame))
        return;
    OwnedCruiser<layer> pixels(new_layer(source.document->height, source.document->width, white));
    if (pixels)
        copy_frame(*source.frames, *pixels);
    read.pixels = std::move(pixels);
}

} // namespace

bool movie_read_frame(movie* source, int frame, picture* target)
{
    if (!source || !source->frames->LoadFrame(frame))
        return false;
    canvas* const document = target == source->document ? source->document : nullptr;
    FrameAsRead read;
    if (document) {
        movie_keep_own_layers(*source);
        forget_history(*document);
        read = frame_as_read(*source, frame);
    }
    copy_frame(*source->frames, *target);
    if (document) { // where memory ran out before, the painter goes on in the former frame
        source->loaded_frame = frame;
        source->as_read = std::move(read);
        drop_other_planes(*document);
        mark_document_modified(document, false);
    }
    return true;
}

namespace
{

void follow_file(const movie& stored, const TNxStringUTF8& former)
{
    canvas& document = *stored.document;
    const TNxStringUTF8& path = stored.frames->Path();
    if (path == former)
        return;
    document.SetFilePath(path);
    document.name = document.file_name;
    document.UpdateWindowTitle();
    rebuild_window_menu();
    tell_file_problem(L"Movie was replaced by others", path);
}

// Other programs may have added frames before a new one.
void follow_new_frame(movie& stored, int former, int place)
{
    if (place == former || stored.current_frame != former)
        return;
    stored.current_frame = stored.loaded_frame = place;
    show_strip(stored);
    stored.document->UpdateWindowTitle();
}

} // namespace

bool movie_write_frame(movie* target, int frame)
{
    const FrameFormat& format = target->frames->Format();
    canvas* const document = target->document;
    if (frame < 0 || frame > target->FrameCount() || document->height != format.height ||
        document->width != format.width)
        return false;
    const uint32_t failures = ITileManager::instance().GetFailures();
    const bool is_new = frame == target->FrameCount();
    if (is_new)
        target->as_read = {};
    keep_frame_pixels(*target);
    FrameRows rows(*document, target->as_read, target->looks.Of(*document), *target->frames);
    for (int v = 0; v < format.height; ++v)
        target->frames->PutRow(v, rows.Row(v).data());
    if (ITileManager::instance().GetFailures() != failures || has_lost_pixels(*document)) {
        if (!ask_about_file(L"Replace by incomplete picture", target->frames->Path()))
            return false;
        forget_lost_pixels(*document);
    }
    const TNxStringUTF8 path = target->frames->Path();
    const bool is_stored = target->frames->StoreFrame(frame);
    follow_file(*target, path);
    if (!is_stored) {
        show_alert_message(message_not_saved);
        return false;
    }
    const int place = is_new ? target->FrameCount() - 1 : frame;
    target->layers_in_frames.resize(size_t(target->FrameCount()));
    target->layers_in_frames[size_t(place)] = rows.Layers();
    mark_document_modified(document, false);
    follow_new_frame(*target, frame, place);
    return true;
}

namespace
{

// Layers stand over every frame that is shown, and become part of it.
bool layers_are_new(const movie& shown)
{
    const auto frame = size_t(shown.current_frame);
    const auto& stored = shown.layers_in_frames;
    const uint64_t newest_stored = frame < stored.size() ? stored[frame].newest : 0;
    bool any = false;
    for_each_layer_in(*shown.document,
                      [&](const cruiser& item) { any = any || (!item.IsHidden() && item.number > newest_stored); });
    return any;
}

} // namespace

bool movie_store_current_frame(movie* stored)
{
    if (!stored || stored->current_frame < 0 || stored->current_frame > stored->FrameCount())
        return false;
    if (!stored->document || stored->loaded_frame != stored->current_frame)
        return true;
    const bool is_new = stored->current_frame == stored->FrameCount();
    const bool differs = unsaved_work(*stored->document) != UnsavedWork::None || layers_are_new(*stored);
    return !(is_new || differs) || movie_write_frame(stored, stored->current_frame);
}

void movie_keep_own_layers(movie& shown)
{
    canvas& document = *shown.document;
    std::vector<cruiser*> own;
    for_each_layer_and_group_in(document, [&own](cruiser& item) {
        const bool goes_with_another = std::ranges::any_of(own, [&](const cruiser* one) { return holds(*one, item); });
        if (item.belongs_to_frame && !goes_with_another)
            own.push_back(&item);
    });
    if (own.empty())
        return;
    const ScriptRecordingPause pause;
    const ChosenLayers chosen(document);
    const bool modified = document.modified;
    for (cruiser* const item : own) {
        if (shows_something(*item))
            merge_without_trace(document, *item);
        else
            remove_layer(&document, item, true);
    }
    chosen.Choose(document);
    forget_history(document);
    if (!modified)
        mark_document_modified(&document, false);
}

bool movie_go_to_frame(movie* shown, int frame, bool blank)
{
    return movie_store_current_frame(shown) && movie_show_frame(shown, frame, blank);
}

bool movie_show_frame(movie* shown, int frame, bool blank)
{
    canvas& document = *shown->document;
    if (frame != shown->FrameCount()) {
        if (!movie_read_frame(shown, frame, &document))
            return false;
    } else {
        movie_keep_own_layers(*shown);
        forget_history(document);
        if (blank && shown->clear_new_frames) {
            drop_other_planes(document);
            fill_picture_rect(&document, document.Whole(), document.paper_color | unselected, true, false);
        }
        mark_document_modified(&document, false);
    }
    shown->current_frame = shown->loaded_frame = frame;
    show_strip(*shown);
    show_other_picture(document);
    return true;
}

bool movie_go_on_in_new_frame(movie& shown)
{
    if (!movie_store_current_frame(&shown))
        return false;
    shown.current_frame = shown.loaded_frame = shown.FrameCount();
    show_strip(shown);
    return true;
}

bool movie_rearrange_frames(movie& changed, const std::vector<FrameStack::Frame>& frames)
{
    const BusyCursor busy;
    const TNxStringUTF8 place = changed.frames->Path();
    const bool is_changed = changed.frames->Rearrange(frames, changed.document->paper_color | unselected);
    follow_file(changed, place);
    if (is_changed) {
        std::vector<FrameLayers> stored;
        for (const FrameStack::Frame& frame : frames) {
            const bool is_own = !frame.other && !frame.blank && size_t(frame.index) < changed.layers_in_frames.size();
            stored.push_back(is_own ? changed.layers_in_frames[size_t(frame.index)] : FrameLayers());
        }
        changed.layers_in_frames = std::move(stored);
        return true;
    }
    show_alert_message(message_not_saved);
    return false;
}

void movie_refresh_current_frame()
{
    for (canvas* const document : existing_documents())
        if (document->frame_of) {
            show_neighbours(*document->frame_of);
            document->UpdateView();
        }
    movie_window_refresh();
}

std::vector<const picture*> movie_traced_pictures(const canvas& document)
{
    std::vector<const picture*> traced;
    if (!document.frame_of || !tracing_paper_on())
        return traced;
    for (const movie::ShownFrame& frame : document.frame_of->slots)
        if (frame.pixels)
            traced.push_back(frame.pixels.get());
    return traced.size() + 1 == document.frame_of->slots.size() ? traced : std::vector<const picture*>();
}

ThumbnailSize movie_thumbnail_size(const FrameFormat& format)
{
    const int width = theme::scaled(89), height = theme::scaled(67);
    if (format.height * width < format.width * height)
        return {std::max(1, format.height * width / format.width), width};
    return {height, std::max(1, format.width * height / format.height)};
}

void movie_update_current_thumbnail(movie& shown)
{
    make_thumbnail(shown, shown.slots[size_t(shown.current_slot)].thumbnail,
                   [&](int v, uint32_t* row) { composite_row(shown.document, v, 0, shown.document->width, row); });
}
