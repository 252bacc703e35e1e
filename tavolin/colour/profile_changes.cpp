#include "tavolin/colour/profile_changes.h"

#include "bristlon/shared/pixels.h"
#include "nxcore/memory/thread_errors.h"
#include "platform/renderer/density_tables.h"
#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/thumbnails.h"
#include "tavolin/document/image_pyramid.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/plugin_layer.h"
#include "tavolin/document/shape.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/layers/layer_copies.h"
#include "tavolin/layers/layer_dropping.h"
#include "tavolin/layers/wet/liquid_ink_layer.h"
#include "tavolin/layers/wet/packed_density.h"
#include "tavolin/layers/wet/water_color_layer.h"
#include "tavolin/text/text_object.h"
#include "tavolin/text/text_undo.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_changes.h"
#include "tavolin/undo/undo_history.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/undo/undo_suspension.h"

namespace
{

constexpr wchar_t step_names[] = L"Color Profiles";

class ProfileChange : public UndoChange
{
public:
    explicit ProfileChange(canvas& owner) : m_document(owner), m_other(colours_of(owner).Profile()) {}

    void Swap(bool, Rect& changed) override
    {
        CMDocument& colours = colours_of(m_document);
        const DocumentProfile now = colours.Profile();
        colours.SetProfile(std::exchange(m_other, now));
        remake_thumbnails(m_document);
        changed = m_document.Whole();
    }

private:
    canvas& m_document;
    DocumentProfile m_other;
};

void set_profile(canvas& document, DocumentProfile profile)
{
    undo_entry_add_change(std::make_unique<ProfileChange>(document));
    colours_of(document).SetProfile(std::move(profile));
    remake_thumbnails(document);
}

// One step for the painter, whatever it takes.
class StepGroup
{
public:
    StepGroup(canvas& owner, const wchar_t* name) : m_document(owner)
    {
        begin_undo_group_named(&m_document, name, step_names);
    }
    ~StepGroup() { end_undo_group_keep(&m_document); }
    StepGroup(const StepGroup&) = delete;
    StepGroup& operator=(const StepGroup&) = delete;

private:
    canvas& m_document;
};

// Cells that nobody painted on mostly keep their value, which takes no memory.
bool stays_as_it_is(const ITileControl& cell, const IPictureDatabase& pixels, const CMTransform& transform)
{
    if (!cell.IsConstant())
        return false;
    uint32_t value = pixels.GetConstValue();
    transform.Translate({&value, 1});
    return value == pixels.GetConstValue() || value >> 24 == 0xFF;
}

void convert_pixels(const picture_database& converted, const CMTransform& transform)
{
    if (!database_ref_is_valid(converted))
        return;
    const IPictureDatabase& pixels = *database_ref_get(converted);
    const int columns = pixels.GetXTiles(), tiles = columns * pixels.GetYTiles();
    ThreadErrors errors;
#pragma omp parallel for schedule(dynamic)
    for (int i = 0; i < tiles; ++i)
        errors.Try([&] {
            if (stays_as_it_is(*pixels.GetTileControl(i), pixels, transform))
                return;
            if (const LockedTile tile(pixels, i % columns, i / columns, true); tile)
                transform.Translate({tile->GetData(), tile_words});
        });
    errors.Rethrow();
}

// Pigment on the paper and in the water: both change as their sum does.
class PigmentConversion
{
public:
    explicit PigmentConversion(const CMTransform& transform) : m_transform(transform) {}

    void Convert(std::vector<uint32_t>& deposit, std::vector<uint32_t>& pigment)
    {
        m_before.resize(deposit.size());
        std::ranges::transform(deposit, pigment, m_before.begin(), [this](uint32_t a, uint32_t b) {
            const PackedDensity sum = PackedDensity(a) + PackedDensity(b);
            return pack_pixel(0, m_channels[sum.red], m_channels[sum.green], m_channels[sum.blue]);
        });
        m_after = m_before;
        m_transform.Translate(m_after);
        for (size_t i = 0; i < m_after.size(); ++i)
            if (m_before[i] != m_after[i] && (deposit[i] || pigment[i])) {
                PackedDensity on_paper(deposit[i]), in_water(pigment[i]);
                Change(on_paper.red, in_water.red, red_of(m_before[i]), red_of(m_after[i]));
                Change(on_paper.green, in_water.green, green_of(m_before[i]), green_of(m_after[i]));
                Change(on_paper.blue, in_water.blue, blue_of(m_before[i]), blue_of(m_after[i]));
                deposit[i] = on_paper.Word();
                pigment[i] = in_water.Word();
            }
    }

private:
    void Change(uint32_t& on_paper, uint32_t& in_water, int before, int after) const
    {
        const auto old = uint32_t(m_densities[before]), wanted = uint32_t(m_densities[after]);
        if (old == 0) {
            on_paper += wanted;
            return;
        }
        on_paper = (on_paper * wanted + old / 2) / old;
        in_water = (in_water * wanted + old / 2) / old;
    }

    const CMTransform& m_transform;
    const int16_t* m_densities = getAbsorptionTable();
    const uint8_t* m_channels = getDensityTable();
    std::vector<uint32_t> m_before, m_after;
};

void convert_water_color(water_color_layer& converted, const CMTransform& transform)
{
    PigmentConversion conversion(transform);
    std::vector<uint32_t> deposit(size_t(converted.width)), pigment(deposit.size());
    for (int v = 0; v < converted.height; ++v) {
        converted.Deposit()->pb_get(v, 0, converted.width, deposit.data());
        converted.Pigment()->pb_get(v, 0, converted.width, pigment.data());
        conversion.Convert(deposit, pigment);
        converted.Deposit()->pb_put(v, 0, converted.width, deposit.data());
        converted.Pigment()->pb_put(v, 0, converted.width, pigment.data());
    }
    converted.RenderDensity(nullptr, false);
}

// Watercolour and ink are drawn anew from what they keep.
void convert_picture(picture& converted, const CMTransform& transform)
{
    if (auto* const water = dynamic_cast<water_color_layer*>(&converted))
        return convert_water_color(*water, transform);
    if (auto* const ink = dynamic_cast<liquid_ink_layer*>(&converted)) {
        convert_pixels(ink->InkColour(), transform);
        ink->RenderRect(nullptr);
        return;
    }
    convert_pixels(converted.pixels, transform);
}

// Exchanges what a reference layer shows. Undo keeps the other one.
class SourceChange : public UndoChange
{
public:
    explicit SourceChange(layer& owner) : reference(owner) {}
    ~SourceChange() override
    {
        release_cruiser(source);
        release_image_pyramid(pyramid);
    }

    void Swap(bool, Rect&) override
    {
        std::swap(reference.reference_source, source);
        std::swap(reference.reference_pyramid, pyramid);
    }

    layer& reference;
    picture* source = nullptr;
    image_pyramid* pyramid = nullptr;
};

// Each transform draws it anew from a picture that other layers, of other documents even, may show as well.
void convert_reference_source(layer& reference, const CMTransform& transform)
{
    auto* const shown = dynamic_cast<layer*>(source_of_reference(reference));
    OwnedCruiser<layer> converted(shown ? copy_layer_as_image_layer(shown) : nullptr);
    if (!converted)
        return;
    convert_pixels(converted->pixels, transform);
    auto change = std::make_unique<SourceChange>(reference);
    if (reference.reference_kind == ReferenceKind::Pyramid)
        change->pyramid = build_image_pyramid(converted.release());
    else
        change->source = converted.release();
    if (!change->pyramid && !change->source)
        return;
    Rect unchanged;
    change->Swap(false, unchanged);
    undo_entry_add_change(std::move(change));
}

void convert_shape_colors(shape& converted, const CMTransform& transform)
{
    undo_entry_save_shape_attributes(&converted);
    transform.Translate({&converted.fill_color, 1});
    transform.Translate({&converted.stroke_color, 1});
    refresh_shape(converted);
}

void convert_text_colors(text_cruiser& converted, const CMTransform& transform)
{
    if (!converted.text)
        return;
    undo_entry_save_text_style(converted);
    LetterStyle& style = converted.text->style;
    transform.Translate({&style.fill.colour, 1});
    transform.Translate({&style.shadow.colour, 1});
}

void dry_all_wet_paint(canvas& document)
{
    dry_wet_paint(document, document);
    for_each_layer_in(document, [&](cruiser& object) {
        if (auto* const owner = dynamic_cast<picture*>(&object))
            dry_wet_paint(document, *owner);
    });
}

// With all that it holds; also those from which plug-ins made theirs, and which come back.
void for_each_kept_layer_of(cruiser& object, const LayerVisitor& visit)
{
    visit(object);
    if (const auto* const made = dynamic_cast<const cruiser_plugin*>(&object); made && made->held)
        visit(*made->held);
    if (is_container(object))
        for (cruiser& member : list_members<cruiser>(static_cast<cruiser_group&>(object).members))
            for_each_kept_layer_of(member, visit);
}

void for_each_kept_layer(canvas& document, const LayerVisitor& visit)
{
    for (cruiser& object : list_members<cruiser>(document.members))
        for_each_kept_layer_of(object, visit);
}

void keep_pixels_for_undo(canvas& document)
{
    if (!prepare_undo_rect(&document, document.Whole(), 0))
        return;
    for_each_kept_layer(document, [](cruiser& object) {
        auto* const owner = dynamic_cast<picture*>(&object);
        if (!owner)
            return;
        const bool is_water = dynamic_cast<water_color_layer*>(owner), is_ink = dynamic_cast<liquid_ink_layer*>(owner);
        undo_entry_save_layer_pixels({.target = owner,
                                      .rect = owner->Whole(),
                                      .alias_now = true,
                                      .pixels = true,
                                      .depth = is_water,
                                      .digital_wet = is_water,
                                      .ink_colours = is_ink});
    });
}

void convert_object(cruiser& object, const CMTransform& transform)
{
    object.masked_copy_stale = true;
    if (auto* const drawn = dynamic_cast<shape*>(&object))
        convert_shape_colors(*drawn, transform);
    else if (auto* const written = dynamic_cast<text_cruiser*>(&object))
        convert_text_colors(*written, transform);
    else if (auto* const image = dynamic_cast<picture*>(&object))
        convert_picture(*image, transform);
    if (auto* const reference = dynamic_cast<layer*>(&object); reference && is_reference_layer(*reference))
        convert_reference_source(*reference, transform);
}

void convert_colors(canvas& document, const CMTransform& transform)
{
    for_each_kept_layer(document, [&](cruiser& object) { convert_object(object, transform); });
    convert_pixels(document.pixels, transform);
    undo_entry_remember(document.paper_color);
    transform.Translate({&document.paper_color, 1});
}

DocumentProfile managed_with(std::shared_ptr<const CMProfile> profile)
{
    return {.own = std::move(profile)};
}

bool convert_current_document(canvas& document, const CMTransform& transform, std::shared_ptr<const CMProfile> profile,
                              ConvertedLayers layers)
{
    if (layers == ConvertedLayers::Dropped)
        for (const cruiser& member : list_members<cruiser>(document.members))
            if (refuse_locked_layer(&member))
                return false;
    const StepGroup group(document, L"Convert to Profile");
    DocumentChange change(document);
    if (layers == ConvertedLayers::Dropped)
        drop_all_layers(&document, true);
    dry_all_wet_paint(document);
    keep_pixels_for_undo(document);
    convert_colors(document, transform);
    set_profile(document, managed_with(std::move(profile)));
    change.Finish();
    return true;
}

} // namespace

void assign_profile(canvas& document, DocumentProfile profile)
{
    if (&document != current_document()) {
        colours_of(document).SetProfile(std::move(profile));
        return;
    }
    const StepGroup group(document, L"Assign Profile");
    DocumentChange change(document);
    prepare_undo_layers(0, &document);
    set_profile(document, std::move(profile));
    change.Finish();
}

bool convert_picture_to_profile(canvas& document, std::shared_ptr<const CMProfile> profile, uint32_t intent,
                                ConvertedLayers layers)
{
    CMTransform transform;
    if (!profile || !transform.Build(colours_of(document).GetProfile(), *profile, intent))
        return false;
    const BusyCursor busy;
    if (&document == current_document())
        return convert_current_document(document, transform, std::move(profile), layers);

    // One that was just read has nothing to go back to.
    {
        const UndoSuspension no_steps(document);
        prepare_undo_layers(0, &document); // what follows belongs to no step
        dry_all_wet_paint(document);
        convert_colors(document, transform);
        colours_of(document).SetProfile(managed_with(std::move(profile)));
    }
    tell_document_changed(document);
    return true;
}

void convert_newcomer(cruiser& newcomer, const CMDocument& from, canvas& document)
{
    const CMProfile &before = from.GetProfile(), &now = colours_of(document).GetProfile();
    CMTransform transform;
    if (before.GetBytes() == now.GetBytes() || !transform.Build(before, now, get_cms_intent()))
        return;
    const BusyCursor busy;
    const UndoRecordingPause no_step;
    for_each_kept_layer_of(newcomer, [&](cruiser& object) {
        if (auto* const owner = dynamic_cast<picture*>(&object))
            dry_within_step(*owner);
        convert_object(object, transform);
    });
}
