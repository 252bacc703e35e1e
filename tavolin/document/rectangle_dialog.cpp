#include "tavolin/document/rectangle_dialog.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/item_numbers.h"
#include "tavolin/document/canvas.h"

namespace
{

constexpr int16_t messages = 1;
constexpr int16_t outside_of_picture = 140;

class RectangleDialog : public CDialogHandler
{
public:
    RectangleDialog(const Rect& start, bool by_size) : CDialogHandler({.dialog = 150}), rect(start), by_size(by_size)
    {
        if (IsOpen())
            Show();
    }

    Rect rect;
    bool by_size;

private:
    enum Item : int16_t {
        top = 3,
        left = 4,
        second_v = 5,
        second_h = 6,
        corners = 7,
        size = 8,
        label_v = 9,
        label_h = 10
    };

    void Show()
    {
        SetItemNumber(top, rect.top);
        SetItemNumber(left, rect.left);
        SetItemNumber(second_v, by_size ? rect.bottom - rect.top : rect.bottom);
        SetItemNumber(second_h, by_size ? rect.right - rect.left : rect.right);
        SetControlValue(corners, !by_size);
        SetControlValue(size, by_size);
        SetLabel(label_v, by_size ? 270 : 268);
        SetLabel(label_h, by_size ? 271 : 269);
    }

    void SetLabel(int16_t item, int16_t text)
    {
        uint8_t label[256];
        get_ind_string(label, messages, text);
        SetItemText(item, label);
    }

    bool Read()
    {
        constexpr int32_t most = 10000;
        int32_t values[4];
        for (int16_t i = 0; i < 4; ++i)
            if (!get_item_long(ItemHandle(int16_t(top + i)), &values[i], 0, most))
                return false;
        rect.top = int16_t(values[0]);
        rect.left = int16_t(values[1]);
        rect.bottom = int16_t(values[2] + (by_size ? values[0] : 0));
        rect.right = int16_t(values[3] + (by_size ? values[1] : 0));
        return true;
    }

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if ((item == corners || item == size) && Read()) {
            by_size = item == size;
            Show();
        }
        return Request::GoOn;
    }

    bool Accept() override
    {
        if (!Read())
            return false;
        const canvas* const document = current_document();
        if (document && rect.top < rect.bottom && rect.left < rect.right && rect.bottom <= document->height &&
            rect.right <= document->width)
            return true;
        show_alert_message(outside_of_picture);
        return false;
    }
};

} // namespace

std::optional<Rect> rectangle_dialog(const Rect& rect, bool& by_size)
{
    RectangleDialog dialog(rect, by_size);
    if (!dialog.RunModal())
        return std::nullopt;
    by_size = dialog.by_size;
    return dialog.rect;
}
