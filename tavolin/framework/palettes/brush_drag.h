#pragma once

#include "tavolin/brushes/brush_tracker.h"
#include "tavolin/framework/services/drag_drop.h"

namespace Framework
{

// A brush on its way between the lists of the brush drawer. It knows its names; the variant comes along within the
// program.
class BrushDragData : public DragDrop::IData
{
public:
    BrushDragData() = default;
    explicit BrushDragData(BLTrackerItem item) : m_item(std::move(item)) {}

    const BLTrackerItem& GetItem() const { return m_item; }

    size_t GetSize() const override;
    void WriteTo(std::span<uint8_t> bytes) const override;
    void ReadFrom(std::span<const uint8_t> bytes) override;

private:
    BLTrackerItem m_item;
};

// Runs the drag, with the brush's picture at the pointer. The drawer's lists hear of its start and its end.
bool drag_brush(const BLTrackerItem& item, uint32_t effect);

} // namespace Framework
