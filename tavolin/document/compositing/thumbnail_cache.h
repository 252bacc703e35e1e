#pragma once

#include "tavolin/document/compositing/thumbnails.h"

#include <map>

// The small pictures that palettes show, kept until what they show changes.

// Objects are layers, groups, the document, layer masks and alpha channels; they only serve as keys.
struct ThumbnailCache {
    using Sizes = std::map<int16_t, std::unique_ptr<CThumbnail>>;

    std::map<const void*, Sizes> objects;
    Sizes documents; // the whole document
};

// The picture of a layer or of the document's own pixels, of a mask, of the whole document; made when it is missing.
// Null for groups.
const NativeBitmap* get_layer_thumbnail(canvas& document, const cruiser& object, int16_t size);
const NativeBitmap* get_user_mask_thumbnail(canvas& document, const mask_channel& channel, int16_t size);
const NativeBitmap* get_layer_mask_thumbnail(canvas& document, const layer_mask_channel& mask, int16_t size);
const NativeBitmap* get_document_thumbnail(canvas& document, int16_t size);

CThumbnail* thumbnail_cache_find(const ThumbnailCache& cache, const void* object, int16_t size);
bool thumbnail_is_missing(const ThumbnailCache& cache, const void* object, int16_t size);
void thumbnail_cache_insert(ThumbnailCache& cache, std::unique_ptr<CThumbnail> thumbnail, const void* object,
                            int16_t size); // one that is there stays
void thumbnail_cache_remove(ThumbnailCache& cache, const void* object);
void thumbnail_cache_clear(ThumbnailCache& cache); // those of the whole document
void thumbnail_cache_clear_all(ThumbnailCache& cache);
void remake_thumbnails(canvas& document); // after its colours are shown in another way

// In the caches of all documents: for objects that do not know theirs.
void forget_thumbnails(const void* object);
