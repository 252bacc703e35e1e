#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/edit_control_helper.h"
#include "tavolin/base/dialogs/number_items.h"
#include "tavolin/transforms/angle_dialog.h"
#include "tavolin/views/tools/transform_tool.h"

#include <numbers>
#include <utility>

// Turning and scaling by numbers. The document shows what they do while they are typed.

using Tools::current_transform_tool;
using Tools::TransformMode;

namespace
{

constexpr int16_t size_dialog = 96;
constexpr int16_t whole_text = 32767;

class SizeDialog : public CDialogHandler
{
public:
    explicit SizeDialog(Tools::CTransformTool& tool)
        : CDialogHandler({.dialog = size_dialog}), m_tool(tool), m_before(tool.Quad())
    {
        if (!IsOpen())
            return;
        HideItem(kUnused);
        SetControlValue(kProportions, 1);
        for (const int16_t item : {kAcross, kDown}) {
            m_fields.AddRealField(item, {least, most, 0.1}, {nullptr, nullptr, 0});
            set_item_text_real(ItemHandle(item), 100);
        }
        SelectDialogItemText(Dialog(), kAcross, 0, whole_text);
    }

private:
    enum Item : int16_t {
        kAcross = 3,
        kDown = 4,
        kProportions = 5,
        kUnused = 6,
        kFirstLabel = 7, // across, down; behind them their units
        kLastLabel = 10,
    };
    static constexpr double least = 0.1, most = 1000; // percent

    // False: it is no number, or beyond what is possible.
    bool Read(int16_t item, double& value, bool warn) const
    {
        return get_item_real_checked(ItemHandle(item), value, least, most, warn);
    }

    void FollowField(int16_t item)
    {
        double& changed = item == kAcross ? m_across : m_down;
        double& other = item == kAcross ? m_down : m_across;
        if (!Read(item, changed, false))
            return;
        if (GetControlValue(kProportions)) {
            other = changed;
            set_item_text_real(ItemHandle(item == kAcross ? kDown : kAcross), other);
        }
        m_tool.ShowQuad(Tools::scaled_quad(m_before, m_across / 100, m_down / 100));
    }

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item == kAcross || item == kDown)
            FollowField(item);
        else if (item == kProportions)
            SetControlValue(kProportions, !GetControlValue(kProportions));
        else if (item >= kFirstLabel && item <= kLastLabel)
            SelectDialogItemText(Dialog(), (item - kFirstLabel) % 2 ? kDown : kAcross, 0, whole_text);
        return Request::GoOn;
    }

    bool FilterKey(uint8_t, const EventRecord& event) override
    {
        const auto item = int16_t(reinterpret_cast<const DialogRecord*>(Dialog())->editField + 1);
        const bool stepped = m_fields.HandleArrowKey(item, event);
        if (stepped)
            FollowField(item);
        return stepped;
    }

    bool Accept() override
    {
        for (const auto& [item, value] : {std::pair(kAcross, &m_across), std::pair(kDown, &m_down)})
            if (!Read(item, *value, true)) {
                SelectDialogItemText(Dialog(), item, 0, whole_text);
                return false;
            }
        return true;
    }

    Tools::CTransformTool& m_tool;
    const transform_quad m_before;
    double m_across = 100, m_down = 100;
    EditControlHelper m_fields{Dialog()};
};

// The tool, ready for numbers; null: there is nothing to transform.
Tools::CTransformTool* tool_in_mode(TransformMode mode)
{
    choose_transform_mode(mode);
    Tools::CTransformTool* const tool = current_transform_tool();
    if (tool && !tool->CanTransform())
        tool->TellObstacle();
    return tool && tool->CanTransform() ? tool : nullptr;
}

} // namespace

void transform_by_angle()
{
    Tools::CTransformTool* const tool = tool_in_mode(TransformMode::Rotate);
    if (!tool)
        return;
    const transform_quad before = tool->Quad();
    const auto turn = [&](double angle) {
        tool->ShowQuad(Tools::rotated_quad(before, -angle * std::numbers::pi / 180));
    };
    if (!angle_dialog(0, turn))
        tool->ShowQuad(before);
}

void transform_by_size()
{
    Tools::CTransformTool* const tool = tool_in_mode(TransformMode::Scale);
    if (!tool)
        return;
    const transform_quad before = tool->Quad();
    SizeDialog dialog(*tool);
    if (!dialog.IsOpen() || !dialog.RunModal())
        tool->ShowQuad(before);
}
