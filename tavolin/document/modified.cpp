#include "tavolin/document/modified.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/thumbnail_cache.h"
#include "tavolin/upcalls/layers_panel.h"

#include <algorithm>
#include <map>

namespace
{

struct KnownChange {
    uint64_t number;
    UnsavedWork work; // up to there
};

// The last change of each document where all since it was saved were small. No two changes have the same number: what a
// closed document leaves here fits no other.
std::map<const canvas*, KnownChange>& small_changes()
{
    static std::map<const canvas*, KnownChange> changes;
    return changes;
}

} // namespace

UnsavedWork unsaved_work(const canvas& document)
{
    if (!document.modified)
        return UnsavedWork::None;
    const auto found = small_changes().find(&document);
    const bool is_known = found != small_changes().end() && found->second.number == document.last_change;
    return is_known ? found->second.work : UnsavedWork::Picture;
}

SmallChange::SmallChange(canvas& document, UnsavedWork work)
    : m_document(document), m_work(std::max(work, unsaved_work(document)))
{
}

SmallChange::~SmallChange()
{
    if (m_work != UnsavedWork::Picture)
        small_changes()[&m_document] = {m_document.last_change, m_work};
}

bool& pending_refresh_flag()
{
    static bool pending = false;
    return pending;
}

void mark_document_modified(canvas* document, bool modified)
{
    document->modified = modified;
    if (!modified)
        return;
    static uint64_t changes = 0;
    document->last_change = ++changes;
    pending_refresh_flag() = true;
    if (!document->thumbnails)
        return;
    ThumbnailCache& thumbnails = *document->thumbnails;
    thumbnail_cache_clear(thumbnails);

    const channel_item* edited = document->current_channel_item;
    if (edited && edited->channel && database_ref_get(edited->channel->database))
        thumbnail_cache_remove(thumbnails, edited->channel); // and what commands change beside it
    if (!document->current_layer) {
        refresh_layers_panel_row(*document);
        thumbnail_cache_remove(thumbnails, document);
        return;
    }
    thumbnail_cache_remove(thumbnails, document->current_layer);
    for (cruiser& member : list_members<cruiser>(document->members))
        if (member.selected) {
            set_layer_panel_flag(member, true);
            thumbnail_cache_remove(thumbnails, &member);
        }
}
