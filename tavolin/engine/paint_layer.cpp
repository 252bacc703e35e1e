#include "tavolin/engine/paint_layer.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/documents.h"

namespace
{

picture* layer_picture(cruiser* current)
{
    return dynamic_cast<picture*>(current);
}

// The picture that holds the mask of a layer, also of one that has no pixels itself.
picture* mask_owner(canvas* document)
{
    picture* const owner = layer_picture(document->current_layer);
    return owner ? owner : document;
}

} // namespace

picture* current_paint_layer()
{
    canvas* const document = current_document();
    if (!document)
        return nullptr;
    if (const channel_item* const channel = painted_channel(*document))
        return channel_target(document, *channel);
    return document->current_layer ? layer_picture(document->current_layer) : document;
}

channel_item* painted_channel(const canvas& document)
{
    channel_item* const item = document.current_channel_item;
    return item && item->kind >= ChannelKind::DocumentChannel ? item : nullptr;
}

picture* channel_target(canvas* document, const channel_item& channel)
{
    switch (channel.kind) {
    case ChannelKind::DocumentChannel:
        return document;
    case ChannelKind::LayerChannel:
        return layer_picture(document->current_layer);
    default:
        return document->current_layer ? mask_owner(document) : nullptr;
    }
}
