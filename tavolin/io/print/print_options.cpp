#include "tavolin/io/print/print_options.h"

#include "tavolin/base/content/features.h"
#include "tavolin/base/dialogs/dialog_handler.h"

namespace
{

class OptionsDialog : public CDialogHandler
{
public:
    explicit OptionsDialog(PrintOptions& options) : CDialogHandler({.dialog = dialog_id}), m_options(options)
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
            SetControlValue(item, item - kFirstMode + 1 == int16_t(m_options.mode));
        SetControlValue(kFits, m_options.fits_page);
        SetControlValue(kGrey, m_options.grey);
        EnableControl(kGrey, m_options.mode == PrintMode::Picture);
    }

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item >= kFirstMode && item <= kLastMode)
            m_options.mode = PrintMode(item - kFirstMode + 1);
        if (item == kFits)
            m_options.fits_page = !m_options.fits_page;
        if (item == kGrey)
            m_options.grey = !m_options.grey;
        Show();
        return Request::GoOn;
    }

    PrintOptions& m_options;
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
