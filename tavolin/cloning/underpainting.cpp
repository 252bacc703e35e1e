#include "tavolin/cloning/underpainting.h"

#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/cloning/colour_schemes.h"
#include "tavolin/cloning/photo_painting.h"
#include "tavolin/cloning/source_image.h"
#include "tavolin/cloning/underpainting_palette.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/view_rendering.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/effect_target.h"
#include "tavolin/effects/smart_blur.h"
#include "tavolin/effects/strength_map.h"
#include "tavolin/effects/tonal/adjust_colours.h"
#include "tavolin/effects/tonal/brightness_contrast.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/ui_conditions.h"

#include <algorithm>
#include <cmath>
#include <new>

namespace
{

constexpr EffectName underpainting_name = {341, 235, 400};

bool take_colours(EffectSurface& surface, const Underpainting& wanted)
{
    const ColourStatistics now =
        measure_colours(surface.Area(), [&](int v, int h, std::span<uint32_t> pixels) { surface.Read(v, h, pixels); });
    const ColourTransfer transfer(now, wanted.model ? measure_document(*wanted.model)
                                                    : in_colour_scheme(now, wanted.scheme));
    return change_pixels(surface, [&](uint32_t pixel) { return transfer.Of(pixel); });
}

bool adjust(EffectSurface& surface, const UnderpaintingValues& values)
{
    const auto fixed = [](double value) { return Fixed(std::lround(value * 65536)); };
    const auto exponent = [](double level) { return (std::trunc(level) - 50) / 50; };
    const ColourAdjustment colours = {fixed(values.hue), fixed(values.saturation), fixed(values.value)};
    const auto everywhere = int16_t(StrengthSource::Uniform);
    if (colours != ColourAdjustment{} && !adjust_colors(colours, everywhere)(surface))
        return false;
    const double brightness = exponent(values.brightness), contrast = exponent(values.contrast);
    const ToneTables tones(brightness_contrast_table(brightness, contrast));
    if ((brightness != 0 || contrast != 0) && !map_tones(tones)(surface))
        return false;
    const auto blur = float(values.smart_blur);
    return blur <= 0 || smart_blur(blur)(surface);
}

bool change_colours(EffectSurface& surface, const Underpainting& wanted)
{
    return ((wanted.scheme == 0 && !wanted.model) || take_colours(surface, wanted)) && adjust(surface, wanted.values);
}

// Where something is selected, that is the outline.
byte_area mask_of(const Underpainting& wanted, const EffectTarget& selected)
{
    const canvas& document = selected.Document();
    const Rect all = document.Whole();
    if (!document.selection_active)
        return mask_of_edge(all, wanted.edge, wanted.edge_amount);
    byte_area mask(all, 0);
    const Rect &area = selected.Area(),
               inside = common_rect(moved_rect(area, selected.Origin().h, selected.Origin().v), all);
    std::vector<uint8_t> unselected(size_t(std::max(rect_width(inside), 0)));
    for (int v = inside.top; v < inside.bottom; ++v) {
        selected.ReadUnselected(v - selected.Origin().v, inside.left - selected.Origin().h, unselected);
        std::ranges::transform(unselected, mask.Row(v) + inside.left, [](uint8_t part) { return uint8_t(255 - part); });
    }
    soften_edge(mask, wanted.edge_amount);
    return mask;
}

int hundredths(double value)
{
    return int(std::lround(value * 100));
}

} // namespace

bool UnderpaintingValues::operator==(const UnderpaintingValues& other) const
{
    using Value = double UnderpaintingValues::*;
    return std::ranges::all_of(
        std::initializer_list<Value>{&UnderpaintingValues::brightness, &UnderpaintingValues::contrast,
                                     &UnderpaintingValues::hue, &UnderpaintingValues::saturation,
                                     &UnderpaintingValues::value, &UnderpaintingValues::smart_blur},
        [&](Value value) { return hundredths(this->*value) == hundredths(other.*value); });
}

bool Underpainting::ChangesColours() const
{
    return scheme != 0 || model || !(values == UnderpaintingValues{});
}

bool Underpainting::FadesEdges() const
{
    return edge != FadedEdge::None && hundredths(edge_amount) > 0;
}

bool Underpainting::IsPending() const
{
    return document && document == current_document() && document->current_layer == layer && undo_marker() == step;
}

void Underpainting::Prepare(canvas& source) const
{
    constexpr int16_t out_of_memory = 11;
    if (!ChangesPicture())
        return;
    const busy_cursor busy;
    const EffectTarget whole(source, source, source.Whole());
    TargetSurface surface(whole);
    try {
        if (change_colours(surface, *this) && FadesEdges())
            fade_by_mask(mask_of(*this, whole), source.paper_color)(surface);
    } catch (const std::bad_alloc&) {
        show_alert_message(out_of_memory);
    }
}

void Underpainting::Refresh()
{
    if (paints_from_photographs()) {
        if (canvas* const painting = current_document(); painting && has_source_image(*painting)) {
            painting->BuildCloneDocument();
            painting->RefreshViewRect(painting->bounds); // tracing paper shows it
        }
        return;
    }
    const bool has_tried = IsPending();
    document = nullptr; // or the try would count as settled once its step goes
    if (has_tried)
        undo_last(true);
    if (model && std::ranges::find(open_documents(), model) == open_documents().end())
        model = nullptr;
    const std::optional<EffectTarget> selected = ChangesPicture() ? EffectTarget::Find() : std::nullopt;
    if (!selected || !selected->HasColours())
        return;
    const auto prepare = [&](EffectSurface& surface) { return change_colours(surface, *this); };
    bool done = false;
    if (FadesEdges()) {
        picture& pixels = selected->Pixels();
        const EffectTarget whole(selected->Document(), pixels, pixels.Whole());
        done = run_effect(
            underpainting_name,
            [&](EffectSurface& surface) {
                TargetSurface selected_part(*selected);
                const byte_area mask = mask_of(*this, *selected);
                return prepare(selected_part) && fade_by_mask(mask, selected->Document().paper_color)(surface);
            },
            whole);
        invalidate_picture_rect(&selected->Document(), nullptr);
    } else {
        done = run_effect(underpainting_name, prepare, *selected);
    }
    if (done && !selected->Document().undo_suspended) {
        document = &selected->Document();
        layer = document->current_layer;
        step = undo_marker();
    }
}

void Underpainting::Forget()
{
    *this = {};
    refresh_underpainting_controls();
}

void Underpainting::Commit()
{
    if (!paints_from_photographs())
        Forget();
}

void Underpainting::Revert()
{
    if (IsPending())
        undo_last(true);
    Forget();
    if (paints_from_photographs())
        Refresh();
}

void Underpainting::Settle()
{
    if (document && !IsPending())
        Forget();
}

Underpainting& get_underpainting()
{
    static Underpainting underpainting;
    return underpainting;
}

bool can_prepare_underpainting()
{
    const auto is = [](UiCondition condition) { return query_ui_condition(condition) == 1; };
    return is(kDocumentOpen) && query_ui_condition(kCanPaint) != 0 && !is(kSeveralLayers) && !is(kGroupSelected) &&
           !is(kChannelIsTarget) && !is(kLayerMaskIsTarget) && !is(kNotPlainLayer) && !is(kTransformTool);
}

void commit_underpainting()
{
    get_underpainting().Commit();
}

void revert_underpainting()
{
    get_underpainting().Revert();
}
