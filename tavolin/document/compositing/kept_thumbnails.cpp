#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/thumbnails.h"
#include "tavolin/document/modified.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"

namespace
{

// `make` is asked for what is missing.
template <class Make>
const NativeBitmap* cached_picture(canvas& document, const void* object, int16_t size, const Make& make)
{
    if (!document.thumbnails)
        return nullptr;
    CThumbnail* thumbnail = thumbnail_cache_find(*document.thumbnails, object, size);
    if (!thumbnail) {
        std::unique_ptr<CThumbnail> made = make();
        thumbnail = made.get();
        if (!thumbnail)
            return nullptr;
        thumbnail_cache_insert(*document.thumbnails, std::move(made), object, size);
    }
    return thumbnail->GetPicture(size, document);
}

} // namespace

const NativeBitmap* get_layer_thumbnail(canvas& document, const cruiser& object, int16_t size)
{
    return cached_picture(document, &object, size,
                          [&] { return object.is_canvas ? new_canvas_thumbnail() : new_layer_thumbnail(object); });
}

const NativeBitmap* get_user_mask_thumbnail(canvas& document, const mask_channel& channel, int16_t size)
{
    return cached_picture(document, &channel, size, [&] { return new_mask_thumbnail(channel); });
}

const NativeBitmap* get_layer_mask_thumbnail(canvas& document, const layer_mask_channel& mask, int16_t size)
{
    return cached_picture(document, &mask, size, [&] { return new_layer_mask_thumbnail(mask); });
}

const NativeBitmap* get_document_thumbnail(canvas& document, int16_t size)
{
    if (!document.thumbnails)
        return nullptr;
    std::shared_ptr<CThumbnail>& thumbnail = document.thumbnails->documents[size];
    if (!thumbnail)
        thumbnail = new_document_thumbnail();
    return thumbnail->GetPicture(size, document);
}

void remake_thumbnails(canvas& document)
{
    if (document.thumbnails)
        thumbnail_cache_clear_all(*document.thumbnails);
    for (const int16_t list : {objects::layer_list, objects::mask_list})
        RedrawObjects(list, false);
    pending_refresh_flag() = true; // for whatever else shows the document in small
}
