#pragma once

#include "tavolin/brushes/brush_selection.h"
#include "tavolin/framework/widgets/hosted_control.h"

#include <optional>
#include <vector>

struct DRAWITEMSTRUCT;

namespace Framework
{

// The brushes of the category that the drawer shows, each with its picture. One that is chosen becomes the brush in
// use; dragged out, it goes to the favourites.
class BrushList : public HostedControl
{
public:
    explicit BrushList(Object* parent);
    ~BrushList() override;

    void LoadAttributes(AttributeMap& attributes) override;
    void BindDataSource() override;
    void OnDataChanged(DataBinding::IDataSource* source) override; // another category
    void HandleNotification(const std::string& name, NotificationMap& arguments) override;
    void UpdateLayout() override;
    int32_t GetNormalWidth() override;
    int32_t GetNormalHeight() override { return GetNormalWidth(); }
    bool HasCaption() const override { return false; }

protected:
    bool HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result) override;
    bool HandleHostMessage(UINT message, WPARAM w, LPARAM l, LRESULT& result) override;

private:
    void Fill();
    void MarkCurrent();
    void FollowBrush(); // another one is in use, which may be new
    BrushName BrushOf(int index) const;
    void DrawItem(const DRAWITEMSTRUCT& item);
    void DragChosen();

    int32_t m_cell_height = 0;
    int32_t m_text_offset_y = 0;
    std::string m_category;
    std::vector<BrushListItem> m_brushes;
    std::optional<POINT> m_pressed_at;
    int m_listener = 0;
};

namespace Win
{
using BrushList = Framework::BrushList;
}

} // namespace Framework
