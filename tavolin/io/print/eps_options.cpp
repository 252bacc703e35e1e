#include "tavolin/io/print/eps_options.h"

#include "tavolin/base/dialogs/dialog_handler.h"

namespace
{

constexpr bool eps_export_options::*const fields[] = {
    &eps_export_options::hexadecimal, &eps_export_options::without_extensions,
    &eps_export_options::spare,       &eps_export_options::white_where_clear,
    &eps_export_options::composite,   &eps_export_options::colour_composite,
    &eps_export_options::spare2,
};

class EpsDialog : public CDialogHandler
{
public:
    explicit EpsDialog(eps_export_options& options) : CDialogHandler({.dialog = dialog_id}), options_(options)
    {
        if (IsOpen())
            Show();
    }

private:
    static constexpr int16_t dialog_id = 79;
    enum Item : int16_t { kHexadecimal = 3, kNoComposite, kGrey, kColour };

    void Show()
    {
        SetControlValue(kHexadecimal, options_.hexadecimal);
        SetControlValue(kNoComposite, !options_.composite);
        SetControlValue(kGrey, options_.composite && !options_.colour_composite);
        SetControlValue(kColour, options_.composite && options_.colour_composite);
    }

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item == kHexadecimal)
            options_.hexadecimal = !options_.hexadecimal;
        if (item >= kNoComposite && item <= kColour) {
            options_.composite = item != kNoComposite;
            options_.colour_composite = item == kColour;
        }
        Show();
        return Request::GoOn;
    }

    eps_export_options& options_;
};

} // namespace

int16_t eps_export_options::Flags() const
{
    int16_t flags = 0;
    for (int bit = 0; bool eps_export_options::*const field : fields)
        flags = int16_t(flags | (this->*field) << bit++);
    return flags;
}

void eps_export_options::TakeFlags(int16_t flags)
{
    for (int bit = 0; bool eps_export_options::*const field : fields)
        this->*field = flags >> bit++ & 1;
}

eps_export_options& eps_options()
{
    static eps_export_options options;
    return options;
}

bool eps_options_dialog()
{
    eps_export_options chosen = eps_options();
    EpsDialog dialog(chosen);
    if (!dialog.IsOpen() || !dialog.RunModal())
        return false;
    eps_options() = chosen;
    return true;
}
