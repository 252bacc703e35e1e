#pragma once

#include "nxcore/geometry/rect.h"
#include "platform/toolbox/types.h"
#include "platform/windows/handles.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

struct DocMouseEvent;
class DbryDocWindow;

// A document window is a small tree of views: the window at the root, the edit area that shows the picture, and the
// controls around it. Rectangles are in the window's client coordinates.

// Which edges of its parent a view's edges follow when the parent changes its size.
enum class FollowedEdges { First, Last, Both };
struct ViewAnchors {
    FollowedEdges horizontal = FollowedEdges::First;
    FollowedEdges vertical = FollowedEdges::First;
};

class DbryView
{
public:
    explicit DbryView(const TNxRect& rect) : m_rect(rect) {}
    virtual ~DbryView() = default;
    DbryView(const DbryView&) = delete;
    DbryView& operator=(const DbryView&) = delete;

    const TNxRect& GetRect() const { return m_rect; }
    DbryDocWindow* GetDocWindow(); // at the root; null when there is none

    template <class View>
    View* AddChild(std::unique_ptr<View> child, ViewAnchors anchors = {})
    {
        View* const added = child.get();
        Adopt(std::move(child), anchors);
        return added;
    }
    DbryView* ChildAt(Point point) const;

    virtual void CreateNative() {}
    virtual bool Invalidate() { return false; }
    virtual void Show(bool show);
    virtual void UpdateNativeBounds() {}

    // Moves the right or left, and the bottom or top edge; false when nothing changes.
    bool Resize(int dx, int dy, bool move_right, bool move_bottom);
    void Move(int dx, int dy);

    virtual int GetHelpId() const { return m_help_id; }
    virtual std::wstring GetHelpText() const;
    void SetHelpId(int id) { m_help_id = id; }

protected:
    virtual DbryDocWindow* AsDocWindow() { return nullptr; }

    TNxRect m_rect;
    std::vector<std::unique_ptr<DbryView>> m_children;

private:
    void Adopt(std::unique_ptr<DbryView> child, ViewAnchors anchors);

    DbryView* m_parent = nullptr;
    ViewAnchors m_anchors;
    int m_help_id = 0; // of string list 401
};
