#include "tavolin/views/view_tree.h"

#include "tavolin/base/texts/string_lists.h"

namespace
{
constexpr int16_t help_texts = 401;
}

DbryDocWindow* DbryView::GetDocWindow()
{
    DbryView* root = this;
    while (root->m_parent)
        root = root->m_parent;
    return root->AsDocWindow();
}

void DbryView::Adopt(std::unique_ptr<DbryView> child, ViewAnchors anchors)
{
    child->m_parent = this;
    child->m_anchors = anchors;
    m_children.push_back(std::move(child));
    m_children.back()->CreateNative();
}

DbryView* DbryView::ChildAt(Point point) const
{
    for (const auto& child : m_children)
        if (child->m_rect.PtInside({point.h, point.v}))
            return child.get();
    return nullptr;
}

void DbryView::Show(bool show)
{
    for (const auto& child : m_children)
        child->Show(show);
}

bool DbryView::Resize(int dx, int dy, bool move_right, bool move_bottom)
{
    if (dx == 0 && dy == 0)
        return false;
    Invalidate();
    (move_right ? m_rect.right : m_rect.left) += dx;
    (move_bottom ? m_rect.bottom : m_rect.top) += dy;
    UpdateNativeBounds();
    for (const auto& child : m_children) {
        const auto [horizontal, vertical] = child->m_anchors;
        child->Move(horizontal == FollowedEdges::Last ? dx : 0, vertical == FollowedEdges::Last ? dy : 0);
        child->Resize(horizontal == FollowedEdges::Both ? dx : 0, vertical == FollowedEdges::Both ? dy : 0, move_right,
                      move_bottom);
    }
    return true;
}

void DbryView::Move(int dx, int dy)
{
    if (dx == 0 && dy == 0)
        return;
    Invalidate();
    m_rect.Offset(dx, dy);
    Invalidate();
    UpdateNativeBounds();
    for (const auto& child : m_children)
        child->Move(dx, dy);
}

std::wstring DbryView::GetHelpText() const
{
    std::wstring text;
    if (const int id = GetHelpId())
        get_ind_string_w(text, help_texts, int16_t(id));
    return text;
}
