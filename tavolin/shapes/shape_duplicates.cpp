#include "tavolin/shapes/shape_duplicates.h"

#include "platform/toolbox/events.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/dialog_placing.h"
#include "tavolin/base/dialogs/edit_control_helper.h"
#include "tavolin/base/dialogs/number_items.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_transform.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_copies.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/shapes/reshaped_masks.h"
#include "tavolin/shapes/shape_edit.h"
#include "tavolin/upcalls/drawn_layers.h"
#include "tavolin/upcalls/interface_state.h"

#include <algorithm>
#include <map>
#include <vector>

namespace
{

constexpr BareScriptCommand duplicate_record = {"duplicate_shapes", 202, ScriptNeeds::Picture};

bool only_moves(const layer_transform& transform)
{
    const auto [h_scale, v_scale, angle, slant] = transform_to_parameters(transform);
    return h_scale == 0x10000 && v_scale == 0x10000 && angle == 0 && slant == 0;
}

void map_shape(canvas& document, shape& object, const layer_transform& transform)
{
    const auto change = [&](TNxPoint point) { return transform_map_point(transform, point); };
    if (only_moves(transform)) {
        change_shape_points(object, change);
        return;
    }
    ReshapedMasks masks(document, {&object});
    change_shape_points(object, change);
    masks.Follow(change);
    masks.Keep();
}

void map_shapes(canvas& document, cruiser& object, const layer_transform& transform)
{
    if (object.type == CruiserType::Shape) {
        map_shape(document, static_cast<shape&>(object), transform);
    } else if (object.type == CruiserType::Group) {
        auto& group = static_cast<cruiser_group&>(object);
        for (cruiser& member : list_members<cruiser>(group.members))
            map_shapes(document, member, transform);
        update_group_bounds(group);
    }
}

// About the middle of the original.
layer_transform transform_about(const Rect& bounds)
{
    layer_transform transform = duplicate_transform();
    transform.source_x = (bounds.left + bounds.right) * 0x8000;
    transform.source_y = (bounds.top + bounds.bottom) * 0x8000;
    const TNxPoint middle = moved_point({transform.source_x, transform.source_y}, {transform.dest_x, transform.dest_y});
    transform.dest_x = middle.x;
    transform.dest_y = middle.y;
    return transform;
}

bool script_duplicate_shapes(const ScriptCall& call)
{
    return run_bare_script_command(call, duplicate_record, script_duplicate_shapes, duplicate_shapes);
}

const ScriptCommands commands = {script_duplicate_shapes};

class TransformDialog : public CDialogHandler
{
public:
    TransformDialog() : CDialogHandler({.dialog = 304})
    {
        if (!IsOpen())
            return;
        for (const int16_t frame : frames) {
            InstallUserItem(frame);
            HideItem(int16_t(frame + 1)); // its title
        }
        for (const Field& field : fields) {
            m_fields.AddRealField(field.item, {field.least, field.most, field.step}, {});
            Show(field.item, m_settings.*field.value / field.unit);
        }
        SetControlValue(kConstrain, m_constrains);
        SelectDialogItemText(Dialog(), kRight, 0, 32767);
    }

    const DuplicateSettings& Settings() const { return m_settings; }

private:
    enum Item : int16_t {
        kRight = 3,
        kDown = 4,
        kWidth = 5,
        kHeight = 6,
        kConstrain = 7,
        kAngle = 8,
        kSlant = 9,
    };
    static constexpr int16_t frames[] = {20, 22, 24};
    struct Label {
        int16_t item, field;
    };
    static constexpr Label labels[] = {
        {10, kWidth}, {16, kWidth}, {11, kHeight}, {17, kHeight}, {12, kAngle},
        {13, kAngle}, {14, kSlant}, {15, kSlant},  {18, kRight},  {19, kDown},
    };

    struct Field {
        int16_t item;
        double least, most, step;
        double DuplicateSettings::*value;
        double unit;
    };
    static constexpr Field fields[] = {
        {kRight, -16382, 16382, 0.1, &DuplicateSettings::h_offset, 1},
        {kDown, -16382, 16382, 0.1, &DuplicateSettings::v_offset, 1},
        {kWidth, 1, 1000, 1, &DuplicateSettings::h_scale, 0.01},
        {kHeight, 1, 1000, 1, &DuplicateSettings::v_scale, 0.01},
        {kAngle, -360, 360, 0.1, &DuplicateSettings::angle, 1},
        {kSlant, -89, 89, 0.1, &DuplicateSettings::slant, 1},
    };

    void DrawItem(int16_t item) override
    {
        Rect place = {};
        GetDialogItem(Dialog(), item, nullptr, nullptr, &place);
        draw_group_box(Dialog(), place, int16_t(item + 1));
    }

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item == kConstrain) {
            m_constrains = !m_constrains;
            SetControlValue(kConstrain, m_constrains);
        }
        const auto* const label = std::ranges::find(labels, item, &Label::item);
        if (label != std::end(labels))
            SelectDialogItemText(Dialog(), label->field, 0, 32767);
        KeepProportions(item == kHeight ? kHeight : kWidth);
        return Request::GoOn;
    }

    void Show(int16_t item, double value) { m_numbers[item].Show(ItemHandle(item), value); }

    // The other scale follows the one that is typed.
    void KeepProportions(int16_t typed)
    {
        double value = 0;
        const int16_t other = typed == kWidth ? kHeight : kWidth;
        if (!m_constrains || !get_item_real_checked(ItemHandle(typed), value, 1, 1000, false))
            return;
        value = m_numbers[typed].Value(value);
        if (m_numbers[other].Value(get_item_real(ItemHandle(other))) != value)
            Show(other, value);
    }

    bool FilterKey(uint8_t, const EventRecord& event) override
    {
        const auto* const record = reinterpret_cast<const DialogRecord*>(Dialog());
        return m_fields.HandleArrowKey(int16_t(record->editField + 1), event);
    }

    bool Accept() override
    {
        for (const Field& field : fields) {
            double shown = 0;
            if (!get_item_real_checked(ItemHandle(field.item), shown, field.least, field.most, true)) {
                SelectDialogItemText(Dialog(), field.item, 0, 32767);
                return false;
            }
            m_settings.*field.value = m_numbers[field.item].Value(shown) * field.unit;
        }
        return true;
    }

    DuplicateSettings m_settings = duplicate_settings();
    std::map<int16_t, RealItem> m_numbers; // by their items
    bool m_constrains = m_settings.h_scale == m_settings.v_scale;
    EditControlHelper m_fields{Dialog()};
};

} // namespace

void duplicate_shapes(canvas& document)
{
    std::vector<cruiser*> originals;
    for_each_selected_layer_in(
        document,
        [&](cruiser& object) {
            if (object.type != CruiserType::PlugIn)
                originals.push_back(&object);
        },
        false);
    if (!document.current_layer || originals.empty())
        return;
    std::vector<cruiser*> copies;
    {
        ShapeEdit edit(document, duplicate_record.opcode);
        for (cruiser* const original : originals) {
            const layer_transform transform = transform_about(get_layer_bounds(*original));
            cruiser* const copy = copy_layer_to_new_layer(original, nullptr);
            if (!copy)
                break;
            map_shapes(document, *copy, transform);
            edit.Add(*copy, right_above(place_outside_locks(*original)));
            copies.push_back(copy);
        }
        unselect_all_layers(&document);    // and what groups hold
        for (cruiser* const copy : copies) // at once: points stay selected in selected layers only
            copy->selected = true;
        if (!copies.empty())
            end_selection(document); // as the copies become current
    }
    for (cruiser* const copy : copies)
        note_layer_changed(&document, copy);
    if (!copies.empty())
        select_layer(&document, copies.back());
    record_duplicate_transform();
    record_script_opcode(duplicate_record.opcode);
}

void duplicate_transform_command()
{
    const ModalMenuBar modal;
    TransformDialog dialog;
    if (dialog.IsOpen() && dialog.RunModal())
        set_duplicate_transform(dialog.Settings());
}
