#include "tavolin/fills/fill_selection.h"

#include "bristlon/shared/fixed_math.h"
#include "platform/toolbox/port_graphics.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/dialog_slider.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/effects/effect_preview.h"
#include "tavolin/fills/fill_target.h"
#include "tavolin/fills/pouring.h"
#include "tavolin/materials/kept_materials.h"
#include "tavolin/materials/material_selectors.h"
#include "tavolin/scripts/settings_commands.h"

#include <algorithm>
#include <optional>

namespace
{

constexpr int16_t undo_name = 48;
double opacity = 1;

struct FilledArea {
    Rect area; // of the document
    FilledPart part;
};

FilledArea area_to_fill(canvas& document, const FillTarget& target)
{
    if (!picture_has_selection(&document))
        return {target.Place(), FilledPart::Everything};
    return {document.selection_is_rect ? document.op_rect : document.mask_bounds, FilledPart::Selected};
}

// --- Scripts

constexpr SettingsCommand filling = {"opac_fill_3", 145}, filling_3 = {"fill_3", 115};

std::vector<ScriptSetting> settings_of(int16_t& source, double& wanted_opacity)
{
    return {short_setting("with", source, {0, 255}), double_setting("opacity", wanted_opacity, {0, 1})};
}

void play_fill(int16_t source, double wanted_opacity)
{
    const FillSource before = fill_source();
    const double opacity_before = opacity;
    const bool known = source >= 0 && source <= int16_t(FillSource::Weave);
    set_fill_source(known ? FillSource(source) : FillSource::Colour);
    set_fill_opacity(wanted_opacity);
    fill_selection();
    set_fill_source(before);
    set_fill_opacity(opacity_before);
}

bool fill_command(const ScriptCall& call)
{
    int16_t source = 0;
    double wanted_opacity = 1;
    return run_settings_command(call, filling, fill_command, settings_of(source, wanted_opacity),
                                [&] { play_fill(source, wanted_opacity); });
}

bool fill_3_command(const ScriptCall& call)
{
    int16_t source = 0;
    return run_settings_command(call, filling_3, fill_3_command, {short_setting("with", source, {0, 255})},
                                [&] { play_fill(source, 1); });
}

// The oldest form may leave the source out.
bool first_fill_command(const ScriptCall& call)
{
    int16_t source = 0;
    return run_settings_command(call, {"fill", undo_name}, first_fill_command,
                                {short_setting("with", source, {0, 20}).MayBeMissing()}, [&] { play_fill(source, 1); });
}

const ScriptCommands commands = {fill_command, fill_3_command, first_fill_command};

// --- The dialog

class FillDialog : public CDialogHandler
{
public:
    FillDialog(canvas& document, const FillTarget& target)
        : CDialogHandler({.dialog = 222}),
          m_document(document),
          m_target(target),
          m_opacity(to_fixed(opacity)),
          m_selector(make_fill_selector())
    {
        if (!IsOpen())
            return;
        constexpr int16_t slider_titles = 2, opacity_title = 59;
        m_slider = std::make_unique<DialogSlider>(Dialog(), kOpacity, DialogSlider::Range{0, 0x10000, 656}, m_opacity,
                                                  slider_text_percent, indexed_text(slider_titles, opacity_title));
        m_slider->changed = [this] { ShowPreview(); };
        InstallUserItem(kMaterial);
        const Rect place = PlaceOf(kMaterial);
        m_selector->SetPlace({place.left, place.top, place.right, place.bottom});
        ShowSource();
        BeginPreview();
    }
    ~FillDialog() override { preview_end(); }

    double Opacity() const { return m_opacity / 65536.0; }

private:
    enum Item : int16_t { kFirstSource = 3, kLastSource = 6, kOpacity = 7, kPreview = 8, kMaterial = 9 };

    Rect PlaceOf(int16_t item) const
    {
        Rect place = {};
        GetDialogItem(Dialog(), item, nullptr, nullptr, &place);
        return place;
    }

    void BeginPreview()
    {
        InstallUserItem(kPreview);
        const Rect whole = m_target.Place();
        const Rect area = moved_rect(common_rect(area_to_fill(m_document, m_target).area, whole), -whole.left,
                                     -whole.top); // previews count in the target's own places
        EffectPreview preview = {Dialog(), PlaceOf(kPreview), &m_document, &m_target.Pixels(), area, false};
        if (m_target.IsMask())
            preview.read = [this](int v, int h, std::span<uint32_t> pixels) {
                m_target.Read(v, h, int(pixels.size()), pixels.data());
            };
        preview_begin(preview);
    }

    void ShowPreview()
    {
        const BusyCursor busy;
        const FilledArea filled = area_to_fill(m_document, m_target);
        const PreviewPixels work = preview_compute();
        Pouring pouring(m_document, m_target, filled.area, filled.part, Opacity());
        if (work.pixels && pouring.Prepare(fill_source()))
            for (int row = work.area.top; row < work.area.bottom; ++row)
                pouring.Cover(row, work.area.left, rect_width(work.area),
                              work.pixels + ptrdiff_t(row - work.area.top) * work.width);
        preview_show();
    }

    void ShowSource()
    {
        for (int16_t item = kFirstSource; item <= kLastSource; ++item)
            SetControlValue(item, item - kFirstSource == int16_t(fill_source()));
    }

    void ShowMaterial()
    {
        PortGraphics graphics(*Dialog());
        m_selector->Draw(graphics);
    }

    void DrawItem(int16_t item) override { item == kPreview ? ShowPreview() : ShowMaterial(); }

    Request ItemHit(int16_t item, const EventRecord& event) override
    {
        Point place = event.where;
        GlobalToLocal(&place);
        if (item == kPreview)
            preview_track_drag(event);
        else if (item == kOpacity)
            m_slider->TrackClick(place);
        else if (item == kMaterial)
            m_selector->Click(event);
        else
            choose_fill_source(FillSource(item - kFirstSource));
        if (item != kPreview && item != kOpacity) {
            ShowSource();
            ShowMaterial();
            ShowPreview();
        }
        return Request::GoOn;
    }

    canvas& m_document;
    const FillTarget& m_target;
    Fixed m_opacity;
    const std::unique_ptr<PaletteItem> m_selector;
    std::unique_ptr<DialogSlider> m_slider;
};

void pour_over(canvas& document, FillTarget& target)
{
    const BusyCursor busy;
    const FilledArea filled = area_to_fill(document, target);
    Pouring pouring(document, target, filled.area, filled.part, opacity);
    if (is_empty_rect(pouring.Area()) || !pouring.Prepare(fill_source()))
        return;
    pouring.CoverAll(target, undo_name);
    auto source = int16_t(fill_source());
    record_settings(filling, settings_of(source, opacity));
}

} // namespace

double fill_opacity()
{
    return opacity;
}

void set_fill_opacity(double wanted)
{
    opacity = std::clamp(wanted, 0.0, 1.0);
}

void fill_selection()
{
    canvas* const document = current_document();
    if (const std::unique_ptr<FillTarget> target = document ? find_fill_target(*document) : nullptr)
        pour_over(*document, *target);
}

void fill_selection_command()
{
    canvas* const document = current_document();
    const std::unique_ptr<FillTarget> target = document ? find_fill_target(*document) : nullptr;
    if (!target || refuse_empty_layer(*target))
        return;
    const FillMaterials before;
    {
        FillDialog dialog(*document, *target);
        if (!dialog.IsOpen() || !dialog.RunModal())
            return before.BringBack();
        set_fill_opacity(dialog.Opacity());
    }
    pour_over(*document, *target);
}
