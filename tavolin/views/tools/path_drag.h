#pragma once

#include "tavolin/base/toolbox/press.h"
#include "tavolin/document/guide_snapping.h"
#include "tavolin/selection/selection_paths.h"
#include "tavolin/shapes/frisket_picking.h"
#include "tavolin/upcalls/document_mouse_event.h"

#include <optional>

class DbryEditArea;

namespace Tools
{

// Dragging the picked paths of a selection, one of the handles around them, or a rectangle that picks paths. The paths
// change when the button is released; over the library of selections they are kept there instead.
class PathDrag
{
public:
    // Picks what lies under the pointer. With Shift it is added to what is picked, or left out of it; with Option a
    // copy is dragged. False: there is nothing to drag.
    bool Begin(const DocMouseEvent& event, bool with_handles);
    void Move(const DocMouseEvent& event);
    void End(const DocMouseEvent& event);
    void Cancel();

    bool IsActive() const { return m_area != nullptr; }
    void Draw(const DbryEditArea& area) const;

private:
    enum class Kind { Paths, Mask, Scale, Rotate, Skew, Picking };

    // In pixels of the document: away from the anchor, turned or stretched, then moved.
    struct Transform {
        double anchor_x = 0, anchor_y = 0;
        double xx = 1, xy = 0, yx = 0, yy = 1;
        double dx = 0, dy = 0;

        TNxPoint Apply(TNxPoint point) const;
        bool IsIdentity() const;
    };

    void Start(const DocMouseEvent& event, Kind kind, const TNxRect& frame);
    void BeginHandle(const DocMouseEvent& event, const FrisketHandleHit& hit);
    bool PickUnderPointer(const DocMouseEvent& event, TNxPoint place);
    Transform Moved(TNxPoint to) const;
    Transform Stretched(TNxPoint to, bool equally) const;
    Transform Turned(TNxPoint to) const;
    Transform Skewed(TNxPoint to) const;
    PointChange Change() const;
    void ShowPlace() const;
    void EnterLibrary(bool enters);

    DbryEditArea* m_area = nullptr; // while something is dragged
    Kind m_kind = Kind::Paths;
    int m_handle = 0;
    bool m_copies = false;
    bool m_over_library = false;
    bool m_whole_pixels = false; // a rectangle stays one
    Press m_press;
    TNxPoint m_start;
    std::optional<HeldHandle> m_held; // while something is scaled
    TNxRect m_frame;                  // as it was
    Transform m_transform;
};

void set_path_cursor(const DocMouseEvent& event, bool with_handles);

} // namespace Tools
