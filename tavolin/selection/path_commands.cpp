#include "tavolin/selection/path_commands.h"

#include "platform/toolbox/windows.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/edit_control_helper.h"
#include "tavolin/base/dialogs/number_items.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/selection.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/selection/selection_paths.h"
#include "tavolin/shapes/frisket_curves.h"
#include "tavolin/shapes/frisket_picking.h"
#include "tavolin/shapes/frisket_widening.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/selections.h"

#include <algorithm>
#include <array>
#include <optional>
#include <ranges>

namespace
{

constexpr int16_t smooth_step = 232;
constexpr std::array<int16_t, 3> width_steps = {231, 280, 281};

// --- The dialog

class PathWidthDialog : public CDialogHandler
{
public:
    PathWidthDialog(PathWidth kind, int start, int most) : CDialogHandler({.dialog = dialog_id}), m_most(most)
    {
        if (!IsOpen())
            return;
        uint8_t text[256];
        get_ind_string(text, texts, int16_t(first_title + int16_t(kind)));
        SetWTitle(Dialog(), text);
        get_ind_string(text, texts, int16_t(first_prompt + int16_t(kind)));
        SetItemText(prompt_item, text);
        m_fields.AddRealField(width_item, {1, double(most), 1}, {nullptr, nullptr, 0});
        set_item_text_long(ItemHandle(width_item), start);
        SelectDialogItemText(Dialog(), width_item, 0, whole_text);
    }

    int Width() const { return int(m_width + 0.5); }

private:
    static constexpr int16_t dialog_id = 124, width_item = 3, prompt_item = 5, whole_text = 32767;
    static constexpr int16_t texts = 400, first_title = 68, first_prompt = 71;

    bool FilterKey(uint8_t, const EventRecord& event) override { return m_fields.HandleArrowKey(width_item, event); }
    bool Accept() override { return get_item_real_checked(ItemHandle(width_item), m_width, 1, m_most, true); }

    const int m_most;
    double m_width = 0;
    EditControlHelper m_fields{Dialog()};
};

// --- Widths

class WidthChange
{
public:
    WidthChange(PathWidth kind, Fixed amount, canvas& document)
        : m_kind(kind), m_amount(kind == PathWidth::Contract ? -amount : amount), m_document(document)
    {
    }

    // The result takes the path's place. A border lies between both: the wider outlines, and the paths cut out of them.
    void Apply(frisket& path)
    {
        const bool is_hole = path.flags & frisket_flag::inverted;
        const bool inwards = is_hole || (m_kind == PathWidth::Border && HoldsPicture(path));
        std::vector<OwnedFrisket> parts = parts_between_crossings(path);
        bool fits = true;
        std::erase_if(parts, [&](OwnedFrisket& part) {
            const bool lies_in_hole = (part->flags ^ path.flags) & frisket_flag::inverted;
            if (lies_in_hole && inwards)
                return true; // nothing that is cut out can be put back
            frisket_set_winding(*part, false);
            const WidenResult result = widen_frisket(*part, inwards || lies_in_hole ? -m_amount : m_amount);
            fits = fits && result != WidenResult::OutOfRange;
            return result != WidenResult::Done;
        });
        m_all_fit = m_all_fit && fits;
        if (!fits || (parts.empty() && !is_hole))
            return;
        m_any_done = true;
        if (m_kind == PathWidth::Border)
            LeaveBorder(path, std::move(parts), inwards);
        else
            Replace(path, std::move(parts));
    }

    bool AllFit() const { return m_all_fit; }
    bool AnyDone() const { return m_any_done; }

private:
    // Its border would lie where nobody sees it.
    bool HoldsPicture(const frisket& path) const
    {
        constexpr Fixed half = 0x8000;
        const Fixed right = m_document.width * 0x10000 - half, bottom = m_document.height * 0x10000 - half;
        const TNxPoint corners[] = {{half, half}, {right, half}, {half, bottom}, {right, bottom}};
        return std::ranges::all_of(corners, [&path](TNxPoint corner) { return point_in_frisket(corner, path); });
    }

    void LeaveBorder(frisket& path, std::vector<OwnedFrisket> made, bool inwards)
    {
        path.flags = uint16_t(inwards ? path.flags & ~frisket_flag::inverted : path.flags | frisket_flag::inverted);
        ListLink& before = inwards ? static_cast<ListLink&>(path) : m_document.friskets; // the first is rendered first
        for (OwnedFrisket& part : made | std::views::reverse) {
            if (inwards)
                part->flags |= frisket_flag::inverted;
            list_insert_after(&before, part.release());
        }
    }

    static void Replace(frisket& path, std::vector<OwnedFrisket> made)
    {
        for (OwnedFrisket& part : made | std::views::reverse)
            list_insert_after(&path, part.release());
        list_remove(&path);
        frisket_dispose(&path);
    }

    const PathWidth m_kind;
    const Fixed m_amount;
    canvas& m_document;
    bool m_all_fit = true, m_any_done = false;
};

bool picture_has_picked_frisket(const canvas* document)
{
    return picture_has_selection(document) && any_selection_path_on(document);
}

// Whether anything is selected then; if not, all is as it was.
bool apply_to_picked_paths(WidthChange& widths, canvas& document, int16_t step)
{
    const BusyCursor busy;
    DocumentChange change(document);
    prepare_undo_selection(&document, step);
    for_each_picked_frisket(document.friskets, [&](frisket& path) { widths.Apply(path); });
    document.selection_is_rect = false;
    return (widths.AnyDone() || !widths.AllFit()) && finish_path_change_that_selects(change, &document, step);
}

} // namespace

bool change_path_width(canvas* document, PathWidth kind, Fixed amount)
{
    if (!picture_has_picked_frisket(document))
        return true;
    WidthChange widths(kind, amount, *document);
    if (!apply_to_picked_paths(widths, *document, width_steps[size_t(kind)]) && !is_script_playing())
        message_box_by_key("Selection Too Narrow");
    return widths.AllFit();
}

void modify_selection_width_command(PathWidth kind)
{
    static std::array<int, 3> amounts = {10, 10, 10};
    canvas* const document = current_document();
    if (!picture_has_picked_frisket(document))
        return;
    int& amount = amounts[size_t(kind)];
    const int most = std::min(document->width, document->height);
    PathWidthDialog dialog(kind, std::min(amount, most), most);
    if (!dialog.IsOpen() || !dialog.RunModal())
        return;
    amount = dialog.Width();
    if (!change_path_width(document, kind, amount * 65536))
        show_alert_message(message_out_of_memory);
}

void smooth_picked_friskets(canvas* document)
{
    if (!picture_has_picked_frisket(document))
        return;
    const BusyCursor busy;
    DocumentChange change(*document);
    prepare_undo_selection(document, smooth_step);
    for_each_picked_frisket(document->friskets, smooth_frisket);
    document->selection_is_rect = false;
    finish_path_change(change, document, smooth_step);
}

void smooth_selection_command()
{
    smooth_picked_friskets(current_document());
}

void transform_selection_command()
{
    if (convert_selection_to_path(current_document()))
        new_tool(ToolKind::PathAdjuster);
}

Fixed picked_path_feather(const canvas* document)
{
    std::optional<Fixed> radius;
    if (document)
        for_each_picked_frisket(document->friskets,
                                [&](const frisket& path) { radius = radius.value_or(path.feather_radius); });
    return radius.value_or(0);
}

void set_picked_path_feather(canvas* document, Fixed radius)
{
    if (!picture_has_picked_frisket(document))
        return;
    const BusyCursor busy;
    DocumentChange change(*document);
    prepare_undo_selection(document, int16_t(PathStep::Moved));
    for_each_picked_frisket(document->friskets, [radius](frisket& path) { path.feather_radius = radius; });
    document->selection_is_rect = false;
    finish_path_change(change, document, int16_t(PathStep::Moved));
}

void show_picked_feather()
{
    SetObjectsShortValue(objects::path_feather, int16_t(picked_path_feather(current_document()) >> 16), true);
}
