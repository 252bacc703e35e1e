#include "tavolin/undo/selection_change.h"

#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/row_bands.h"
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
    explicit SelectionChange(canvas& document_to_keep) : m_document(document_to_keep), m_flags(document_to_keep)
    {
        frisket_list_copy(m_friskets, m_document.friskets);
    }

    void Swap(bool, Rect&) override
    {
        const SelectionFlags before = std::exchange(m_flags, SelectionFlags(m_document));
        exchange_lists(m_document.friskets, m_friskets);
        before.SetIn(m_document);
        if (m_document.view && before.active != m_flags.active)
            set_marquee_visible(m_document.view, before.active);
        show_picked_feather();
    }

private:
    canvas& m_document;
    SelectionFlags m_flags;
    frisket_list m_friskets;
};

// What is selected in the rows of a picture, as runs: of one value, or of several that differ.
class MaskRows
{
public:
    void Add(std::span<const uint32_t> pixels)
    {
        m_row.resize(pixels.size());
        std::ranges::transform(pixels, m_row.begin(), [](uint32_t pixel) { return uint8_t(pixel >> 24); });
        if (m_count == 0 || m_row != m_above) { // rectangles take no room
            m_starts.push_back({m_count, m_runs.size()});
            AddRuns(m_row);
            m_above.swap(m_row);
        }
        ++m_count;
    }

    void End()
    {
        m_row = m_above = {};
        m_runs.shrink_to_fit();
    }

    // Into the top bytes, from the first row on; these may be asked for in order only.
    class Reader
    {
    public:
        explicit Reader(const MaskRows& rows) : m_rows(rows) {}

        void Read(size_t v, std::span<uint32_t> pixels)
        {
            if (m_next == m_rows.m_starts.size() || m_rows.m_starts[m_next].row != v)
                return; // as the row above
            const uint8_t* run = &m_rows.m_runs[m_rows.m_starts[m_next++].run];
            for (size_t done = 0; done < pixels.size();) {
                const size_t count = size_t(run[0] & 0x7F) << 8 | run[1];
                const bool is_one_value = run[0] & of_one_value;
                run += 2;
                for (size_t i = 0; i < count; ++i)
                    pixels[done + i] = uint32_t(run[is_one_value ? 0 : i]) << 24;
                run += is_one_value ? 1 : count;
                done += count;
            }
        }

    private:
        const MaskRows& m_rows;
        size_t m_next = 0;
    };

private:
    static constexpr uint8_t of_one_value = 0x80; // beside the count, whose high byte comes first

    void AddRuns(std::span<const uint8_t> row)
    {
        constexpr ptrdiff_t worth_a_run = 6;
        auto done = row.begin();
        for (auto first = done; first != row.end();) {
            const auto end = std::find_if(first, row.end(), [value = *first](uint8_t each) { return each != value; });
            if (end - first >= worth_a_run) {
                AddRun({done, first}, 0);
                AddRun({first, end}, of_one_value);
                done = end;
            }
            first = end;
        }
        AddRun({done, row.end()}, 0);
    }

    void AddRun(std::span<const uint8_t> values, uint8_t kind)
    {
        if (values.empty())
            return;
        m_runs.push_back(uint8_t(kind | values.size() >> 8));
        m_runs.push_back(uint8_t(values.size()));
        m_runs.insert(m_runs.end(), values.begin(), kind == of_one_value ? values.begin() + 1 : values.end());
    }

    struct Start {
        size_t row, run;
    };
    std::vector<Start> m_starts; // of rows that are not as the one above
    std::vector<uint8_t> m_runs;
    std::vector<uint8_t> m_row, m_above;
    size_t m_count = 0;
};

class MaskChange : public UndoChange
{
public:
    explicit MaskChange(canvas& document) : m_document(document), m_bands(document.Whole()), m_other(Present()) {}

    // All of it or nothing: where memory runs out the document keeps the mask that it has.
    void Swap(bool undo, Rect&) override
    {
        if (undo != m_holds_before) // since the last time
            return;
        std::vector<MaskRows> now = Present();
        m_bands.ForEach([this](size_t band, int first, int end) {
            const auto count = size_t(m_document.width);
            uint32_t pixels[max_picture_side], wanted[max_picture_side]; // which need no memory
            MaskRows::Reader other(m_other[band]);
            for (int v = first; v < end; ++v) {
                m_document.pixels->pb_get(v, 0, m_document.width, pixels);
                other.Read(size_t(v - first), {wanted, count});
                if (!std::equal(pixels, pixels + count, wanted,
                                [](uint32_t a, uint32_t b) { return (a ^ b) < 0x1000000; }))
                    m_document.pixels->pb_put_alpha(v, 0, m_document.width, wanted);
            }
        });
        m_other.swap(now);
        m_holds_before = !undo;
    }

private:
    std::vector<MaskRows> Present() const
    {
        std::vector<MaskRows> rows(m_bands.Count());
        m_bands.ForEach([&](size_t band, int first, int end) {
            std::vector<uint32_t> pixels(size_t(m_document.width));
            for (int v = first; v < end; ++v) {
                m_document.pixels->pb_get(v, 0, m_document.width, pixels.data());
                rows[band].Add(pixels);
            }
            rows[band].End();
        });
        return rows;
    }

    canvas& m_document;
    const RowBands m_bands;
    std::vector<MaskRows> m_other; // of each band
    bool m_holds_before = true;    // the change, else what it made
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
    recompute_selection_marquee(document, nullptr);
    flags.SetIn(document);
}
