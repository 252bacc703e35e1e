#include "tavolin/transforms/angle_dialog.h"

#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/edit_control_helper.h"
#include "tavolin/base/dialogs/number_items.h"

#include <cmath>

namespace
{

constexpr int16_t dialog_id = 42, angle_item = 3;
constexpr double full_turn = 360;
constexpr int16_t whole_text = 32767;

class AngleDialog : public CDialogHandler
{
public:
    AngleDialog(double start, const std::function<void(double)>& preview)
        : CDialogHandler({.dialog = dialog_id}), m_preview(preview), m_angle(start)
    {
        if (!IsOpen())
            return;
        m_fields.AddRealField(angle_item, {-full_turn, full_turn, 0.1}, {nullptr, nullptr, 0});
        set_item_text_real(ItemHandle(angle_item), start);
        SelectDialogItemText(Dialog(), angle_item, 0, whole_text);
    }

    double Angle() const { return m_angle; }

private:
    bool Read(bool warn)
    {
        double angle = 0;
        if (!get_item_real_checked(ItemHandle(angle_item), angle, -full_turn, full_turn, warn))
            return false;
        angle = std::remainder(angle, full_turn);
        if (angle != m_angle && m_preview)
            m_preview(angle);
        m_angle = angle;
        return true;
    }

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item == angle_item)
            Read(false);
        return Request::GoOn;
    }

    bool FilterKey(uint8_t, const EventRecord& event) override
    {
        const bool stepped = m_fields.HandleArrowKey(angle_item, event);
        if (stepped)
            Read(false);
        return stepped;
    }

    bool Accept() override { return Read(true); }

    const std::function<void(double)>& m_preview;
    double m_angle;
    EditControlHelper m_fields{Dialog()};
};

} // namespace

std::optional<double> angle_dialog(double start, const std::function<void(double)>& preview)
{
    AngleDialog dialog(start, preview);
    return dialog.IsOpen() && dialog.RunModal() ? std::optional(dialog.Angle()) : std::nullopt;
}
