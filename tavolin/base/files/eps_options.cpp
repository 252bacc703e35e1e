#include "tavolin/base/files/eps_options.h"

#include "tavolin/base/dialogs/dialog_handler.h"

namespace
{

constexpr bool EpsExportOptions::*const fields[] = {
    &EpsExportOptions::hexadecimal, &EpsExportOptions::without_extensions,
    &EpsExportOptions::spare,       &EpsExportOptions::white_where_clear,
    &EpsExportOptions::composite,   &EpsExportOptions::colour_composite,
    &EpsExportOptions::spare2,
};

class EpsDialog : public CDialogHandler
{
public:
    explicit EpsDialog(EpsExportOptions& options) : CDialogHandler({.dialog = dialog_id}), m_options(options)
    {
        if (IsOpen())
            Show();
    }

private:
    static constexpr int16_t dialog_id = 79;
    enum Item : int16_t { kHexadecimal = 3, kNoComposite, kGrey, kColour };

    void Show()
    {
        SetControlValue(kHexadecimal, m_options.hexadecimal);
        SetControlValue(kNoComposite, !m_options.composite);
        SetControlValue(kGrey, m_options.composite && !m_options.colour_composite);
        SetControlValue(kColour, m_options.composite && m_options.colour_composite);
    }

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item == kHexadecimal)
            m_options.hexadecimal = !m_options.hexadecimal;
        if (item >= kNoComposite && item <= kColour) {
            m_options.composite = item != kNoComposite;
            m_options.colour_composite = item == kColour;
        }
        Show();
        return Request::GoOn;
    }

    EpsExportOptions& m_options;
};

} // namespace

int16_t EpsExportOptions::Flags() const
{
    int16_t flags = 0;
    for (int bit = 0; bool EpsExportOptions::*const field : fields)
        flags = int16_t(flags | (this->*field) << bit++);
    return flags;
}

void EpsExportOptions::TakeFlags(int16_t flags)
{
    for (int bit = 0; bool EpsExportOptions::*const field : fields)
        this->*field = flags >> bit++ & 1;
}

EpsExportOptions& eps_options()
{
    static EpsExportOptions options;
    return options;
}

bool eps_options_dialog()
{
    EpsExportOptions chosen = eps_options();
    EpsDialog dialog(chosen);
    if (!dialog.IsOpen() || !dialog.RunModal())
        return false;
    eps_options() = chosen;
    return true;
}
