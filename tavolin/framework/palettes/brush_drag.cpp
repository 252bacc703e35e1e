#include "tavolin/framework/palettes/brush_drag.h"

#include "tavolin/brushes/brush_images.h"
#include "tavolin/framework/core/item_factory.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace Framework
{

namespace
{

constexpr size_t name_size = 256; // each ends with a 0
constexpr size_t payload_size = 4 * name_size;

BrushVariant& dragged_variant()
{
    static BrushVariant variant;
    return variant;
}

class Source : public DragDrop::ISource
{
public:
    void BeginDrag(DragDrop::IData&, const NativePicture*) override {}
    void DragCancelled(DragDrop::IData&) override {}
};

void tell_drawer(const char* state)
{
    ItemFactory::Instance().BroadcastNotification("drawer-drag", {{"drawer-drag", state}});
}

} // namespace

size_t BrushDragData::GetSize() const
{
    return payload_size;
}

void BrushDragData::WriteTo(std::span<uint8_t> bytes) const
{
    std::ranges::fill(bytes, uint8_t(0));
    const std::string* const names[] = {&m_item.label, &m_item.brush.variant, &m_item.brush.category,
                                        &m_item.brush.library};
    for (size_t i = 0; i < std::size(names); ++i)
        std::memcpy(bytes.data() + i * name_size, names[i]->data(), std::min(names[i]->size(), name_size - 1));
    dragged_variant() = m_item.variant;
}

void BrushDragData::ReadFrom(std::span<const uint8_t> bytes)
{
    if (bytes.size() != payload_size)
        return;
    std::string* const names[] = {&m_item.label, &m_item.brush.variant, &m_item.brush.category, &m_item.brush.library};
    for (size_t i = 0; i < std::size(names); ++i)
        *names[i] = reinterpret_cast<const char*>(bytes.data() + i * name_size);
    m_item.variant = dragged_variant();
}

bool drag_brush(const BLTrackerItem& item, uint32_t effect)
{
    tell_drawer("start");
    BrushDragData data(item);
    const auto preview = brush_picture(variant_preview(item.brush, VariantFile::DabPreview));
    std::unique_ptr<NativePicture> picture;
    if (preview)
        picture = std::make_unique<NativePicture>(*preview);
    Source source;
    const bool dropped = do_drag_drop(source, data, picture.get(), effect);
    tell_drawer("end");
    return dropped;
}

} // namespace Framework
