#include "bristlon/dynamic/brush.h"

#include "bristlon/engine/state.h"

void CBrush::BeginStroke(picture_record* layer, picture_record* document, channel_item* channel)
{
    target = layer;
    source = document;
    node = channel;
}

uint32_t CBrush::GetColor() const
{
    return shared.color;
}

void CBrush::Update(const TNxRect& dirty, bool final)
{
    if (dirty.Invalid())
        return;
    const Rect rect = {int16_t(dirty.top), int16_t(dirty.left), int16_t(dirty.bottom), int16_t(dirty.right)};
    bristlon::host.stroke_dab_painted(&rect, true, final);
    bristlon::host.mark_target_modified();
}
