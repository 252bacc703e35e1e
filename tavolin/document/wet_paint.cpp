#include "tavolin/document/wet_paint.h"

#include "bristlon/wet/digital_wet.h"
#include "riplib/picture_database.h"
#include "tavolin/base/binding/preference_values.h"
#include "tavolin/document/canvas.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_changes.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/brush_feedback.h"
#include "tavolin/upcalls/document_looks.h"

#include <algorithm>
#include <vector>

namespace
{

constexpr int16_t drying_name = 65; // of the undo step

constexpr char fringe_setting[] = "Wet-Fringe";
constexpr int32_t usual_fringe = 0x570A; // 0.34, as the washes have it that come with the program
Fixed fringe = 0;

void apply_plane(const picture& owner, const picture_database& plane, Fixed rim, bool keeps_transparency, int row,
                 int column, int count, uint32_t* pixels)
{
    if (!database_ref_is_valid(plane))
        return;
    thread_local std::vector<uint32_t> wet;
    wet.resize(count);
    plane->pb_get_extended(row, column, count, wet.data());
    if (owner.is_canvas || keeps_transparency)
        DigitalWet::ApplyWetPaint(pixels, wet.data(), count, rim);
    else
        DigitalWet::ApplyWetPaintLayer(pixels, wet.data(), count, rim);
}

void keep_for_undo(const picture& owner)
{
    undo_entry_alias_rect(owner.Whole());
    undo_entry_remember(*owner.digital_wet);
}

} // namespace

bool has_wet_paint(const picture& owner)
{
    return owner.digital_wet && !owner.digital_wet->AllDry() && database_ref_is_valid(owner.digital_wet_plane);
}

bool shows_wet_paint(const picture& owner)
{
    return has_wet_paint(owner) || (owner.digital_wet && database_ref_is_valid(owner.digital_wet_plane2));
}

Fixed wet_fringe()
{
    return fringe;
}

void set_wet_fringe(Fixed wanted)
{
    const bool changes = std::exchange(fringe, wanted) != wanted;
    if (canvas* const document = current_document(); document && changes)
        invalidate_picture_rect(document, nullptr);
}

void load_wet_fringe()
{
    int32_t kept = usual_fringe;
    DataBinding::read_preference(fringe_setting, kept);
    set_wet_fringe(std::clamp(kept, 0, 0x10000));
}

void save_wet_fringe()
{
    DataBinding::write_preference(fringe_setting, int32_t(fringe));
}

void apply_wet_paint(const picture& owner, int row, int column, int count, uint32_t* pixels)
{
    apply_plane(owner, owner.digital_wet_plane, fringe, false, row, column, count, pixels);
    apply_plane(owner, owner.digital_wet_plane2, 0, preserves_transparency(), row, column, count, pixels);
}

void dry_wet_paint(canvas& document, picture& owner)
{
    if (!has_wet_paint(owner))
        return;
    DocumentChange change(document);
    const bool has_step = &owner == &document ? prepare_undo(&document, false, drying_name)
                                              : prepare_undo_layer(&document, &owner, false, drying_name);
    if (has_step)
        keep_for_undo(owner);
    owner.digital_wet->DryAll(&owner, fringe);
    change.IsDrawn(); // it looks as it did
    change.Finish();
}

void dry_within_step(picture& owner)
{
    if (!has_wet_paint(owner))
        return;
    const ScriptRecordingPause pause; // who plays the command dries it, too
    keep_for_undo(owner);
    owner.digital_wet->DryAll(&owner, fringe);
}
