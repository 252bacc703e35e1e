#include "tavolin/undo/selection_change.h"

#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/marquee.h"
#include "tavolin/upcalls/position_readouts.h"

#include <algorithm>
#include <span>
#include <vector>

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
        show_picked_feather();
    }

private:
    canvas& document;
    SelectionFlags flags;
    ListHead friskets;
};

constexpr uint32_t unselected = 0xFF, top_byte = 0xFF000000;

// What is selected in the rows of a picture, from the first selected pixel of each to its last.
class MaskRows
{
    struct Row {
        size_t left;
        std::vector<uint8_t> values;
        bool operator==(const Row&) const = default;
    };
    struct Rows {
        size_t first; // of those that are alike
        Row row;
    };

public:
    void Add(std::span<const uint32_t> pixels)
    {
        const auto is_selected = [](uint32_t pixel) { return pixel >> 24 != unselected; };
        const auto first = std::ranges::find_if(pixels, is_selected);
        const auto end = std::find_if(pixels.rbegin(), std::make_reverse_iterator(first), is_selected).base();
        Row row = {size_t(first - pixels.begin()), std::vector<uint8_t>(size_t(end - first))};
        std::transform(first, end, row.values.begin(), [](uint32_t pixel) { return uint8_t(pixel >> 24); });
        if (m_rows.empty() || m_rows.back().row != row) // rectangles take no room
            m_rows.push_back({m_count, std::move(row)});
        ++m_count;
    }

    // Into the top bytes, from the first row on; these may be asked for in order only.
    class Reader
    {
    public:
        explicit Reader(const MaskRows& rows) : m_next(rows.m_rows.begin()), m_end(rows.m_rows.end()) {}

        void Read(size_t v, std::span<uint32_t> pixels)
        {
            if (m_next == m_end || m_next->first != v)
                return; // as the row above
            const Row& row = m_next++->row;
            std::ranges::fill(pixels, top_byte);
            std::ranges::transform(row.values, pixels.begin() + ptrdiff_t(row.left),
                                   [](uint8_t value) { return uint32_t(value) << 24; });
        }

    private:
        std::vector<Rows>::const_iterator m_next, m_end;
    };

private:
    std::vector<Rows> m_rows;
    size_t m_count = 0;
};

class MaskChange : public UndoChange
{
public:
    explicit MaskChange(canvas& document) : m_document(document)
    {
        std::vector<uint32_t> pixels(size_t(document.width));
        for (int v = 0; v < document.height; ++v) {
            document.pixels->pb_get(v, 0, document.width, pixels.data());
            m_other.Add(pixels);
        }
    }

    void Swap(bool, Rect&) override
    {
        MaskRows now;
        MaskRows::Reader before(m_other);
        std::vector<uint32_t> pixels(size_t(m_document.width)), wanted(pixels.size());
        for (int v = 0; v < m_document.height; ++v) {
            m_document.pixels->pb_get(v, 0, m_document.width, pixels.data());
            now.Add(pixels);
            before.Read(size_t(v), wanted);
            if (!std::ranges::equal(pixels, wanted, [](uint32_t a, uint32_t b) { return (a ^ b) < 0x1000000; }))
                m_document.pixels->pb_put_alpha(v, 0, m_document.width, wanted.data());
        }
        m_other = std::move(now);
    }

private:
    canvas& m_document;
    MaskRows m_other;
};

} // namespace

std::unique_ptr<UndoChange> make_mask_change(canvas& document)
{
    return std::make_unique<MaskChange>(document);
}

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
