#include "tavolin/document/compositing/row_compositing.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/compositing_passes.h"
#include "tavolin/document/compositing/impasto_runs.h"
#include "tavolin/document/compositing/layer_combine.h"
#include "tavolin/document/compositing/masked_copy.h"
#include "tavolin/document/compositing/shape_text_drawing.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/shape.h"

#include <algorithm>

namespace
{

constexpr uint32_t clear_white = 0xFFFFFFFF;

// Lays the visible layers of a document onto one run, from the bottom up.
class RunCompositor
{
public:
    RunCompositor(canvas& document, const DocumentRun& run, uint32_t* out)
        : m_document(document), m_run(run), m_out(out)
    {
    }

    RowOptions options;
    RunSubstitute substitute;
    ReliefForm relief = ReliefForm::KeepTransparency;

    void Composite()
    {
        std::fill_n(m_out, m_run.count, clear_white);
        if (!m_document.IsHidden())
            ReadDocument();
        CompositeLayers(nullptr);
        apply_relief(m_document, nullptr, m_run, m_out, relief, substitute);
        if (m_document.IsHidden() && !options.keep_transparency && !m_met_pixels)
            set_transparency_bytes(m_out, 0xFF, m_run.count);
    }

    // Onto the document's own pixels, whether they are shown or not, and without regard to masks.
    void CompositeBelow(const cruiser* stop)
    {
        m_is_below = true;
        ReadDocument();
        CompositeLayers(stop);
        apply_relief(m_document, stop, m_run, m_out, ReliefForm::Opaque, substitute);
    }

    void CompositeOne(const cruiser& item, const ItemOptions& how)
    {
        options.keep_transparency = how.keep_transparency;
        m_into_dye = how.into_dye;
        if (item.type != CruiserType::Group)
            CompositeItem(item, how.own_mask);
        if (how.members)
            CompositeMembers(item);
    }

private:
    // What is hidden may hold what is shown.
    void CompositeMembers(const cruiser& item)
    {
        if (!is_container(item))
            return;
        for (const cruiser& member : list_members<cruiser>(static_cast<const cruiser_group&>(item).members)) {
            if (!member.IsHidden() && member.type != CruiserType::Group)
                CompositeItem(member);
            CompositeMembers(member);
        }
    }

    // An effect changes what is seen: also the paint that is still wet.
    void ReadPainted(const picture& from, const DocumentRun& run, uint32_t* out) const
    {
        read_under_run(from.pixels, from, run, out);
        add_wet_paint(from, run, out);
        substitute.Cover(from, run, out);
    }

    void ReadDocument()
    {
        ReadPainted(m_document, m_run, m_out);
        if (options.opaque_base)
            set_transparency_bytes(m_out, 0xFF, m_run.count);
    }

    void CompositeLayers(const cruiser* stop)
    {
        cruiser_iterator walk(m_document.members, false, true);
        for (const cruiser* item = walk.next(); item && item != stop; item = walk.next())
            if (!item->IsHidden())
                CompositeItem(*item);
    }

    void CompositeItem(const cruiser& item, bool own_mask = true)
    {
        const bool masked = own_mask && !m_is_below && item.layer_mask && item.layer_mask->mask_enabled;
        if (masked)
            if (const cruiser* copy = current_masked_copy(m_document, const_cast<cruiser&>(item))) {
                for (; copy; copy = copy->masked_copy)
                    CompositeItem(*copy);
                return;
            }
        const DocumentRun::Part part = m_run.Inside(BoundsOf(item));
        if (part.count == 0)
            return;
        if (item.type == CruiserType::Shape)
            CompositeShape(static_cast<const shape&>(item), part);
        else if (item.type != CruiserType::Text)
            CompositeLayer(static_cast<const layer&>(item), part, masked);
        else if (IsPrinted(item))
            draw_shape_or_text(item, m_run, m_out, Target());
    }

    DrawingTarget Target() const
    {
        return m_into_dye                  ? DrawingTarget::Dye
               : options.keep_transparency ? DrawingTarget::Transparent
                                           : DrawingTarget::Opaque;
    }

    bool IsPrinted(const cruiser& item) const
    {
        return !options.vector_output || item.flags & cruiser_flag::prints_as_pixels;
    }

    // An effect may carry paint beyond what there was.
    const Rect& BoundsOf(const cruiser& item) const
    {
        return static_cast<const cruiser*>(substitute.target) == &item ? substitute.area : item.bounds;
    }

    void CompositeShape(const shape& item, const DocumentRun::Part& part)
    {
        if (!IsPrinted(item))
            return;
        // Brushes that clone leave pictures, too, which differ by a level or two from what is drawn here.
        const bool is_rendered = item.flags & cruiser_flag::prints_as_pixels &&
                                 (item.rendered || !(item.flags & shape_flag::filled)) &&
                                 (item.rendered_stroke || !(item.flags & shape_flag::stroked));
        if (!is_rendered) {
            draw_shape_or_text(item, m_run, m_out, Target());
            return;
        }
        for (const picture* rendered : {item.rendered, item.rendered_stroke})
            if (rendered)
                Combine(*rendered, part, ReadPixels(*rendered, part));
    }

    void CompositeLayer(const layer& item, const DocumentRun::Part& part, bool masked)
    {
        uint32_t* pixels = ReadPixels(item, part);
        if (masked)
            weaken_by_mask(item, m_run.From(part), pixels);
        Combine(item, part, pixels);
        m_met_pixels = true;
    }

    uint32_t* ReadPixels(const picture& from, const DocumentRun::Part& part)
    {
        m_row.resize(m_run.count);
        ReadPainted(from, m_run.From(part), m_row.data());
        return m_row.data();
    }

    void Combine(const picture& from, const DocumentRun::Part& part, uint32_t* pixels)
    {
        if (options.keep_transparency) {
            CombineOnClear(static_cast<const layer&>(from), part, pixels);
            return;
        }
        Lay(layer_float_combine_setup(&from, false), part, pixels);
    }

    void CombineOnClear(const layer& from, const DocumentRun::Part& part, uint32_t* pixels)
    {
        TakeCoverage(from, pixels, part.count);
        uint32_t* const out = m_out + part.start;
        const bool is_dye = from.composite_method == dye_method;
        if (is_dye && m_into_dye)
            lay_dye_on_dye(out, pixels, part.count, from.opacity);
        else if (is_dye)
            lay_dye_on_clear(out, pixels, part.count, from.opacity);
        else if (from.composite_method == normal_method)
            lay_paint_on_clear(out, pixels, part.count, from.opacity);
        else {
            m_before.assign(out, out + part.count);
            Lay(colour_combine_setup(from.composite_method, from.opacity, true), part, pixels);
            if (from.composite_method != dissolve_method)
                KeepColours(pixels, out);
        }
    }

    // Layers may ignore or reverse their transparency. Where there may be nothing below, their pixels have to tell.
    static void TakeCoverage(const layer& from, uint32_t* pixels, int count)
    {
        if (from.masking_on && !from.masking_inverted)
            return;
        for (int i = 0; i < count; ++i)
            pixels[i] = from.masking_on ? pixels[i] ^ 0xFF000000 : pixels[i] & 0x00FFFFFF;
    }

    // A picture must not lose a level each time that something is laid over it: what is clear changes nothing, and what
    // lies on nothing keeps its colour.
    void KeepColours(const uint32_t* pixels, uint32_t* out) const
    {
        for (size_t i = 0; i < m_before.size(); ++i) {
            if (pixels[i] >> 24 == 0xFF)
                out[i] = m_before[i];
            else if (out[i] >> 24 != 0xFF && m_before[i] >> 24 == 0xFF)
                out[i] = (out[i] & 0xFF000000) | (pixels[i] & 0xFFFFFF);
        }
    }

    void Lay(const PaintCombiner& combiner, const DocumentRun::Part& part, const uint32_t* pixels)
    {
        combiner.Lay(m_out + part.start, pixels, part.count, [&](int i) {
            const int along = part.start + i;
            return Point{int16_t(m_run.v + (m_run.vertical ? along : 0)),
                         int16_t(m_run.h + (m_run.vertical ? 0 : along))};
        });
    }

    canvas& m_document;
    const DocumentRun m_run;
    uint32_t* m_out;
    std::vector<uint32_t> m_row;
    std::vector<uint32_t> m_before;
    bool m_is_below = false;
    bool m_into_dye = false;
    bool m_met_pixels = false;
};

void fill_with_background(uint32_t* out, int count)
{
    std::fill_n(out, count, view_background_color());
}

// The columns of a row that lie inside the document.
DocumentRun::Part part_inside(const canvas& document, int v, int h, int count)
{
    return DocumentRun{v, h, count}.Inside(document.Whole());
}

} // namespace

void composite_row(canvas* document, int v, int h, int count, uint32_t* out, const RowOptions& options)
{
    RunCompositor run(*document, {v, h, count}, out);
    run.options = options;
    run.relief = options.opaque_base ? ReliefForm::Opaque : ReliefForm::KeepTransparency;
    run.Composite();
}

void composite_column(canvas* document, int v, int h, int count, uint32_t* out, const RowOptions& options)
{
    RunCompositor run(*document, {v, h, count, true}, out);
    run.options = options;
    run.relief = options.opaque_base ? ReliefForm::Opaque : ReliefForm::KeepTransparency;
    run.Composite();
}

void composite_row_clamped(canvas* document, int v, int h, int count, uint32_t* out)
{
    fill_with_background(out, count);
    const DocumentRun::Part part = part_inside(*document, v, h, count);
    if (part.count > 0)
        composite_row(document, v, h + part.start, part.count, out + part.start);
}

void composite_row_below(canvas* document, const picture* stop_layer, int v, int h, int count, uint32_t* out)
{
    RunCompositor(*document, {v, h, count}, out).CompositeBelow(stop_layer);
}

void composite_column_below(canvas* document, const picture* stop_layer, int v, int h, int count, uint32_t* out)
{
    RunCompositor(*document, {v, h, count, true}, out).CompositeBelow(stop_layer);
}

void composite_item_row(canvas* document, const cruiser& item, int v, int h, int count, uint32_t* row,
                        const ItemOptions& options)
{
    RunCompositor(*document, {v, h, count}, row).CompositeOne(item, options);
}

void composite_rect(canvas* document, uint32_t* out, int rows, int row_pixels, const Rect& area)
{
    reset_impasto_row_cache();
    for (int row = 0; row < std::min(rows, rect_height(area)); ++row) {
        RunCompositor run(*document, {area.top + row, area.left, std::min(row_pixels, rect_width(area))},
                          out + int64_t(row) * row_pixels);
        run.relief = ReliefForm::Opaque;
        run.Composite();
    }
}

void composite_preview_rect(canvas* document, uint32_t* out, int rows, int row_pixels, const Rect& area,
                            const PreviewSubstitute& substitute)
{
    reset_impasto_row_cache();
    const bool takes_part = substitute.target == document || substitute.shown;
    const RunSubstitute canvas = {document, substitute.canvas, row_pixels, area};
    for (int row = 0; row < std::min(rows, rect_height(area)); ++row) {
        const int64_t start = int64_t(row) * row_pixels;
        const int count = std::min(row_pixels, rect_width(area));
        fill_with_background(out + start, count);
        const DocumentRun::Part part = part_inside(*document, area.top + row, area.left, count);
        if (part.count == 0)
            continue;
        RunCompositor run(*document, {area.top + row, area.left + part.start, part.count}, out + start + part.start);
        run.relief = ReliefForm::Opaque;
        if (takes_part)
            run.substitute = {substitute.target, substitute.pixels, row_pixels, area, &canvas, substitute.heights};
        run.Composite();
    }
}

void composite_layer_row_shaded(canvas* document, const picture* object, int v, int h, int count, uint32_t* out)
{
    read_layer_row(object, v, h, count, out);
    const auto* const above = object == document ? nullptr : static_cast<const layer*>(object);
    const bool has_relief =
        above ? has_own_relief(*above) && above->depth_method != 0 : database_ref_is_valid(document->depth_plane);
    if (shows_relief(*document) && has_relief)
        light_layer_row(*document->impasto_map, *object, v, h, count, out);
}

void read_layer_row(const picture* source, int v, int h, int count, uint32_t* out)
{
    read_painted_run(*source, {v + source->origin_v, h + source->origin_h, count}, out);
}

double covered_share(const canvas& document, const layer& object, int around)
{
    const auto is_covered = [&](int v, int h) {
        constexpr uint32_t half_clear = 0x80000000;
        uint32_t pixel = half_clear;
        v = std::clamp(v, 0, document.height - 1);
        h = std::clamp(h, 0, document.width - 1);
        read_layer_row(&object, v - object.origin_v, h - object.origin_h, 1, &pixel);
        return pixel < half_clear;
    };
    constexpr int places = 16;
    int covered = 0;
    for (int row = 0; row < places; ++row)
        for (int column = 0; column < places; ++column) {
            const int v = (2 * row + 1) * document.height / (2 * places);
            const int h = (2 * column + 1) * document.width / (2 * places);
            covered += is_covered(v, h) && (around == 0 || (is_covered(v - around, h) && is_covered(v + around, h) &&
                                                            is_covered(v, h - around) && is_covered(v, h + around)));
        }
    return double(covered) / (places * places);
}

void set_transparency_bytes(uint32_t* pixels, uint8_t value, int count)
{
    for (int i = 0; i < count; ++i)
        pixels[i] = (pixels[i] & 0x00FFFFFF) | uint32_t(value) << 24;
}
