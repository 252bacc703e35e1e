#include "tavolin/undo/selection_change.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/marquee.h"
#include "tavolin/upcalls/position_readouts.h"

namespace
{

void exchange_lists(ListLink& a, ListLink& b)
{
    ListHead between;
    const auto move_all = [](ListLink& from, ListLink& to) {
        if (list_is_empty(&from))
            return;
        to.next = from.next;
        to.prev = from.prev;
        to.next->prev = &to;
        to.prev->next = &to;
        list_init(&from);
    };
    move_all(a, between);
    move_all(b, a);
    move_all(between, b);
}

struct SelectionFlags {
    bool active, is_rect, from_paths, is_mask, path_mode, path_mode_alt;
    Rect op_rect, mask_bounds;

    explicit SelectionFlags(const canvas& owner)
        : active(owner.selection_active),
          is_rect(owner.selection_is_rect),
          from_paths(owner.selection_from_paths),
          is_mask(owner.selection_is_mask),
          path_mode(owner.path_mode),
          path_mode_alt(owner.path_mode_alt),
          op_rect(owner.op_rect),
          mask_bounds(owner.mask_bounds)
    {
    }

    void SetIn(canvas& document) const
    {
        document.selection_active = active;
        document.selection_is_rect = is_rect;
        document.selection_from_paths = from_paths;
        document.selection_is_mask = is_mask;
        document.path_mode = path_mode;
        document.path_mode_alt = path_mode_alt;
        document.op_rect = op_rect;
        document.mask_bounds = mask_bounds;
    }
};

class SelectionChange : public UndoChange
{
public:
    explicit SelectionChange(canvas& document_to_keep) : document(document_to_keep), flags(document_to_keep)
    {
        frisket_list_copy(friskets, document.friskets);
    }
    ~SelectionChange() override { frisket_list_dispose(friskets); }

    void Swap(bool, Rect&) override
    {
        const SelectionFlags before = std::exchange(flags, SelectionFlags(document));
        exchange_lists(document.friskets, friskets);
        before.SetIn(document);
        if (document.view && before.active != flags.active)
            set_marquee_visible(document.view, before.active);
        show_picked_path_feather();
    }

private:
    canvas& document;
    SelectionFlags flags;
    ListHead friskets;
};

} // namespace

std::unique_ptr<UndoChange> make_selection_change(canvas& document)
{
    return std::make_unique<SelectionChange>(document);
}

void retrace_selection(canvas& document)
{
    const SelectionFlags flags(document);
    recompute_selection_marquee(nullptr);
    flags.SetIn(document);
}
