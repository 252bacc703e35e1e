#include "tavolin/selection/path_commands.h"

#include "platform/toolbox/windows.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/edit_control_helper.h"
#include "tavolin/base/dialogs/number_items.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_lists.h"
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
#include <functional>
#include <optional>
#include <vector>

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

using Paths = std::vector<frisket*>;
using MadePaths = std::vector<OwnedFrisket>;

// All paths of the selection change as one when they are picked, else each picked one by itself.
std::vector<Paths> paths_that_change_together(const canvas& document)
{
    Paths picked;
    for_each_picked_frisket(document.friskets, [&](frisket& path) { picked.push_back(&path); });
    if (picked == selecting_friskets(document.friskets))
        return {picked};
    std::vector<Paths> alone;
    for (frisket* const path : picked)
        alone.push_back({path});
    return alone;
}

bool is_cut_out(const frisket* path)
{
    return path->flags & frisket_flag::inverted;
}

MadePaths cut_out(MadePaths paths)
{
    for (const OwnedFrisket& path : paths)
        path->flags |= frisket_flag::inverted;
    return paths;
}

void insert_after(ListLink& place, MadePaths made)
{
    for (OwnedFrisket& path : made)
        list_insert_after(&place, path.release());
}

void replace_paths(const Paths& old, MadePaths made)
{
    insert_after(*old.back(), std::move(made));
    for (frisket* const path : old) {
        list_remove(path);
        frisket_dispose(path);
    }
}

class WidthChange
{
public:
    WidthChange(PathWidth kind, Fixed amount, canvas& document)
        : m_kind(kind), m_distance(amount / 65536.0), m_document(document)
    {
    }

    void Apply(const Paths& paths) const
    {
        if (paths.size() == 1 && is_cut_out(paths.front()))
            ChangeHole(*paths.front());
        else if (m_kind == PathWidth::Border)
            LeaveBorder(paths);
        else
            replace_paths(paths, Widened(paths, m_kind == PathWidth::Widen ? m_distance : -m_distance));
    }

private:
    MadePaths Widened(const Paths& paths, double distance) const
    {
        return widened_friskets(paths, distance, m_document.Whole());
    }

    // What is cut out of others becomes narrower when they shall become wider.
    void ChangeHole(frisket& hole) const
    {
        hole.flags &= uint16_t(~frisket_flag::inverted);
        MadePaths made = cut_out(Widened({&hole}, m_kind == PathWidth::Contract ? m_distance : -m_distance));
        if (m_kind == PathWidth::Border)
            insert_after(hole, std::move(made));
        else
            replace_paths({&hole}, std::move(made));
    }

    // What is wider, and the paths cut out of it. If they hold the whole picture, the border lies inside of that.
    void LeaveBorder(const Paths& paths) const
    {
        if (friskets_cover(paths, m_document.Whole()))
            return insert_after(*paths.back(), cut_out(Widened({PictureAs(*paths.back()).get()}, -m_distance)));
        FrisketBorder border = border_of_friskets(paths, m_distance, m_document.Whole());
        if (!border.inner.empty())
            replace_paths(paths, cut_out(std::move(border.inner)));
        else
            for (frisket* const path : paths)
                path->flags |= frisket_flag::inverted;
        insert_after(m_document.friskets, std::move(border.outer)); // the first is rendered first
    }

    OwnedFrisket PictureAs(const frisket& path) const
    {
        const Fixed right = m_document.width * 0x10000, bottom = m_document.height * 0x10000;
        OwnedFrisket whole(frisket_clone(path));
        frisket_list_dispose(whole->children);
        whole->control_points.clear();
        whole->points = {{0, 0}, {right, 0}, {right, bottom}, {0, bottom}, {0, 0}};
        whole->flags &= uint16_t(~(frisket_flag::inverted | frisket_flag::control_points));
        frisket_compute_bounds(*whole);
        return whole;
    }

    const PathWidth m_kind;
    const double m_distance;
    canvas& m_document;
};

bool picture_has_picked_frisket(const canvas* document)
{
    return picture_has_selection(document) && any_selection_path_on(document);
}

// Pieces that touch would get dents where they meet: they become one before.
void smooth_together(const Paths& paths, const Rect& picture)
{
    if (paths.size() == 1)
        return smooth_frisket(*paths.front());
    MadePaths united = united_friskets(paths, picture);
    for (const OwnedFrisket& path : united)
        smooth_frisket(*path);
    replace_paths(paths, std::move(united));
}

using ChangePaths = std::function<void(const Paths& paths)>;

// Whether anything is selected then; if not, all is as it was.
bool make_path_change(canvas& document, int16_t step, const ChangePaths& change_together)
{
    const BusyCursor busy;
    DocumentChange change(document);
    prepare_undo_selection(&document, step);
    std::ranges::for_each(paths_that_change_together(document), change_together);
    remove_empty_groups(document.friskets);
    document.selection_is_rect = false;
    return finish_path_change_that_selects(change, &document, step);
}

void change_picked_paths(canvas* document, int16_t step, const ChangePaths& change_together)
{
    if (picture_has_picked_frisket(document) && !make_path_change(*document, step, change_together) &&
        !is_script_playing())
        message_box_by_key("Selection Too Narrow");
}

} // namespace

void change_path_width(canvas* document, PathWidth kind, Fixed amount)
{
    change_picked_paths(document, width_steps[size_t(kind)],
                        [&](const Paths& paths) { WidthChange(kind, amount, *document).Apply(paths); });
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
    change_path_width(document, kind, amount * 65536);
}

void smooth_picked_friskets(canvas* document)
{
    change_picked_paths(document, smooth_step, [&](const Paths& paths) { smooth_together(paths, document->Whole()); });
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
