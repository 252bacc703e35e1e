#include "tavolin/io/formats/gif_dialogs.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/dialog_slider.h"
#include "tavolin/base/files/gif_options.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/item_numbers.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/selection.h"
#include "tavolin/io/formats/file_preview_controls.h"
#include "tavolin/io/formats/image_maps.h"

#include <algorithm>
#include <memory>
#include <optional>

namespace
{

constexpr int16_t dialog_id = 194;
constexpr int16_t titles = 2, threshold_title = 116;
constexpr int64_t largest_preview = 7500000; // pixels
constexpr int16_t whole_text = 32767;

enum Item : int16_t {
    kPreview = 3,
    kFirstCount = 4, // 4 colours, 8, 16, ... 256
    kColourSet = 11,
    kNearest = 12,
    kDither = 13,
    kTransparent = 14,
    kOnGrey = 15,
    kOnAdditional = 16,
    kThreshold = 17,
    kInterlaced = 18,
    kFirstMap = 19, // three image maps
    kDelayTitle = 22,
    kDelay = 23,
    kDelayUnit = 24,
    kFirstDisposal = 25, // four
    kLoop = 29,
    kLoopCount = 30,
    kLoopUnit = 31,
};

class GifDialog : public CDialogHandler
{
public:
    GifDialog(canvas& document, const GifExportOptions& start, bool animated)
        : CDialogHandler({.dialog = dialog_id}), options(start), maps(chosen_image_maps()), m_animated(animated)
    {
        if (!IsOpen())
            return;
        const bool may_be_transparent = animated || picture_has_selection(&document);
        options.transparent = options.transparent && may_be_transparent;
        EnableControl(kTransparent, may_be_transparent);
        TNxStringUTF8 title;
        get_ind_string_utf8(title, titles, threshold_title);
        m_slider = std::make_unique<DialogSlider>(Dialog(), kThreshold, DialogSlider::Range{0, 0x10000, 0x100},
                                                  m_threshold, slider_text_percent, title.GetUTF8());
        m_slider->changed = [this] {
            options.least_protected = uint8_t(std::clamp(m_threshold >> 8, 1, 255));
            UpdatePreview();
        };
        for (int16_t item = kFirstMap; item <= kLoopUnit; item++)
            if (animated == (item < kDelayTitle))
                HideItem(item);
        InstallUserItem(kPreview);
        if (animated || int64_t(document.height) * document.width < largest_preview)
            m_preview = std::make_unique<CGIFPreviewCtrl>(Dialog(), kPreview, document);
        SetItemNumber(kDelay, options.timing.delay);
        SetItemNumber(kLoopCount, options.loop_count);
        ShowControls();
        UpdatePreview();
    }

    GifExportOptions options;
    ImageMapKinds maps;

private:
    bool* MapAt(int16_t item)
    {
        bool* const kinds[] = {&maps.ncsa, &maps.cern, &maps.client_side};
        return kinds[item - kFirstMap];
    }

    void ShowControls()
    {
        const auto show = [this](int16_t item, bool on) { SetControlValue(item, on); };
        for (int16_t item = kFirstCount; item < kColourSet; item++)
            show(item, !options.use_colour_set && options.bits == item - kFirstCount + 2);
        show(kColourSet, options.use_colour_set);
        show(kNearest, !options.dither);
        show(kDither, options.dither);
        show(kTransparent, options.transparent);
        show(kOnGrey, options.grey_background);
        show(kOnAdditional, !options.grey_background);
        for (const int16_t item : {kOnGrey, kOnAdditional})
            EnableControl(item, options.transparent);
        m_slider->Enable(options.transparent);
        show(kInterlaced, options.interlaced);
        for (int16_t item = kFirstMap; item < kDelayTitle; item++)
            show(item, *MapAt(item));
        for (int16_t item = kFirstDisposal; item < kLoop; item++)
            show(item, options.timing.disposal == item - kFirstDisposal);
        show(kLoop, options.loop);
    }

    void UpdatePreview()
    {
        if (m_preview)
            m_preview->SetOptions(options);
    }

    void DrawItem(int16_t) override
    {
        if (m_preview)
            m_preview->Draw();
    }

    Request ItemHit(int16_t item, const EventRecord& event) override
    {
        if (item == kPreview) {
            if (m_preview)
                m_preview->HandleMouseDown(event);
        } else if (item == kThreshold)
            m_slider->TrackClick(LocalPlace(event));
        else if (item == kDelayTitle)
            SelectDialogItemText(Dialog(), kDelay, 0, whole_text);
        else if (ChangeLook(item)) {
            ShowControls();
            UpdatePreview();
        } else {
            ChangeOther(item);
            ShowControls();
        }
        return Request::GoOn;
    }

    Point LocalPlace(const EventRecord& event) const
    {
        Point place = event.where;
        GlobalToLocal(&place);
        return place;
    }

    // What the preview shows.
    bool ChangeLook(int16_t item)
    {
        if (item >= kFirstCount && item <= kColourSet) {
            options.use_colour_set = item == kColourSet;
            if (!options.use_colour_set)
                options.bits = item - kFirstCount + 2;
        } else if (item == kNearest || item == kDither)
            options.dither = item == kDither;
        else if (item == kTransparent)
            options.transparent = !options.transparent;
        else if (item == kOnGrey || item == kOnAdditional)
            options.grey_background = item == kOnGrey;
        else
            return false;
        return true;
    }

    void ChangeOther(int16_t item)
    {
        if (item == kInterlaced)
            options.interlaced = !options.interlaced;
        else if (item >= kFirstMap && item < kDelayTitle)
            *MapAt(item) = !*MapAt(item);
        else if (item >= kFirstDisposal && item < kLoop)
            options.timing.disposal = item - kFirstDisposal;
        else if (item == kLoop) {
            options.loop = !options.loop;
            if (options.loop)
                SelectDialogItemText(Dialog(), kLoopCount, 0, whole_text);
        }
    }

    bool ReadNumber(int16_t item, int& number)
    {
        int16_t value = 0;
        if (!get_item_short(ItemHandle(item), &value, 0, 32767)) {
            SelectDialogItemText(Dialog(), item, 0, whole_text);
            return false;
        }
        number = value;
        return true;
    }

    bool Accept() override
    {
        if (!m_animated)
            return true;
        if (!ReadNumber(kDelay, options.timing.delay))
            return false;
        if (options.loop)
            return ReadNumber(kLoopCount, options.loop_count);
        options.loop_count = 0;
        return true;
    }

    const bool m_animated;
    Fixed m_threshold = options.least_protected * 0x101;
    std::unique_ptr<DialogSlider> m_slider;
    std::unique_ptr<CGIFPreviewCtrl> m_preview;
};

// Shows only; any click ends it.
class GifPreviewDialog : public CDialogHandler
{
public:
    GifPreviewDialog(canvas& document, const GifExportOptions& options) : CDialogHandler({.dialog = 195})
    {
        if (!IsOpen())
            return;
        InstallUserItem(kPicture);
        m_preview.emplace(Dialog(), kPicture, document);
        m_preview->SetOptions(options);
    }

private:
    static constexpr int16_t kPicture = 2;

    void DrawItem(int16_t) override { m_preview->Draw(); }
    Request ItemHit(int16_t, const EventRecord&) override { return Request::Accept; }

    std::optional<CGIFPreviewCtrl> m_preview;
};

bool ask_for_options(canvas& document, GifExportOptions& options, bool animated)
{
    GifDialog dialog(document, options, animated);
    if (!dialog.RunModal())
        return false;
    options = dialog.options;
    chosen_image_maps() = dialog.maps;
    return true;
}

} // namespace

bool gif_options_dialog(canvas& document, GifExportOptions& options)
{
    return ask_for_options(document, options, false);
}

bool gif_animation_options_dialog(canvas& document, GifExportOptions& options)
{
    return ask_for_options(document, options, true);
}

void gif_preview_dialog(canvas& document, const GifExportOptions& options)
{
    GifPreviewDialog dialog(document, options);
    dialog.RunModal();
}
