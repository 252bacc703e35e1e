#pragma once

#include <cstdint>
#include <map>
#include <memory>

class CThumbnail;

// The small pictures that palettes show, kept until what they show changes.

// Objects are layers, groups, the document, layer masks and alpha channels; they only serve as keys.
struct ThumbnailCache {
    using Sizes = std::map<int16_t, std::shared_ptr<CThumbnail>>;

    std::map<const void*, Sizes> objects;
    Sizes documents; // the whole document
};

CThumbnail* thumbnail_cache_find(const ThumbnailCache& cache, const void* object, int16_t size);
bool thumbnail_is_missing(const ThumbnailCache& cache, const void* object, int16_t size);
void thumbnail_cache_insert(ThumbnailCache& cache, std::shared_ptr<CThumbnail> thumbnail, const void* object,
                            int16_t size); // one that is there stays
void thumbnail_cache_remove(ThumbnailCache& cache, const void* object);
void thumbnail_cache_clear(ThumbnailCache& cache); // those of the whole document
void thumbnail_cache_clear_all(ThumbnailCache& cache);

// In the caches of all documents: for objects that do not know theirs.
void forget_thumbnails(const void* object);
