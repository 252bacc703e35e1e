#include "tavolin/scripts/selection_change.h"

#include "tavolin/document/canvas.h"
#include "tavolin/selection/marquee.h"
#include "tavolin/shapes/frisket.h"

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

class SelectionChange : public UndoChange
{
public:
    explicit SelectionChange(canvas& document_to_keep) : document(document_to_keep), flags(FlagsOf(document_to_keep))
    {
        frisket_list_copy(friskets, document.friskets);
    }
    ~SelectionChange() override { frisket_list_dispose(friskets); }

    void Swap(bool, Rect&) override;

private:
    struct Flags {
        bool active, is_rect, from_paths, is_mask, path_mode, path_mode_alt;
        Rect op_rect, mask_bounds;
    };
    static Flags FlagsOf(const canvas& owner)
    {
        return {owner.selection_active,  owner.selection_is_rect, owner.selection_from_paths,
                owner.selection_is_mask, owner.path_mode,         owner.path_mode_alt,
                owner.op_rect,           owner.mask_bounds};
    }

    canvas& document;
    Flags flags;
    ListHead friskets;
};

void SelectionChange::Swap(bool, Rect&)
{
    const Flags before = std::exchange(flags, FlagsOf(document));
    exchange_lists(document.friskets, friskets);

    recompute_selection_marquee(nullptr);
    document.selection_active = before.active;
    document.selection_is_rect = before.is_rect;
    document.selection_from_paths = before.from_paths;
    document.selection_is_mask = before.is_mask;
    document.path_mode = before.path_mode;
    document.path_mode_alt = before.path_mode_alt;
    document.op_rect = before.op_rect;
    document.mask_bounds = before.mask_bounds;
    if (document.view && before.active != flags.active)
        set_marquee_visible(document.view, before.active);
}

} // namespace

std::unique_ptr<UndoChange> make_selection_change(canvas& document)
{
    return std::make_unique<SelectionChange>(document);
}
