#include "tavolin/document/modified.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/thumbnail_cache.h"
#include "tavolin/upcalls/layers_panel.h"

#include <map>

namespace
{

// The last change of each document where all since it was saved were no work. No two changes have the same number: what
// a closed document leaves here fits no other.
std::map<const canvas*, uint64_t>& changes_without_work()
{
    static std::map<const canvas*, uint64_t> changes;
    return changes;
}

} // namespace

ChangeWithoutWork::ChangeWithoutWork(canvas& document)
    : m_document(document), m_had_no_work(has_no_work_to_save(document))
{
}

ChangeWithoutWork::~ChangeWithoutWork()
{
    if (m_had_no_work)
        changes_without_work()[&m_document] = m_document.last_change;
}

bool has_no_work_to_save(const canvas& document)
{
    const auto found = changes_without_work().find(&document);
    return !document.modified || (found != changes_without_work().end() && found->second == document.last_change);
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
