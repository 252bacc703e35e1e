#include "tavolin/fills/fill_target.h"

#include "bristlon/dynamic/deposit.h"
#include "bristlon/shared/pixels.h"
#include "riplib/picture_database.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/hidden_layers.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/mask_values.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/layers/layer_options.h"
#include "tavolin/layers/operation_target.h"
#include "tavolin/layers/plugin_layers.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/undo/undo_steps.h"

#include <algorithm>
#include <vector>

namespace
{

class PictureToFill : public FillTarget
{
public:
    PictureToFill(canvas& document, picture& target)
        : FillTarget(document), m_target(target), m_has_transparency(!target.is_canvas && !preserves_transparency())
    {
    }

    Rect Place() const override { return moved_rect(m_target.Whole(), m_target.origin_h, m_target.origin_v); }
    bool HasTransparency() const override { return m_has_transparency; }
    picture& Pixels() const override { return m_target; }

    void Read(int row, int column, int count, uint32_t* pixels) const override
    {
        read_layer_row(&m_target, row, column, count, pixels);
    }
    void Write(int row, int column, int count, const uint32_t* pixels) override
    {
        if (m_has_transparency)
            m_target.pixels->pb_put(row, column, count, pixels);
        else
            m_target.pixels->pb_put_nomask(row, column, count, pixels);
    }

private:
    void PrepareUndo(const Rect& area, int16_t name_id) override
    {
        if (m_target.is_canvas)
            prepare_undo(&m_document, false, name_id);
        else
            prepare_undo_layer(&m_document, &m_target, false, name_id);
        undo_entry_alias_rect(moved_rect(area, -Place().left, -Place().top));
        dry_within_step(m_target);
    }
    void TakeIn(const Rect& area) override
    {
        if (m_has_transparency)
            m_target.bounds = is_empty_rect(m_target.bounds) ? area : united_rects(m_target.bounds, area);
    }

    picture& m_target;
    const bool m_has_transparency;
};

// Colours become values by their brightness.
class MaskToFill : public FillTarget
{
public:
    MaskToFill(canvas& document, const MaskValues& mask) : FillTarget(document), m_mask(mask) {}

    Rect Place() const override { return m_mask.Place(); }
    bool IsMask() const override { return true; }
    picture& Pixels() const override { return m_document; }

    void Read(int row, int column, int count, uint32_t* pixels) const override
    {
        std::vector<uint8_t> values(static_cast<size_t>(count));
        m_mask.Read(row + Place().top, column + Place().left, count, values.data());
        std::ranges::transform(values, pixels, [](uint8_t value) { return value * 0x010101u; });
    }
    void Write(int row, int column, int count, const uint32_t* pixels) override
    {
        std::vector<uint8_t> values(static_cast<size_t>(count));
        std::transform(pixels, pixels + count, values.begin(),
                       [](uint32_t pixel) { return uint8_t(luminance(pixel)); });
        m_mask.Write(row + Place().top, column + Place().left, count, values.data());
    }

private:
    void PrepareUndo(const Rect& area, int16_t name_id) override { prepare_undo_of_mask(m_document, area, name_id); }
    const MaskValues m_mask;
};

} // namespace

void FillTarget::Begin(const Rect& area, int16_t name_id)
{
    m_change.emplace(m_document);
    PrepareUndo(area, name_id);
}

void FillTarget::Finish(const Rect& area)
{
    TakeIn(area);
    m_change->Redraw(area);
    m_change->Finish();
    m_change.reset();
    if (!IsMask())
        remind_of_hidden_layer(Pixels());
}

std::unique_ptr<FillTarget> find_fill_target(canvas& document)
{
    if (refuse_locked_target(document))
        return nullptr;
    if (const MaskValues mask(document); mask.Exist())
        return std::make_unique<MaskToFill>(document, mask);
    get_operation_target(&document); // what floats on the layer becomes part of it
    picture* const target = committed_picture(document);
    return target ? std::make_unique<PictureToFill>(document, *target) : nullptr;
}

bool refuse_empty_layer(const FillTarget& target)
{
    const auto* const filled = target.IsMask() ? nullptr : dynamic_cast<const layer*>(&target.Pixels());
    if (!filled || filled->is_canvas || !preserves_transparency() || is_script_playing() || content_area(*filled))
        return false;
    message_box_by_key("Empty Layer Stays Empty");
    return true;
}

uint32_t pixel_under_paint(const FillTarget& target, uint32_t pixel, uint32_t paint, int coverage)
{
    if (coverage <= 0)
        return pixel;
    if (target.IsMask())
        paint = uint32_t(luminance(paint)) * 0x010101;
    if (coverage >= bristlon::full_amount)
        return target.HasTransparency() ? paint : (pixel & 0xFF000000) | paint;
    if (target.HasTransparency())
        return bristlon::mix_paint_transparent(paint, pixel, coverage);
    return (pixel & 0xFF000000) | blend_pixels(pixel, paint, uint16_t(coverage));
}
