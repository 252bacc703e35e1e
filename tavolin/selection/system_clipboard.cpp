#include "tavolin/selection/system_clipboard.h"

#include "platform/drawing/bitmap.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/pictures.h"
#include "platform/toolbox/scrap.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/colour/colour_sources.h"
#include "tavolin/document/compositing/impasto_runs.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/selection/clipboard.h"
#include "tavolin/upcalls/interface_state.h"

#include "riplib/picture_database.h"
#include "riplib/tile.h"
#include "tavolin/document/owned_cruiser.h"

#include <algorithm>
#include <memory>
#include <vector>

namespace
{

constexpr OSType picture_type = 'PICT';
constexpr int16_t messages = 1;
constexpr int16_t clipboard_refused = 18, export_failed = 132, import_failed = 133, exporting = 134, importing = 135,
                  pasted_name = 357;
constexpr int16_t large_picture_question = 452;

struct SharedClipboard {
    bool newer = false; // here is something that the other does not have
    bool busy = false;
    int16_t changes = -1; // of the other, when both were last in step; never at the start
};

SharedClipboard& shared()
{
    static SharedClipboard state;
    return state;
}

std::wstring message_text(int16_t item)
{
    return indexed_text_w(messages, item);
}

// While the painter already works elsewhere nobody would see the question: then it counts as answered.
bool may_export(const Rect& area)
{
    constexpr int64_t large = 0x80000; // bytes
    if (int64_t(rect_width(area)) * rect_height(area) * 4 <= large)
        return true;
    shared().busy = true;
    const bool agreed = show_message_box(message_text(large_picture_question), MessageBoxType::YesNo) == 1;
    shared().busy = false;
    return agreed;
}

NativeBitmap picture_on_paper(layer& shown, CEmap* lights)
{
    const ProgressScope progress(w_to_utf8(message_text(exporting)));
    const uint32_t paper = get_current_paper_color();
    NativeBitmap bitmap(rect_width(shown.bounds), rect_height(shown.bounds));
    std::vector<uint32_t> row(static_cast<size_t>(bitmap.Width()));
    const int v = shown.bounds.top - shown.origin_v, h = shown.bounds.left - shown.origin_h;
    for (int32_t y = 0; y < bitmap.Height(); ++y) {
        read_on_paper(shown, y, paper, row);
        if (lights)
            light_layer_row(*lights, shown, v + y, h, bitmap.Width(), row.data());
        for (int32_t x = 0; x < bitmap.Width(); ++x)
            bitmap.Row(y)[x] = 0xFF000000 | row[size_t(x)];
        progress_update(float(y) / float(bitmap.Height()), false);
    }
    return bitmap;
}

bool put_picture_on_scrap(const NativeBitmap& bitmap)
{
    const PicHandle picture = picture_from_bitmap(bitmap);
    if (!picture)
        return false;
    const auto data = reinterpret_cast<Handle>(picture);
    PutScrap(int32_t(GetHandleSize(data)), picture_type, *data);
    KillPicture(picture);
    return true;
}

// --- From others

// Opaque, and as large as the picture; null when there is no memory.
layer* layer_from_picture(PicHandle picture, const Rect& frame)
{
    const ProgressScope progress(w_to_utf8(message_text(importing)));
    const NativeBitmap bitmap = bitmap_of_picture(picture, frame.right, frame.bottom);
    OwnedCruiser<layer> made(bitmap.Empty() ? nullptr : new_layer_for_rect(nullptr, frame, clear_pixel));
    if (!made)
        return nullptr;
    std::vector<uint32_t> row(static_cast<size_t>(frame.right));
    for (int32_t v = 0; v < frame.bottom; ++v) {
        std::transform(bitmap.Row(v), bitmap.Row(v) + frame.right, row.begin(),
                       [](uint32_t pixel) { return pixel & 0xFFFFFF; });
        made->pixels->pb_put(v, 0, frame.right, row.data());
        progress_update(float(v) / float(frame.bottom), false);
    }
    made->opacity = 0xFFFF;
    made->masking_on = true;
    made->extendable = true; // in whole tiles
    made->height = int16_t(made->pixels->GetYTiles() * tile_size);
    made->width = int16_t(made->pixels->GetXTiles() * tile_size);
    made->name = message_text(pasted_name);
    return made.release();
}

void import_scrap_picture()
{
    constexpr int64_t most_pixels = 64'000'000;
    empty_clipboard();
    const Handle data = NewHandle(0);
    if (data && GetScrap(data, picture_type, nullptr) > int32_t(sizeof(Picture))) {
        const BusyCursor busy;
        const auto picture = reinterpret_cast<PicHandle>(data);
        const Rect& found = (*picture)->picFrame;
        const Rect frame = {0, 0, to_short(rect_height(found)), to_short(rect_width(found))};
        if (!is_empty_rect(frame) && int64_t(frame.right) * frame.bottom <= most_pixels) {
            layer* const pasted = layer_from_picture(picture, frame);
            get_clipboard_contents().Take(pasted, nullptr);
            if (!pasted)
                show_alert_message(import_failed);
        }
    }
    if (data)
        DisposeHandle(data);
}

} // namespace

void clipboard_was_filled()
{
    constexpr int32_t no_answer = -42;
    const bool has_picture = as_blended_layer(get_clipboard_contents().item);
    if ((has_picture ? PromiseScrapPicture() : ZeroScrap()) == no_answer)
        show_alert_message(clipboard_refused);
    shared().newer = has_picture;
    shared().changes = InfoScrap()->scrapCount;
}

void export_clipboard_to_scrap()
{
    if (shared().busy || !shared().newer)
        return;
    const clipboard_contents& clipboard = get_clipboard_contents();
    layer* const copied = as_blended_layer(clipboard.item);
    if (copied && !is_empty_rect(copied->bounds) && may_export(copied->bounds)) {
        const BusyCursor busy;
        const OwnedCruiser<layer> shown = unmasked_copy(*copied);
        if (!shown || !put_picture_on_scrap(picture_on_paper(*shown, clipboard.impasto_map.get())))
            show_alert_message(export_failed);
    }
    shared().changes = InfoScrap()->scrapCount;
    shared().newer = false;
}

void answer_other_programs()
{
    if (is_script_playing() || !ScrapPictureIsWanted()) // what a script has copied may not stay
        return;
    const AlertSilence nobody_looks;
    export_clipboard_to_scrap();
    if (ScrapPictureIsWanted())
        ZeroScrap(); // there is none
}

void sync_clipboard_from_system()
{
    const int16_t changes = InfoScrap()->scrapCount;
    if (shared().busy || changes == shared().changes || is_script_playing())
        return;
    shared().newer = false;
    shared().changes = changes;
    import_scrap_picture();
    update_last_effect_items();
}
