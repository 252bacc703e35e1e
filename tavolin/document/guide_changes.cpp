#include "tavolin/document/guide_changes.h"

#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/stored_presets.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/undo/document_change.h"

#include <array>
#include <span>
#include <utility>

namespace
{

constexpr OSType golden_type = 'GGPS', layout_type = 'LGPS';
constexpr size_t golden_size = 56, layout_size = 62;

struct Guides {
    GoldenGridParam proportion;
    LayoutGridParam layout;
    std::string proportion_preset, layout_preset; // chosen last, unless changed since
};

Guides& guides()
{
    static Guides of_program;
    return of_program;
}

// A hidden guide can only be shown.
void show_in_controls(int16_t first, int16_t last, int16_t shown_switch, bool shown)
{
    canvas* const document = current_document();
    for (int16_t object = first; object <= last; ++object) {
        EnableObjects(document && (shown || object == shown_switch), object, false);
        RedrawObjects(object, false);
    }
    if (document)
        document->UpdateView();
}

// The places of the fields in presets. What is shown is no part of them.
template <class Guide, class Field>
void for_each_golden_field(Guide& guide, Field&& field)
{
    field(0, guide.orientation);
    field(2, guide.size);
    field(10, guide.angle);
    field(18, guide.grid_shown);
    field(20, guide.grid_color);
    field(24, guide.spiral_shown);
    field(26, guide.spiral_color);
    field(30, guide.axis_shown);
    field(32, guide.axis_color);
    field(36, guide.offset_x);
    field(44, guide.offset_y);
    field(52, guide.opacity);
    field(54, guide.levels);
}

template <class Guide, class Field>
void for_each_layout_field(Guide& guide, Field&& field)
{
    field(0, guide.divisions_linked);
    field(2, guide.vertical_divisions);
    field(4, guide.horizontal_divisions);
    field(6, guide.sizes_linked);
    field(8, guide.vertical_size);
    field(16, guide.horizontal_size);
    field(24, guide.offset_x);
    field(32, guide.offset_y);
    field(40, guide.angle);
    field(48, guide.vertical_shown);
    field(50, guide.vertical_color);
    field(54, guide.horizontal_shown);
    field(56, guide.horizontal_color);
    field(60, guide.opacity);
}

// Reads a field of a record, which was written by anybody.
struct FieldReader {
    std::span<const uint8_t> record;

    void operator()(size_t place, bool& value) const { value = record[place] != 0; }
    template <class Value>
    void operator()(size_t place, Value& value) const
    {
        value = get_native<Value>(record, place);
    }
};

struct FieldWriter {
    std::span<uint8_t> record;

    template <class Value>
    void operator()(size_t place, const Value& value) const
    {
        put_native(record, place, value);
    }
};

bool read_golden_preset(const std::string& name)
{
    std::array<uint8_t, golden_size> record;
    if (!read_preset(golden_type, name, record))
        return false;
    GoldenGridParam guide = current_golden_grid_param();
    for_each_golden_field(guide, FieldReader{record});
    guide.orientation &= 7;
    change_divine_proportion(guide);
    return true;
}

bool read_layout_preset(const std::string& name)
{
    std::array<uint8_t, layout_size> record;
    if (!read_preset(layout_type, name, record))
        return false;
    LayoutGridParam guide = current_layout_grid_param();
    for_each_layout_field(guide, FieldReader{record});
    change_layout_grid(guide);
    return true;
}

std::string& chosen_preset(CompositionGuide guide)
{
    return guide == CompositionGuide::DivineProportion ? guides().proportion_preset : guides().layout_preset;
}

OSType type_of(CompositionGuide guide)
{
    return guide == CompositionGuide::DivineProportion ? golden_type : layout_type;
}

void mark_current_document(bool only_shown)
{
    canvas* const document = current_document();
    if (!document)
        return;
    const SmallChange small(*document, only_shown ? UnsavedWork::None : UnsavedWork::Picture);
    note_document_changed(*document);
}

} // namespace

GoldenGridParam& current_golden_grid_param()
{
    canvas* const document = current_document();
    return document ? document->divine_proportion : guides().proportion;
}

LayoutGridParam& current_layout_grid_param()
{
    canvas* const document = current_document();
    return document ? document->layout_grid : guides().layout;
}

void change_divine_proportion(const GoldenGridParam& wanted)
{
    GoldenGridParam guide = wanted;
    guide.angle = normalised_angle(wanted.angle);
    GoldenGridParam& current = current_golden_grid_param();
    if (guide == current)
        return;
    const bool only_shown = guide.shown != current.shown;
    current = guide;
    mark_current_document(only_shown);
    update_divine_proportion_controls(!only_shown);
}

void change_layout_grid(const LayoutGridParam& wanted)
{
    LayoutGridParam guide = wanted;
    guide.angle = normalised_angle(wanted.angle);
    LayoutGridParam& current = current_layout_grid_param();
    if (guide == current)
        return;
    const bool only_shown = guide.shown != current.shown;
    current = guide;
    mark_current_document(only_shown);
    update_layout_grid_controls(!only_shown);
}

void set_divine_proportion_shown(bool shown)
{
    GoldenGridParam guide = current_golden_grid_param();
    guide.shown = shown;
    change_divine_proportion(guide);
}

void set_layout_grid_shown(bool shown)
{
    LayoutGridParam guide = current_layout_grid_param();
    guide.shown = shown;
    change_layout_grid(guide);
}

void toggle_divine_proportion()
{
    set_divine_proportion_shown(!current_golden_grid_param().shown);
}

void toggle_layout_grid()
{
    set_layout_grid_shown(!current_layout_grid_param().shown);
}

void reset_divine_proportion()
{
    current_golden_grid_param() = {};
    update_divine_proportion_controls(true);
}

void reset_layout_grid()
{
    current_layout_grid_param() = {};
    update_layout_grid_controls(true);
}

void move_divine_proportion(canvas& document, double across, double down)
{
    document.divine_proportion.offset_x += across;
    document.divine_proportion.offset_y += down;
    note_document_changed(document);
    document.UpdateView();
}

void move_layout_grid(canvas& document, double across, double down)
{
    document.layout_grid.offset_x += across;
    document.layout_grid.offset_y += down;
    note_document_changed(document);
    document.UpdateView();
}

void update_divine_proportion_controls(bool reset_preset)
{
    if (reset_preset)
        guides().proportion_preset.clear();
    show_in_controls(objects::enable_golden_section_update, objects::golden_levels,
                     objects::enable_golden_section_update, current_golden_grid_param().shown);
}

void update_layout_grid_controls(bool reset_preset)
{
    if (reset_preset)
        guides().layout_preset.clear();
    show_in_controls(objects::layout_grid_presets_popup, objects::layout_grid_angle, objects::enable_layout_grid_update,
                     current_layout_grid_param().shown);
}

std::vector<std::string> guide_preset_names(CompositionGuide guide)
{
    return preset_names(type_of(guide));
}

std::string chosen_guide_preset(CompositionGuide guide)
{
    return chosen_preset(guide);
}

bool apply_guide_preset(CompositionGuide guide, const std::string& name)
{
    if (!(guide == CompositionGuide::DivineProportion ? read_golden_preset : read_layout_preset)(name))
        return false;
    chosen_preset(guide) = name;
    return true;
}

bool save_guide_preset(CompositionGuide guide, const std::string& name)
{
    std::array<uint8_t, layout_size> record{};
    const bool golden = guide == CompositionGuide::DivineProportion;
    if (golden)
        for_each_golden_field(std::as_const(current_golden_grid_param()), FieldWriter{record});
    else
        for_each_layout_field(std::as_const(current_layout_grid_param()), FieldWriter{record});
    if (!write_preset(type_of(guide), name, std::span(record).first(golden ? golden_size : layout_size)))
        return false;
    chosen_preset(guide) = name;
    return true;
}

bool delete_guide_preset(CompositionGuide guide, const std::string& name)
{
    chosen_preset(guide).clear();
    return delete_preset(type_of(guide), name);
}
