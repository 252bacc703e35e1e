#pragma once

#include "tavolin/base/binding/events.h"
#include "tavolin/framework/services/drag_drop.h"
#include "tavolin/framework/widgets/button.h"
#include "tavolin/framework/widgets/picture_list.h"

#include <functional>
#include <memory>
#include <string>

namespace Framework
{

// Pictures in columns, or as a strip that two arrow buttons scroll. The chosen entry is scrolled into view. With a
// "drag-drop" number the entries can be put into another order by dragging.
class ImageListControl : public PictureList, public DragDrop::ISource, public DragDrop::ITarget
{
public:
    explicit ImageListControl(Object* parent);
    ~ImageListControl() override;

    void LoadAttributes(AttributeMap& attributes) override;
    void OnDataChanged(DataBinding::IDataSource* source) override;

    void ScrollBy(int entries);
    int FirstVisible() const { return m_first; }
    int IndexAt(POINT point) const; // in the panel; -1: beside the entries
    Button* UpButton() const { return m_up; }
    Button* DownButton() const { return m_down; }

    void BeginDrag(DragDrop::IData& data, const NativePicture* picture) override;
    void DragCancelled(DragDrop::IData& data) override;
    bool CanAccept(const DragDrop::IData& data) override;
    bool DragOver(POINT client_point) override;
    void Drop(POINT client_point, const DragDrop::IData& data) override;
    std::unique_ptr<DragDrop::IData> CreateData() override;

    // The switches that the badges of entries show, by key; null: that entry has none.
    using BadgeSource = std::function<DataBinding::IDataSource*(const std::wstring& key)>;
    static void SetBadgeSource(BadgeSource source);

protected:
    void PrepareParts() override;
    void PrepareButton(Button& button) override;
    void FinishButton(Button& button) override;
    void PlaceParts() override;

private:
    struct Handlers;
    struct Sizes {
        float gap, cell, extra; // extra: what spreads a strip over its height
        int arrow;              // height of an arrow button
        float Step() const { return cell + gap + extra; }
    };

    Sizes GetSizes() const;
    void CountEntriesInView();
    void PlaceArrows(const Sizes& sizes, int height);
    void PlaceStrip(const Sizes& sizes, int height);
    void PlaceGrid(const Sizes& sizes);
    void ShowEntry(int index);
    void DragButton(Button& button);
    bool TrackScrollHover(POINT point);
    int Rows() const;

    int m_columns = 0;
    Utility::UnitValue<int32_t> m_button_size, m_gap;
    bool m_crops_to_centre = false, m_crops_to_square = false, m_large_arrows = false;
    bool m_scrolls = false, m_arrows_at_top = false;
    bool m_count_given = false;
    int m_in_view = 0;
    float m_extra = 0;
    int m_first = 0;
    bool m_badges = false;
    ImageAlign m_badge_position = ImageAlign::TopRight;
    std::string m_badge_click;
    int m_hold_time = 500, m_interval_time = 250; // of the arrows, milliseconds
    int32_t m_drag_id = 0;                        // 0: fixed order
    int m_dragged = -1, m_hovered = -1;
    Button* m_up = nullptr; // shows earlier entries
    Button* m_down = nullptr;
    std::unique_ptr<Handlers> m_handlers;
};

} // namespace Framework
