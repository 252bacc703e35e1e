#include "tavolin/document/thumbnail_cache.h"

#include "tavolin/document/canvas.h"

CThumbnail* thumbnail_cache_find(const ThumbnailCache& cache, const void* object, int16_t size)
{
    const auto sizes = cache.objects.find(object);
    if (sizes == cache.objects.end())
        return nullptr;
    const auto found = sizes->second.find(size);
    return found == sizes->second.end() ? nullptr : found->second.get();
}

bool thumbnail_is_missing(const ThumbnailCache& cache, const void* object, int16_t size)
{
    return object && !thumbnail_cache_find(cache, object, size);
}

void thumbnail_cache_insert(ThumbnailCache& cache, std::shared_ptr<CThumbnail> thumbnail, const void* object,
                            int16_t size)
{
    cache.objects[object].try_emplace(size, std::move(thumbnail));
}

void thumbnail_cache_remove(ThumbnailCache& cache, const void* object)
{
    const auto sizes = cache.objects.find(object);
    if (sizes != cache.objects.end())
        sizes->second.clear();
}

void thumbnail_cache_clear(ThumbnailCache& cache)
{
    cache.documents.clear();
}

void thumbnail_cache_clear_all(ThumbnailCache& cache)
{
    cache.objects.clear();
    cache.documents.clear();
}

void forget_thumbnails(const void* object)
{
    for (canvas* document : existing_documents())
        if (document->thumbnails)
            thumbnail_cache_remove(*document->thumbnails, object);
}
