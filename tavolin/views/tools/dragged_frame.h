#pragma once

#include "platform/toolbox/types.h"

#include <optional>

class DbryEditArea;

namespace Tools
{

// A rectangle that follows the pointer, drawn inverted. In pixels of the document.
class DraggedFrame
{
public:
    DbryEditArea* Area() const { return m_area; } // null: nothing is being dragged
    void Begin(DbryEditArea& area);
    void Move(const Rect& rect);
    std::optional<Rect> End(); // none: it is too small to mean anything
    void Draw(const DbryEditArea& area) const;

private:
    DbryEditArea* m_area = nullptr;
    Rect m_rect = {};
};

} // namespace Tools
