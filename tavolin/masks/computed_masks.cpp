#include "tavolin/masks/computed_masks.h"

#include "riplib/picture_database.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/compositing/thumbnails.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/mask_values.h"
#include "tavolin/document/pixels/colour_blending.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/layers/operation_target.h"
#include "tavolin/masks/channel_commands.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/selection/vanishing_selection.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"

#include <algorithm>
#include <vector>

namespace
{

// Computes the rows of an area of the document and hands them on.
class RowComputer
{
public:
    RowComputer(const picture& source, const Rect& area, const ComputeValues& compute)
        : m_source(source),
          m_area(area),
          m_compute(compute),
          m_pixels(size_t(rect_width(area))),
          m_values(m_pixels.size())
    {
    }

    // False: the painter has stopped it.
    template <class Take>
    bool Run(const Take& take)
    {
        constexpr int16_t messages = 1, making_mask = 228;
        const BusyCursor busy;
        const ProgressScope progress(indexed_text(messages, making_mask));
        bool stopped = false;
        for (int v = m_area.top; v < m_area.bottom && !stopped; ++v) {
            read_layer_row(&m_source, v - m_source.origin_v, m_area.left - m_source.origin_h, int(m_pixels.size()),
                           m_pixels.data());
            if (!m_source.is_canvas)
                std::ranges::transform(m_pixels, m_pixels.begin(), without_clear_colour);
            m_compute({v, m_area.left, m_pixels, m_values});
            take(v, m_pixels, m_values);
            stopped = progress_update(float(v - m_area.top) / float(rect_height(m_area)), true);
        }
        return !stopped;
    }

private:
    const picture& m_source;
    const Rect m_area;
    const ComputeValues& m_compute;
    std::vector<uint32_t> m_pixels;
    std::vector<uint8_t> m_values;
};

channel_item* current_channel(const canvas& document)
{
    channel_item* const item = document.current_channel_item;
    return item && item->kind >= ChannelKind::DocumentChannel ? item : nullptr;
}

channel_item* add_shown_channel(canvas& document)
{
    constexpr int16_t new_channel_name = 269; // of the undo step
    channel_item* const item = add_alpha_channel(document, {}, new_channel_name);
    if (item) {
        select_channel_item(&document, item);
        set_channel_item_shown(&document, item, true);
    }
    return item;
}

// Clear pixels of a layer have no colour that could be chosen.
void raise_to_transparency(const std::vector<uint32_t>& pixels, std::vector<uint8_t>& values)
{
    std::ranges::transform(pixels, values, values.begin(),
                           [](uint32_t pixel, uint8_t value) { return std::max(value, uint8_t(pixel >> 24)); });
}

// Where less is selected, more of the old value stays.
void keep_protected(const canvas& document, int row, int column, const std::vector<uint8_t>& old,
                    std::vector<uint8_t>& values)
{
    std::vector<uint32_t> selection(values.size());
    document.pixels->pb_get(row, column, int(values.size()), selection.data());
    for (size_t i = 0; i < values.size(); ++i)
        values[i] = uint8_t(values[i] + (old[i] - values[i]) * int(selection[i] >> 24) / 255);
}

} // namespace

bool compute_selection(canvas& document, const picture& source, int16_t name_id, const ComputeValues& compute)
{
    const Rect area = common_rect(document.Whole(), source.is_canvas ? document.Whole() : source.bounds);
    if (is_empty_rect(area))
        return false;
    DocumentChange change(document);
    VanishingSelection before(document);
    prepare_undo_selection(&document, name_id);
    forget_selection(&document);
    std::vector<uint32_t> selection(size_t(rect_width(area)));
    const auto select = [&](int v, const std::vector<uint32_t>& pixels, std::vector<uint8_t>& values) {
        if (!source.is_canvas)
            raise_to_transparency(pixels, values);
        std::ranges::transform(values, selection.begin(), [](uint8_t value) { return uint32_t(value) << 24; });
        document.pixels->pb_put_alpha(v, area.left, int(selection.size()), selection.data());
    };
    if (!RowComputer(source, area, compute).Run(select))
        return false;
    show_new_selection(&document);
    before.Finish();
    change.IsDrawn();
    change.Finish();
    return true;
}

bool compute_channel(canvas& document, const picture& source, int16_t name_id, ChannelTarget target,
                     const ComputeValues& compute)
{
    const bool of_colours = target == ChannelTarget::New; // those of all the picture
    const bool merges = !get_operation_target(&document, true).rect_only && !of_colours;
    channel_item* item = of_colours ? nullptr : current_channel(document);
    if (item && refuse_locked_channel(document, *item))
        return false;
    const Rect place = item ? MaskValues(document, item).Place() : document.Whole();
    const Rect area = of_colours ? place : common_rect(common_rect(document.op_rect, document.Whole()), place);
    if (is_empty_rect(area))
        return false;
    DocumentChange change(document);
    if (item)
        prepare_undo_of_mask(document, *item, area, name_id);
    else if (!(item = add_shown_channel(document)))
        return false;
    const MaskValues mask(document, item);
    std::vector<uint8_t> old(size_t(rect_width(area)));
    const auto store = [&](int v, const std::vector<uint32_t>& pixels, std::vector<uint8_t>& values) {
        if (of_colours && !source.is_canvas)
            raise_to_transparency(pixels, values);
        if (merges) {
            mask.Read(v, area.left, int(old.size()), old.data());
            keep_protected(document, v, area.left, old, values);
        }
        mask.Write(v, area.left, int(values.size()), values.data());
    };
    if (!RowComputer(source, area, compute).Run(store))
        return false;
    if (picture_has_selection(&document)) {
        const ScriptRecordingPause one_record;
        undo_entry_save_selection(&document);
        clear_selection(&document);
    }
    forget_thumbnails(item->channel);
    change.Finish();
    return true;
}
