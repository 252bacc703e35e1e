#include "tavolin/interface/object_registry.h"

#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/object_names.h"
#include "tavolin/interface/objects.h"
#include "tavolin/interface/palette_object.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace
{

// One id: who has it, and what was last set.
struct Entry {
    std::vector<palette_obj*> objects;
    std::optional<Fixed> value;
    std::optional<int16_t> shortValue;
    std::optional<bool> state;
    std::optional<uint32_t> longValue;
    std::optional<bool> enabled;
    std::optional<bool> shown;
    std::string text; // as a Pascal text; empty: none was set

    bool WasTold() const { return value || shortValue || state || longValue || !text.empty(); }
    const palette_obj* Asker() const
    {
        const auto found = std::ranges::find_if(objects, [](const palette_obj* one) { return one->AsksForValue(); });
        return found == objects.end() ? nullptr : *found;
    }

    void Bring(palette_obj* object) const
    {
        if (value)
            object->SetValue(*value);
        if (shortValue)
            object->SetShortValue(*shortValue);
        if (state)
            object->SetState(*state);
        if (longValue)
            object->SetLongValue(*longValue);
        if (enabled)
            object->SetEnabled(*enabled);
        if (shown)
            object->SetShown(*shown);
        if (!text.empty())
            object->SetText(reinterpret_cast<ConstPascal>(text.data()));
    }
};

// Never destroyed: objects that end at exit still take leave.
std::map<int16_t, Entry>& entries()
{
    static auto* const entries = new std::map<int16_t, Entry>;
    return *entries;
}

// A switch may stand for a choice of two, and the other way round.
void pass_on(const palette_obj& from, palette_obj& to)
{
    if (from.HasFixedValue())
        to.SetValue(from.GetFixedValue());
    if (from.HasShortValue() || from.HasStateValue()) {
        const int16_t value = from.HasShortValue() ? from.GetShortValue() : int16_t(from.GetState());
        to.SetShortValue(value);
        to.SetState(value != 0);
    }
}

// What a palette asks for when it draws, the others have to be told.
void tell_others(const Entry& entry)
{
    const palette_obj* const asker = entry.WasTold() ? nullptr : entry.Asker();
    if (!asker)
        return;
    const std::vector<palette_obj*> objects = entry.objects;
    for (palette_obj* const object : objects)
        if (std::ranges::find(entry.objects, object) != entry.objects.end() && !object->AsksForValue())
            pass_on(*asker, *object);
}

// Over a copy: a change may make or end objects.
template <class Change>
void change_objects(int16_t id, bool redraw, const Change& change)
{
    const std::vector<palette_obj*> objects = entries()[id].objects;
    for (palette_obj* object : objects) {
        if (std::ranges::find(entries()[id].objects, object) == entries()[id].objects.end())
            continue;
        change(*object);
        object->Redraw(redraw);
    }
}

template <size_t count>
void enable_all(bool on, const int16_t (&ids)[count], bool redraw)
{
    for (const int16_t id : ids)
        EnableObjects(on, id, redraw);
}

} // namespace

void register_interface_object(bool add, int16_t id, palette_obj* object)
{
    if (id == kNoObjectId)
        return;
    Entry& entry = entries()[id];
    std::erase(entry.objects, object);
    if (!add)
        return;
    entry.objects.push_back(object);
    entry.Bring(object);
    tell_others(entry);
}

palette_obj* find_object_by_id(int16_t id)
{
    const auto entry = entries().find(id);
    return entry == entries().end() || entry->second.objects.empty() ? nullptr : entry->second.objects.front();
}

int16_t get_object_short_value(int16_t id)
{
    const palette_obj* const object = find_object_by_id(id);
    return object && object->HasShortValue() ? object->GetShortValue() : int16_t(-1);
}

int16_t FindObjectIdByName(const char* name)
{
    const auto found =
        std::ranges::find_if(object_names, [=](const auto& row) { return !std::strcmp(row.name, name); });
    return found == object_names.end() ? kNoObjectId : found->id;
}

void SetObjectsValue(int16_t id, Fixed value, bool redraw)
{
    entries()[id].value = value;
    change_objects(id, redraw, [=](palette_obj& object) { object.SetValue(value); });
}

void SetObjectsShortValue(int16_t id, int16_t value, bool redraw)
{
    entries()[id].shortValue = value;
    change_objects(id, redraw, [=](palette_obj& object) { object.SetShortValue(value); });
}

void SetObjectsState(int16_t id, bool on, bool redraw)
{
    entries()[id].state = on;
    change_objects(id, redraw, [=](palette_obj& object) { object.SetState(on); });
}

void SetObjectsLongValue(int16_t id, uint32_t value, bool redraw)
{
    entries()[id].longValue = value;
    change_objects(id, redraw, [=](palette_obj& object) { object.SetLongValue(value); });
}

void SetObjectsText(int16_t id, ConstPascal text, bool redraw)
{
    const std::string kept(reinterpret_cast<const char*>(text), size_t(text[0]) + 1);
    entries()[id].text = kept;
    change_objects(id, redraw,
                   [&](palette_obj& object) { object.SetText(reinterpret_cast<ConstPascal>(kept.data())); });
}

void EnableObjects(bool on, int16_t id, bool redraw)
{
    entries()[id].enabled = on;
    change_objects(id, redraw, [=](palette_obj& object) { object.SetEnabled(on); });
}

void ShowObjects(int16_t id, bool shown, bool redraw)
{
    entries()[id].shown = shown;
    change_objects(id, redraw, [=](palette_obj& object) { object.SetShown(shown); });
}

void RedrawObjects(int16_t id, bool redraw)
{
    tell_others(entries()[id]);
    change_objects(id, redraw, [](palette_obj&) {});
}

bool take_value_in_palette(int16_t id, const palette_obj& sender)
{
    const std::vector<palette_obj*> objects = entries()[id].objects;
    return std::ranges::any_of(objects, [&](palette_obj* object) { return object != &sender && object->Take(sender); });
}

void EnableBristleObjects(bool on)
{
    enable_all(on,
               {objects::bristle_clumpiness, objects::bristle_hair_scale, objects::bristle_scale_size,
                objects::bristle_thickness},
               false);
}

void EnableRakeObjects(bool on, bool redraw)
{
    enable_all(on,
               {objects::rake_brush_scale, objects::rake_contact_angle, objects::rake_spread_bristles,
                objects::rake_soften_bristle_edge, objects::rake_turn_amount},
               redraw);
}

void EnableWaterColorObjects(bool on)
{
    enable_all(on,
               {objects::brush_wetness, objects::brush_pickup, objects::brush_dry_rate,
                objects::brush_evaporation_threshold, objects::brush_diffusion_amount, objects::brush_capillary_factor,
                objects::brush_grain_soak_in, objects::wind_direction, objects::wind_degrees,
                objects::brush_diffuse_direction_amount, objects::diffuse_accurate, objects::delayed_diffuse},
               false);
}

void EnableCloningObjects(bool on, bool with_four_points)
{
    enable_all(on,
               {objects::clone_location_text, objects::clone_location_randomness, objects::clone_how_often_randomness,
                objects::clone_source_random, objects::clone_type, objects::obey_source_selection,
                objects::copy_source_selection},
               false);
    EnableObjects(on && with_four_points, objects::four_point_tiling, false);
}
