#include "tavolin/effects/fade.h"

#include "bristlon/wet/digital_wet.h"
#include "nxcore/memory/thread_errors.h"
#include "riplib/picture_database.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/pixels/colour_blending.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/thumbnail_cache.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/layers/wet/liquid_ink_layer.h"
#include "tavolin/layers/wet/packed_density.h"
#include "tavolin/layers/wet/water_color_layer.h"
#include "tavolin/scripts/settings_commands.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_stack_entry.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <optional>

namespace
{

constexpr SettingsCommand record = {"fade", 36, ScriptNeeds::Picture | ScriptNeeds::SomethingToUndo};

std::vector<ScriptSetting> settings_of(int16_t& percent)
{
    return {short_setting("", percent, {0, 100})};
}

Rect undone_rect(const IPictureDatabase* before)
{
    return before ? before->GetUndoneRect() : Rect{};
}

// What the step changed of its picture: pixels, or paint that lies on them still wet.
Rect changed_rect(const undo_stack_entry& step)
{
    const UndoTwins before = step.pixels->Twins();
    return common_rect(united_areas(undone_rect(before.pixels), undone_rect(before.wet)), step.target->Whole());
}

// The last change, when it only painted, on a single picture that still has its size and is not locked.
undo_stack_entry* faded_step()
{
    canvas* const document = current_document();
    undo_stack_entry* const step = document ? newest_undo_entry(document) : nullptr;
    const bool fits = step && step->kind == UndoKind::Pixels && step->pixels && !step->pixels->IsMask() &&
                      step->pixels->HasSizeOfPicture() && !step->ChangesOtherPictures();
    if (!fits || (step->target != document && layer_is_locked(*step->target)))
        return nullptr;
    return is_empty_rect(changed_rect(*step)) ? nullptr : step; // a stroke beside the picture
}

// The step that the dialog began with. Layers may be made and deleted while it is open, which pushes steps out.
class PreviewedStep
{
public:
    explicit PreviewedStep(const undo_stack_entry& step)
        : m_document(*step.document), m_target(*step.target), m_serial(step.serial)
    {
    }

    // Null: it is gone, its layer is, or that has been painted on since.
    undo_stack_entry* Find() const
    {
        return TargetExists() ? FindIn(m_document.history.undo).value_or(nullptr) : nullptr;
    }

private:
    bool TargetExists() const
    {
        bool exists = &m_target == &m_document;
        for_each_layer_in(m_document, [&](cruiser& object) { exists = exists || &object == &m_target; });
        return exists;
    }

    // Nothing: the search goes on with older steps.
    std::optional<undo_stack_entry*> FindIn(const UndoQueue& steps) const
    {
        for (const auto& any : steps) {
            if (const auto* const group = dynamic_cast<const group_undo_stack_entry*>(any.get())) {
                if (const auto found = FindIn(group->members))
                    return found;
            } else if (auto* const step = dynamic_cast<undo_stack_entry*>(any.get())) {
                if (step->serial == m_serial)
                    return step;
                if (step->pixels && step->target == &m_target)
                    return nullptr;
            }
        }
        return {};
    }

    canvas& m_document;
    const picture& m_target;
    const uint64_t m_serial;
};

// --- Words as they are now, moved towards what they were; weights are parts of 65536.
using Blend = uint32_t (*)(uint32_t now, uint32_t before, uint16_t weight);

uint32_t blend_colour(uint32_t now, uint32_t before, uint16_t weight)
{
    return (now & 0xFF000000) | blend_pixels(now, before, weight);
}

uint32_t blend_density(uint32_t now, uint32_t before, uint16_t weight)
{
    const PackedDensity from(now), to(before);
    const auto between = [weight](uint32_t a, uint32_t b) {
        return uint32_t(int(a) + (((int(b) - int(a)) * weight + 0x8000) >> 16));
    };
    PackedDensity mixed;
    mixed.red = between(from.red, to.red);
    mixed.green = between(from.green, to.green);
    mixed.blue = between(from.blue, to.blue);
    return mixed.Word();
}

uint32_t blend_height(uint32_t now, uint32_t before, uint16_t weight)
{
    return uint32_t(int64_t(now) + (((int64_t(before) - int64_t(now)) * weight + 0x8000) >> 16));
}

uint32_t blend_float(uint32_t now, uint32_t before, uint16_t weight)
{
    const auto from = std::bit_cast<float>(now), to = std::bit_cast<float>(before);
    return std::bit_cast<uint32_t>(from + (to - from) * (float(weight) / 65535));
}

// What a picture keeps its paint in, and what the step saved of that.
struct Plane {
    picture_database PictureRecord::*paint;
    IPictureDatabase* before;
    Blend blend;
};

std::vector<Plane> planes_of(const undo_stack_entry& step)
{
    const UndoTwins before = step.pixels->Twins();
    if (dynamic_cast<const water_color_layer*>(step.target))
        return {{&PictureRecord::depth_plane, before.depth, blend_density},
                {&PictureRecord::digital_wet_plane, before.wet, blend_density}, // what is still wet
                {&PictureRecord::wet_plane, before.second, blend_float}};
    if (dynamic_cast<const liquid_ink_layer*>(step.target))
        return {{&PictureRecord::depth_plane, before.depth, blend_float}};
    return {{&PictureRecord::pixels, before.pixels, step.target == step.document ? blend_colour : mix_layer_pixels},
            {&PictureRecord::depth_plane, before.depth, blend_height}};
}

void fade_tile(const picture_database& paint, const Plane& plane, int column, int row, uint16_t weight)
{
    const LockedTile now(*database_ref_get(paint), column, row, true);
    const LockedTile before(*plane.before, column, row, false);
    if (now && before)
        std::transform(now->GetData(), now->GetData() + tile_words, before->GetData(), now->GetData(),
                       [&](uint32_t a, uint32_t b) { return plane.blend(a, b, weight); });
}

void fade_plane(const picture& target, const Plane& plane, uint16_t weight)
{
    const picture_database& paint = target.*plane.paint;
    if (!plane.before || !database_ref_is_valid(paint))
        return;
    const int columns = plane.before->GetXTiles(), rows = plane.before->GetYTiles();
    for (int row = 0; row < rows; ++row) {
        progress_update(float(row) / float(rows), false);
        ThreadErrors errors;
#pragma omp parallel for schedule(dynamic)
        for (int column = 0; column < columns; ++column)
            errors.Try([&] {
                if (plane.before->GetTileControl(row * columns + column)->IsUndone())
                    fade_tile(paint, plane, column, row, weight);
            });
        errors.Rethrow();
    }
}

// --- Rows of the same, for the preview and where planes depend on each other.

using Words = std::vector<uint32_t>;

Words read_now(const picture_database& paint, int v, int h, int count)
{
    Words words(static_cast<size_t>(count));
    paint->pb_get(v, h, count, words.data());
    return words;
}

Words read_before(const picture_database& paint, const IPictureDatabase* before, int v, int h, int count)
{
    if (!before)
        return read_now(paint, v, h, count);
    Words words(static_cast<size_t>(count));
    before->pb_get_combined(database_ref_get(paint), v, h, count, words.data());
    return words;
}

Words faded_row(const picture& target, const Plane& plane, int v, int h, int count, uint16_t weight)
{
    Words row = read_now(target.*plane.paint, v, h, count);
    std::ranges::transform(row, read_before(target.*plane.paint, plane.before, v, h, count), row.begin(),
                           [&](uint32_t a, uint32_t b) { return plane.blend(a, b, weight); });
    return row;
}

// Each colour counts as much as there was ink of it.
Words faded_ink_colours(const liquid_ink_layer& ink, const UndoTwins& before, int v, int h, int count, uint16_t weight)
{
    Words colours = read_now(ink.InkColour(), v, h, count);
    const Words old_colours = read_before(ink.InkColour(), before.second, v, h, count);
    const Words amounts = read_now(ink.Ink(), v, h, count);
    const Words old_amounts = read_before(ink.Ink(), before.depth, v, h, count);
    const auto ink_in = [](uint32_t amount) { return std::max(std::bit_cast<float>(amount) + 0.5f, 0.0f); };
    for (size_t i = 0; i < colours.size(); ++i) {
        const float from_now = float(0xFFFF - weight) * ink_in(amounts[i]), from_old = weight * ink_in(old_amounts[i]);
        const float sum = from_now + from_old;
        colours[i] = blend_colour(colours[i], old_colours[i], sum > 0 ? uint16_t(0xFFFF * from_old / sum) : weight);
    }
    return colours;
}

void fade_ink_colours(const liquid_ink_layer& ink, const UndoTwins& before, uint16_t weight)
{
    const Rect area = common_rect(united_areas(undone_rect(before.depth), undone_rect(before.second)), ink.Whole());
    for (int v = area.top; v < area.bottom && area.left < area.right; ++v) {
        const Words colours = faded_ink_colours(ink, before, v, area.left, rect_width(area), weight);
        ink.InkColour()->pb_put(v, area.left, int(colours.size()), colours.data());
    }
}

// Digital watercolour: a dry cell is as white paint.
uint32_t blend_wet(uint32_t now, uint32_t before, uint16_t weight)
{
    constexpr uint32_t white = 0xFFFFFF, colour_bits = 0xFFFFFF;
    if (now == before)
        return now;
    const uint32_t nearer = weight < 0x8000 ? now : before, kind = now && before ? nearer : now | before;
    const uint32_t colour = blend_pixels(now ? now : white, before ? before : white, weight) & colour_bits;
    return colour == white ? 0 : (kind & ~colour_bits) | colour;
}

void lay_wet(const picture& target, const Words& wet, Words& pixels)
{
    const auto lay = target.is_canvas ? DigitalWet::ApplyWetPaint : DigitalWet::ApplyWetPaintLayer;
    lay(pixels.data(), wet.data(), int32_t(wet.size()), wet_fringe());
}

struct Painting {
    Words pixels, wet;
};

// Of a plain picture with wet paint. What the step has dried stays so, and counts as it was seen.
Painting faded_painting(const undo_stack_entry& step, int v, int h, int count, uint16_t weight)
{
    const picture& target = *step.target;
    const UndoTwins before = step.pixels->Twins();
    const bool dries = !is_empty_rect(undone_rect(before.pixels));
    Painting faded = {read_now(target.pixels, v, h, count), read_now(target.digital_wet_plane, v, h, count)};
    Painting old = {read_before(target.pixels, before.pixels, v, h, count),
                    read_before(target.digital_wet_plane, before.wet, v, h, count)};
    if (dries) {
        Words dried(old.wet.size());
        for (size_t i = 0; i < dried.size(); ++i)
            if (!faded.wet[i])
                std::swap(dried[i], old.wet[i]);
        lay_wet(target, dried, old.pixels);
    }
    const Blend blend = planes_of(step).front().blend;
    for (size_t i = 0; i < faded.pixels.size(); ++i) {
        faded.pixels[i] = blend(faded.pixels[i], old.pixels[i], weight);
        faded.wet[i] = blend_wet(faded.wet[i], old.wet[i], weight);
    }
    return faded;
}

bool has_wet_digital(const picture& target)
{
    return target.digital_wet && database_ref_is_valid(target.digital_wet_plane);
}

Words faded_look(const undo_stack_entry& step, int v, int h, int count, uint16_t weight)
{
    if (!has_wet_digital(*step.target))
        return faded_row(*step.target, planes_of(step).front(), v, h, count, weight);
    Painting faded = faded_painting(step, v, h, count, weight);
    lay_wet(*step.target, faded.wet, faded.pixels);
    return faded.pixels;
}

void fade_painting(const undo_stack_entry& step, uint16_t weight)
{
    picture& target = *step.target;
    const Rect area = changed_rect(step);
    for (int v = area.top; v < area.bottom; ++v) {
        const Painting faded = faded_painting(step, v, area.left, rect_width(area), weight);
        target.pixels->pb_put(v, area.left, int(faded.pixels.size()), faded.pixels.data());
        target.digital_wet_plane->pb_put(v, area.left, int(faded.wet.size()), faded.wet.data());
    }
    target.digital_wet->SetWetRect(&target);
}

void render_medium(picture& target, const Rect* area = nullptr)
{
    if (auto* const water = dynamic_cast<water_color_layer*>(&target))
        water->RenderDensity(area, false);
    else if (auto* const ink = dynamic_cast<liquid_ink_layer*>(&target))
        ink->RenderRect(area);
}

// Ink and watercolour show only once they are rendered: here on a layer of their own, which holds no more than an area
// of the target needs. Null for other pictures, or without memory.
OwnedCruiser<layer> faded_medium(const undo_stack_entry& step, const Rect& area, uint16_t weight)
{
    const picture& target = *step.target;
    const auto* const ink = dynamic_cast<const liquid_ink_layer*>(&target);
    if (!ink && !dynamic_cast<const water_color_layer*>(&target))
        return {};
    const Rect place = moved_rect(area, target.origin_h, target.origin_v);
    OwnedCruiser<layer> made(ink ? new_liquid_ink_layer_for_rect(step.document, &place)
                                 : new_water_color_layer(step.document, &place));
    if (!made)
        return {};
    made->CopyMedium(static_cast<const layer&>(target), 0, 0);
    const int dh = target.origin_h - made->origin_h, dv = target.origin_v - made->origin_v;
    const Rect needed = common_rect(with_margin(area, 1), target.Whole());
    const auto put = [&](picture_database PictureRecord::*plane, int v, const Words& row) {
        ((*made).*plane)->pb_put(v + dv, needed.left + dh, int(row.size()), row.data());
    };
    for (int v = needed.top; v < needed.bottom; ++v) {
        for (const Plane& plane : planes_of(step))
            put(plane.paint, v, faded_row(target, plane, v, needed.left, rect_width(needed), weight));
        if (ink)
            put(&PictureRecord::wet_plane, v,
                faded_ink_colours(*ink, step.pixels->Twins(), v, needed.left, rect_width(needed), weight));
    }
    const Rect rendered = moved_rect(area, dh, dv);
    render_medium(*made, &rendered);
    return made;
}

uint16_t weight_of(int percent)
{
    return uint16_t((std::clamp(percent, 0, 100) * 65535 + 50) / 100);
}

bool fade_script(const ScriptCall& call)
{
    int16_t percent = 0;
    return run_settings_command(call, record, fade_script, settings_of(percent), [&] { fade_last_change(percent); });
}

const ScriptCommands commands = {fade_script};

EffectWork show_faded(const PreviewedStep& previewed, const Fixed& part)
{
    return [&previewed, &part](EffectSurface& surface) {
        const undo_stack_entry* const step = previewed.Find();
        if (!step)
            return true;
        const auto weight = uint16_t(std::min(part, 65535));
        if (const OwnedCruiser<layer> medium = faded_medium(*step, surface.Area(), weight)) {
            const int dh = step->target->origin_h - medium->origin_h, dv = step->target->origin_v - medium->origin_v;
            return make_rows(surface, [&](const EffectRow& row) {
                medium->pixels->pb_get(row.v + dv, row.h + dh, int(row.pixels.size()), row.pixels.data());
            });
        }
        const uint32_t shown = step->target == step->document ? 0xFFFFFF : 0xFFFFFFFF; // without the selection
        return make_rows(surface, [&](const EffectRow& row) {
            std::ranges::transform(faded_look(*step, row.v, row.h, int(row.pixels.size()), weight), row.pixels.begin(),
                                   [shown](uint32_t pixel) { return pixel & shown; });
        });
    };
}

// The same for the relief; nothing where there is none.
EffectDialog::ReadHeights show_faded_relief(const PreviewedStep& previewed, const Fixed& part)
{
    const undo_stack_entry* const shown = previewed.Find();
    if (!shown || !shown->pixels->Twins().depth || !database_ref_is_valid(shown->target->depth_plane))
        return nullptr;
    return [&previewed, &part](int v, int h, std::span<uint32_t> heights) {
        const undo_stack_entry* const step = previewed.Find();
        if (!step)
            return;
        const IPictureDatabase* const now = database_ref_get(step->target->depth_plane);
        std::vector<uint32_t> old(heights.size());
        now->pb_get(v, h, int(heights.size()), heights.data());
        step->pixels->Twins().depth->pb_get_combined(now, v, h, int(old.size()), old.data());
        std::ranges::transform(heights, old, heights.begin(), [&](uint32_t a, uint32_t b) {
            return blend_height(a, b, uint16_t(std::min(part, 65535)));
        });
    };
}

void fade_paint(const undo_stack_entry& step, uint16_t weight)
{
    constexpr int16_t messages = 1, progress_title = 99;
    const BusyCursor busy;
    const ProgressScope progress(indexed_text(messages, progress_title));
    if (const auto* const ink = dynamic_cast<const liquid_ink_layer*>(step.target))
        fade_ink_colours(*ink, step.pixels->Twins(), weight);
    const bool by_rows = has_wet_digital(*step.target);
    if (by_rows)
        fade_painting(step, weight);
    for (const Plane& plane : planes_of(step))
        if (!by_rows || plane.paint != &PictureRecord::pixels)
            fade_plane(*step.target, plane, weight);
    render_medium(*step.target);
}

void fade_apply(undo_stack_entry& step, int16_t percent)
{
    DocumentChange change(*step.document);
    clear_redo_queue(step.document); // later steps hold the paint as it was
    publish_undo_state();
    fade_paint(step, weight_of(percent));
    forget_thumbnails(step.target);
    note_layer_changed(step.document, step.target);
    change.Finish();
    record_settings(record, settings_of(percent));
}

} // namespace

bool can_fade()
{
    return faded_step() != nullptr;
}

void fade_last_change(int16_t percent)
{
    if (undo_stack_entry* const step = faded_step())
        fade_apply(*step, percent);
}

void fade_command()
{
    constexpr int16_t dialog_id = 26, title = 64;
    constexpr DialogSlider::Range range = {0, 0x10000, 0x10000 / 100};
    enum Item : int16_t { kPreview = 3, kAmount = 4 };

    undo_stack_entry* const step = faded_step();
    if (!step)
        return;
    const PreviewedStep previewed(*step);
    static int16_t last = 50;
    Fixed part = last * 0x10000 / 100;
    {
        const EffectTarget target(*step->document, *step->target, changed_rect(*step));
        EffectDialog dialog(dialog_id, show_faded(previewed, part), target);
        if (!dialog.IsReady())
            return;
        dialog.AddPreview(kPreview, 0, show_faded_relief(previewed, part));
        dialog.AddSlider(kAmount, range, part, slider_text_percent, title);
        if (!dialog.Run())
            return;
    }
    last = int16_t(std::lround(part * 100 / 65536.0));
    if (undo_stack_entry* const still_there = previewed.Find())
        fade_apply(*still_there, last);
}
