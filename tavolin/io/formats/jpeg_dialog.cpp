#include "bristlon/shared/fixed_math.h"
#include "nxcore/strings/wide_string.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/dialog_slider.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/document/canvas.h"
#include "tavolin/io/formats/file_preview_controls.h"
#include "tavolin/io/formats/image_maps.h"
#include "tavolin/io/formats/jpeg_options.h"

#include <algorithm>
#include <optional>

namespace
{

constexpr int16_t dialog_id = 196;
constexpr int16_t titles = 2, quality_title = 150, smoothing_title = 151;
constexpr DialogSlider::Range whole_range = {0, 0x10000, 0x10000 / 100};

enum Item : int16_t {
    kFirstPreset = 3,
    kQuality = 7,
    kSmoothing = 8,
    kProgressive = 9,
    kFirstMap = 10, // three image maps
    kPreview = 15,
};

constexpr float presets[] = {1.0f, 0.8f, 0.65f, 0.25f}; // from the best
constexpr int16_t after_presets = kFirstPreset + std::size(presets);

class JpegDialog : public CDialogHandler
{
public:
    JpegDialog(canvas& document, const JpegSettings& start)
        : CDialogHandler({.dialog = dialog_id}),
          settings(start),
          maps(chosen_image_maps()),
          m_quality(to_fixed(start.quality)),
          m_smoothing(to_fixed(start.smoothing))
    {
        if (!IsOpen())
            return;
        AddSlider(m_quality_slider, kQuality, m_quality, quality_title);
        AddSlider(m_smoothing_slider, kSmoothing, m_smoothing, smoothing_title);
        InstallUserItem(kPreview);
        m_preview.emplace(Dialog(), kPreview, document);
        ShowControls();
        TakeSliders();
    }

    JpegSettings settings;
    ImageMapKinds maps;

private:
    void AddSlider(std::optional<DialogSlider>& slider, int16_t item, Fixed& value, int16_t title_item)
    {
        TNxStringUTF8 title;
        get_ind_string_utf8(title, titles, title_item);
        slider.emplace(Dialog(), item, whole_range, value, slider_text_percent, title.GetUTF8());
        slider->changed = [this] {
            ShowControls();
            TakeSliders();
        };
    }

    void TakeSliders()
    {
        settings.quality = float(m_quality) / 65536;
        settings.smoothing = float(m_smoothing) / 65536;
        m_preview->SetOptions(settings);
    }

    // The least that is as good as the slider.
    size_t NearestPreset() const
    {
        size_t nearest = 0;
        while (nearest + 1 < std::size(presets) && to_fixed(presets[nearest + 1]) >= m_quality)
            nearest++;
        return nearest;
    }

    bool& SwitchAt(int16_t item)
    {
        bool* const switches[] = {&settings.progressive, &maps.ncsa, &maps.cern, &maps.client_side};
        return *switches[item - kProgressive];
    }

    void ShowControls()
    {
        for (int16_t item = kFirstPreset; item < after_presets; item++)
            SetControlValue(item, NearestPreset() == size_t(item - kFirstPreset));
        for (int16_t item = kProgressive; item < kFirstMap + 3; item++)
            SetControlValue(item, SwitchAt(item));
    }

    void DrawItem(int16_t) override { m_preview->Draw(); }

    Request ItemHit(int16_t item, const EventRecord& event) override
    {
        Point place = event.where;
        GlobalToLocal(&place);
        if (item == kPreview)
            m_preview->HandleMouseDown(event);
        else if (item == kQuality)
            m_quality_slider->TrackClick(place);
        else if (item == kSmoothing)
            m_smoothing_slider->TrackClick(place);
        else if (item >= kProgressive && item < kFirstMap + 3) {
            SwitchAt(item) = !SwitchAt(item);
            ShowControls();
        } else if (item >= kFirstPreset && item < after_presets && NearestPreset() != size_t(item - kFirstPreset)) {
            m_quality_slider->SetValue(to_fixed(presets[item - kFirstPreset]));
            ShowControls();
            TakeSliders();
        }
        return Request::GoOn;
    }

    Fixed m_quality, m_smoothing;
    std::optional<DialogSlider> m_quality_slider, m_smoothing_slider;
    std::optional<CJPEGPreviewCtrl> m_preview;
};

} // namespace

bool jpeg_options_dialog(canvas& document, JpegSettings& settings)
{
    JpegDialog dialog(document, settings);
    if (!dialog.RunModal())
        return false;
    settings = dialog.settings;
    chosen_image_maps() = dialog.maps;
    return true;
}
