#pragma once

#include "tavolin/brushes/brush_tracker.h"
#include "tavolin/framework/core/window_element.h"
#include "tavolin/framework/services/drag_drop.h"

#include <optional>

namespace Framework
{

// A column of brushes: above those that were used last, below the painter's favourites, and a button that adds the
// brush in use. Favourites come by drag, too, change their places, and go when they are dragged out.
class Brush_MRU : public WindowElement, private DragDrop::ITarget
{
public:
    explicit Brush_MRU(Object* parent);
    ~Brush_MRU() override;

    void LoadAttributes(AttributeMap& attributes) override;
    void BindDataSource() override;
    void HandleNotification(const std::string& name, NotificationMap& arguments) override;

    // How many are shown; the favourites have the first claim.
    struct Rows {
        int recent = 0;
        int favourites = 0;
    };
    Rows GetRows();
    int GetRowCount() const; // that fit
    int32_t GetButtonSize() const;
    int32_t GetFavoritesHeight();
    bool IsPointInFavorites(POINT point);
    int FavoriteSlotAt(POINT point);

protected:
    bool HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result) override;

private:
    enum class Part { None, Recent, Favourite, Add };
    struct Cell {
        Part part = Part::None;
        int index = 0; // from 1
        friend bool operator==(const Cell&, const Cell&) = default;
    };

    RECT PlaceOf(const Cell& cell);
    Cell CellAt(POINT point);
    BLTrackerItem* ItemOf(const Cell& cell);
    void Click(const Cell& cell);
    void DragOut(const Cell& cell);
    void RenewTips();
    void Paint(Graphics& graphics) override;
    void DrawPanel(Graphics& graphics, const RECT& place, uint32_t colour, bool marked);
    void DrawCell(Graphics& graphics, const Cell& cell);

    // --- Drops
    bool CanAccept(const DragDrop::IData& data) override;
    bool DragOver(POINT client_point) override;
    void Drop(POINT client_point, const DragDrop::IData& data) override;
    std::unique_ptr<DragDrop::IData> CreateData() override;
    void MarkSlot(std::optional<int> slot);

    int32_t m_inset_x = 0, m_inset_y = 0, m_offset_y = 0;
    bool m_drawer_open = false;
    bool m_dragging = false;     // a brush, anywhere
    bool m_dragging_out = false; // a favourite
    std::optional<int> m_slot;   // where a drop would go, from 0
    std::optional<POINT> m_pressed_at;
    Cell m_pressed, m_hot;
    HWND m_tips = nullptr;
    DragDrop::Win::DragArea m_drop_area{*this};
    DataBinding::SourceBinding<int32_t> m_recent_changes, m_favourite_changes;
};

namespace Win
{
using Brush_MRU = Framework::Brush_MRU;
}

} // namespace Framework
