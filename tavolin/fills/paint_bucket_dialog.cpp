#include "tavolin/fills/paint_bucket.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/port_graphics.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/dialog_slider.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/scripts/script_commands.h"

namespace
{

class BucketOptionsDialog : public CDialogHandler
{
public:
    BucketOptionsDialog() : CDialogHandler({.dialog = 121}), options(bucket_options())
    {
        if (!IsOpen())
            return;
        InstallUserItem(kColour);
        m_colour = options.kept_colour.value_or(current_colors().main.rgb);
        SetControlValue(kKeepColour, options.kept_colour.has_value());
        SetControlValue(kBetweenLines, options.between_lines);
        m_threshold = std::make_unique<DialogSlider>(Dialog(), kThreshold, DialogSlider::Range{0, 0x10000, 656},
                                                     options.line_threshold, slider_text_percent, slider_title());
        m_threshold->Enable(options.between_lines);
    }

    BucketOptions options;

private:
    enum Item : int16_t { kThreshold = 3, kColour = 4, kTakeColour = 5, kKeepColour = 6, kBetweenLines = 7 };

    static std::string slider_title()
    {
        constexpr int16_t slider_titles = 2, mask_threshold = 75;
        return indexed_text(slider_titles, mask_threshold);
    }

    void DrawItem(int16_t) override
    {
        Rect place = {};
        GetDialogItem(Dialog(), kColour, nullptr, nullptr, &place);
        const RECT box = {place.left, place.top, place.right, place.bottom};
        PortGraphics graphics(*Dialog());
        graphics.FillRect(box, 0xFF000000 | m_colour);
        graphics.FrameRect(box, theme::border);
    }

    Request ItemHit(int16_t item, const EventRecord& event) override
    {
        Point place = event.where;
        GlobalToLocal(&place);
        if (item == kThreshold)
            m_threshold->TrackClick(place);
        if (item == kTakeColour) {
            m_colour = current_colors().main.rgb;
            DrawItem(kColour);
        }
        if (item == kTakeColour || item == kKeepColour)
            SetControlValue(kKeepColour, item == kTakeColour || !GetControlValue(kKeepColour));
        if (item == kBetweenLines) {
            SetControlValue(kBetweenLines, options.between_lines = !options.between_lines);
            m_threshold->Enable(options.between_lines);
        }
        return Request::GoOn;
    }

    bool Accept() override
    {
        options.kept_colour = GetControlValue(kKeepColour) ? std::optional(m_colour & 0xFFFFFF) : std::nullopt;
        return true;
    }

    uint32_t m_colour = 0;
    std::unique_ptr<DialogSlider> m_threshold;
};

} // namespace

void paint_bucket_options_dialog()
{
    constexpr uint16_t threshold_control = 50;
    BucketOptionsDialog dialog;
    if (!dialog.IsOpen() || !dialog.RunModal())
        return;
    set_bucket_options(dialog.options);
    record_control_long(threshold_control, dialog.options.line_threshold);
}
