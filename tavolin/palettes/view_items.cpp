#include "tavolin/palettes/view_items.h"

#include "tavolin/base/texts/string_table.h"
#include "tavolin/interface/drop_down_list.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/slider_item.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/view_rotation.h"
#include "tavolin/views/view_zoom.h"

#include <cmath>
#include <numbers>

namespace
{

constexpr float full_turn = 2 * std::numbers::pi_v<float>;

std::wstring zoom_text(Fixed zoom)
{
    return std::to_wstring((int64_t(zoom) + 8) * 100 >> 16) + L"%"; // as the window's title has it
}

class ZoomList : public CDropDownListControl
{
public:
    ZoomList() : CDropDownListControl(objects::zoom_factor) {}

protected:
    CellInfo CurrentCell() const override
    {
        const DbryEditArea* const area = get_current_edit_area();
        return CellOf(area ? area->GetPicture()->view_state.zoom : 0x10000);
    }
    std::vector<CellInfo> Cells() const override
    {
        std::vector<CellInfo> cells;
        for (const Fixed zoom : zoom_steps())
            cells.push_back(CellOf(zoom));
        return cells;
    }
    void SelectionChanged(const CellInfo& chosen) override
    {
        const std::span<const Fixed> steps = zoom_steps();
        for (int i = 0; i < int(steps.size()); ++i)
            if (std::to_string(steps[size_t(i)]) == chosen.name)
                apply_zoom_preset(i);
    }

private:
    static CellInfo CellOf(Fixed zoom) { return {std::to_string(zoom), zoom_text(zoom), nullptr, nullptr}; }
};

class AngleSlider : public SliderItem
{
public:
    AngleSlider()
        : SliderItem(StringTable::Instance().Lookup(L"Property Bar", L"Angle"), objects::canvas_rotation_angle)
    {
    }

protected:
    NumberScale Scale() const override { return {0, full_turn, NumberForm::Degrees}; }
    float Number() const override
    {
        const DbryEditArea* const area = get_current_edit_area();
        const float angle = area ? std::fmod(float(area->GetPicture()->view_state.rotation) / 65536, full_turn) : 0;
        return angle < 0 ? angle + full_turn : angle;
    }
    void Change(float number) override { set_current_view_rotation(number); }
    void Finish() override {}
};

} // namespace

std::vector<PropertyItem> make_view_items()
{
    using enum PropertySection;
    std::vector<PropertyItem> items;
    items.push_back({std::make_unique<ZoomList>(), 90, {Magnifier, Hand, RotatePage}});
    items.push_back({std::make_unique<AngleSlider>(), 130, {RotatePage}});
    return items;
}
