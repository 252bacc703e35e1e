#include "tavolin/io/print/print_options.h"

#include "tavolin/base/content/features.h"
#include "tavolin/base/dialogs/dialog_handler.h"

namespace
{

class OptionsDialog : public CDialogHandler
{
public:
    explicit OptionsDialog(PrintOptions& options) : CDialogHandler({.dialog = dialog_id}), options_(options)
    {
        if (IsOpen())
            Show();
    }

private:
    static constexpr int16_t dialog_id = 1630;
    enum Item : int16_t { kFirstMode = 3, kLastMode = 6, kFits = 7, kGrey = 8 };

    void Show()
    {
        for (int16_t item = kFirstMode; item <= kLastMode; item++)
            SetControlValue(item, item - kFirstMode + 1 == int16_t(options_.mode));
        SetControlValue(kFits, options_.fits_page);
        SetControlValue(kGrey, options_.grey);
        EnableControl(kGrey, options_.mode == PrintMode::Picture);
    }

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item >= kFirstMode && item <= kLastMode)
            options_.mode = PrintMode(item - kFirstMode + 1);
        if (item == kFits)
            options_.fits_page = !options_.fits_page;
        if (item == kGrey)
            options_.grey = !options_.grey;
        Show();
        return Request::GoOn;
    }

    PrintOptions& options_;
};

} // namespace

PrintOptions& print_options()
{
    static PrintOptions options;
    return options;
}

bool choose_print_options()
{
    PrintOptions chosen = print_options();
    if (feature_enabled("Consumer-Print-Workflow")) {
        chosen.mode = PrintMode::Picture;
        chosen.fits_page = true;
    } else {
        OptionsDialog dialog(chosen);
        if (!dialog.IsOpen() || !dialog.RunModal())
            return false;
    }
    print_options() = chosen;
    return true;
}
