#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/document/canvas.h"
#include "tavolin/shapes/point_commands.h"
#include "tavolin/upcalls/interface_state.h"

namespace
{

struct Axes {
    bool x = true, y = true;
};

class AverageDialog : public CDialogHandler
{
public:
    explicit AverageDialog(const Axes& start) : CDialogHandler({.dialog = 315})
    {
        if (IsOpen())
            Choose(start.x && start.y ? kBoth : start.x ? kAcross : kDown);
    }

    Axes Chosen() const { return {m_chosen != kDown, m_chosen != kAcross}; }

private:
    enum Item : int16_t { kBoth = 3, kDown = 4, kAcross = 5 };

    void Choose(int16_t chosen)
    {
        m_chosen = chosen;
        for (const int16_t item : {kBoth, kDown, kAcross})
            SetControlValue(item, item == chosen);
    }
    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item >= kBoth && item <= kAcross)
            Choose(item);
        return Request::GoOn;
    }

    int16_t m_chosen = kBoth;
};

} // namespace

void average_points_command()
{
    static Axes axes;
    canvas* const document = current_document();
    if (!document || !can_average_points(*document))
        return;
    const ModalMenuBar modal;
    AverageDialog dialog(axes);
    if (!dialog.IsOpen() || !dialog.RunModal())
        return;
    axes = dialog.Chosen();
    average_points(*document, axes.x, axes.y);
}
