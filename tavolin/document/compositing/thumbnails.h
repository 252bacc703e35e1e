#pragma once

#include "platform/drawing/bitmap.h"

#include "tavolin/document/thumbnail_cache.h"
#include "tavolin/upcalls/document_looks.h"

#include <cstdint>
#include <memory>

struct canvas;
struct cruiser;
struct layer_mask_channel;
struct mask_channel;

// Small pictures of a document and of what it holds: they fit a square and keep the document's proportions.

// One subject's picture, made again when another size is asked for.
class CThumbnail
{
public:
    virtual ~CThumbnail() = default;

    // At most `size` pixels high and wide; null when memory runs out.
    const NativeBitmap* GetPicture(int16_t size, canvas& document);

protected:
    // A whole row of the document, 0xTTRRGGBB. What does not cover leaves what is there.
    virtual void GetRow(canvas& document, int row, int count, uint32_t* pixels) const = 0;

private:
    std::unique_ptr<NativeBitmap> m_finished;
    int16_t m_made_for = 0;
};

std::unique_ptr<CThumbnail> new_canvas_thumbnail();                     // the document's own pixels
std::unique_ptr<CThumbnail> new_document_thumbnail();                   // with all its layers
std::unique_ptr<CThumbnail> new_layer_thumbnail(const cruiser& object); // null for groups
std::unique_ptr<CThumbnail> new_mask_thumbnail(const mask_channel& channel);
std::unique_ptr<CThumbnail> new_layer_mask_thumbnail(const layer_mask_channel& mask);

// --- Kept with their documents (see thumbnail_cache.h)

// The picture of a layer or of the document's own pixels, of a mask, of the whole document; made when it is missing.
// Null for groups.
const NativeBitmap* get_layer_thumbnail(canvas& document, const cruiser& object, int16_t size);
const NativeBitmap* get_user_mask_thumbnail(canvas& document, const mask_channel& channel, int16_t size);
const NativeBitmap* get_layer_mask_thumbnail(canvas& document, const layer_mask_channel& mask, int16_t size);
void remake_thumbnails(canvas& document); // after its colours are shown in another way
