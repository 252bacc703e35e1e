#include "tavolin/layers/look_in_place.h"

#include "nxcore/memory/thread_errors.h"
#include "platform/renderer/density_tables.h"
#include "platform/renderer/depth.h"
#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/impasto_runs.h"
#include "tavolin/document/compositing/layer_combine.h"
#include "tavolin/document/compositing/masked_copy.h"
#include "tavolin/document/compositing/relief_weight.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/shape.h"
#include "tavolin/layers/part_masks.h"
#include "tavolin/layers/shown_item.h"
#include "tavolin/text/text_object.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdlib>
#include <optional>
#include <set>
#include <utility>
#include <vector>

namespace
{

constexpr int channel_shifts[] = {0, 8, 16};
constexpr int rounding = 1, rounding_of_several = 3; // in levels of a channel

int channel_of(uint32_t pixel, int shift)
{
    return int(pixel >> shift & 0xFF);
}

bool is_close(uint32_t a, uint32_t b, int most)
{
    return std::ranges::all_of(channel_shifts, [a, b, most](int shift) {
        return std::abs(channel_of(a, shift) - channel_of(b, shift)) <= most;
    });
}

// Normal paint that makes the wanted colour of the one below it, and covers no less than before. It is seen through a
// mask, whose value is not 0. Where that lets too little pass, `open` may give it another one.
template <class Open>
uint32_t paint_between(uint32_t below, uint32_t wanted, int coverage, int mask, const Open& open)
{
    int seen = coverage * mask / 255;
    for (const int shift : channel_shifts) {
        const int from = channel_of(below, shift), way = channel_of(wanted, shift) - from;
        const int room = way > 0 ? 255 - from : from;
        if (way != 0)
            seen = std::max(seen, (std::abs(way) * 255 + room - 1) / room);
    }
    if (seen == 0)
        return 0xFF000000 | (below & 0xFFFFFF);
    mask = open(seen);
    coverage = std::min((seen * 255 + mask - 1) / mask, 255);
    seen = std::max(coverage * mask / 255, 1);
    uint32_t paint = uint32_t(255 - coverage) << 24;
    for (const int shift : channel_shifts) {
        const int from = channel_of(below, shift), way = channel_of(wanted, shift) - from;
        const int colour = from + (way * 510 + (way < 0 ? -seen : seen)) / (2 * seen);
        paint |= uint32_t(std::clamp(colour, 0, 255)) << shift;
    }
    return paint;
}

uint32_t differing_channels(uint32_t a, uint32_t b)
{
    uint32_t channels = 0;
    for (const int shift : channel_shifts)
        if (channel_of(a, shift) != channel_of(b, shift))
            channels |= 0xFFu << shift;
    return channels;
}

uint32_t lighter_by(uint32_t paint, int levels)
{
    uint32_t made = paint & 0xFF000000;
    for (const int shift : channel_shifts)
        made |= uint32_t(std::clamp(channel_of(paint, shift) + levels, 0, 255)) << shift;
    return made;
}

struct MatchedPaint {
    uint32_t paint;
    uint32_t missed; // channels that don't show the wanted colour
};

// Moves each channel to the nearest value that shows the wanted one, as far as nobody would see it on another ground.
MatchedPaint nearest_match(const PaintCombiner& combiner, uint32_t below, uint32_t wanted, uint32_t paint)
{
    constexpr int most_levels = 2, together = 16;
    const int coverage = int(255 - (paint >> 24));
    const int farthest = std::min(most_levels * 255 / std::max(coverage, 1), 255);
    MatchedPaint found = {paint, 0x00FFFFFF};
    std::array<uint32_t, together> tried, seen;
    for (int first = 0; found.missed != 0 && first <= 2 * farthest; first += together) {
        const int count = std::min(together, 2 * farthest + 1 - first);
        for (int i = 0; i < count; ++i) {
            const int number = first + i, step = (number + 1) / 2; // 0, 1, -1, 2, -2 ...
            tried[i] = lighter_by(paint, number % 2 != 0 ? step : -step);
            seen[i] = below;
        }
        combiner.Lay(seen.data(), tried.data(), count, Point{});
        for (int i = 0; i < count; ++i) {
            const uint32_t hit = found.missed & ~differing_channels(seen[i], wanted);
            found = {(found.paint & ~hit) | (tried[i] & hit), found.missed & ~hit};
        }
    }
    return found;
}

// Dye of another coverage that has as much density.
uint32_t dye_with_coverage(uint32_t dye, int coverage)
{
    const int before = int(255 - (dye >> 24));
    uint32_t made = uint32_t(255 - coverage) << 24;
    for (const int shift : channel_shifts) {
        const int density = getAbsorptionTable()[channel_of(dye, shift)] * before / coverage;
        made |= uint32_t(getDensityTable()[std::min(density, density_table_size - 1)]) << shift;
    }
    return made;
}

// On dark paint a level is so much density that it would show anywhere else.
bool is_dark(uint32_t colour, uint32_t channels)
{
    constexpr int darkest = 48;
    return std::ranges::any_of(channel_shifts, [=](int shift) {
        return (channels >> shift & 0xFF) != 0 && channel_of(colour, shift) < darkest;
    });
}

// The paint shows nearly the wanted colour: this shows it to the last level, where that is possible with about as much
// coverage. Of dye only the density counts, so that it may have much more.
uint32_t exact_paint(const PaintCombiner& combiner, uint32_t below, uint32_t wanted, uint32_t paint, int method)
{
    constexpr int few = 6;
    const bool is_dye = method == dye_method;
    MatchedPaint found = nearest_match(combiner, below, wanted, paint);
    const auto try_coverage = [&](int coverage) {
        uint32_t other = uint32_t(255 - coverage) << 24 | (paint & 0xFFFFFF);
        if (is_dye)
            other = dye_with_coverage(paint, coverage);
        else if (method == normal_method)
            other = paint_between(below, wanted, coverage, 255, [](int) { return 255; });
        found = nearest_match(combiner, below, wanted, other);
    };
    const int coverage = int(255 - (paint >> 24)), least = std::max(coverage - few, 1);
    const int most = std::min((is_dye && !is_dark(below, found.missed) ? 2 * coverage : coverage) + few, 255);
    for (int more = coverage + 1; more <= most && found.missed != 0; ++more)
        try_coverage(more);
    for (int less = coverage - 1; less >= least && found.missed != 0; --less)
        try_coverage(less);
    if (found.missed != 0)
        return paint;
    // By each channel alone, which is not enough where a method looks at whole colours.
    combiner.Lay(&below, &found.paint, 1, Point{});
    return differing_channels(below, wanted) == 0 ? found.paint : paint;
}

// With the least coverage by which Dissolve still shows it at that place.
uint32_t thinnest_grain(uint32_t colour, Point place)
{
    const PaintCombiner dissolve = colour_combine_setup(dissolve_method, 0xFFFF, false);
    colour &= 0xFFFFFF;
    const auto with = [colour](int coverage) { return uint32_t(255 - coverage) << 24 | colour; };
    int least = 1, most = 255;
    while (least < most) {
        const int middle = (least + most) / 2;
        uint32_t shown = ~colour & 0xFFFFFF;
        const uint32_t paint = with(middle);
        dissolve.Lay(&shown, &paint, 1, place);
        (shown == colour ? most : least) = shown == colour ? middle : middle + 1;
    }
    return with(least);
}

// All that shows of the items is laid down by these.
std::set<int> methods_of(std::span<cruiser* const> items)
{
    std::set<int> methods;
    for (cruiser* const item : items)
        for_each_shown(*item, [&methods](const cruiser& part) {
            for (const int method : methods_of_item(part))
                methods.insert(is_normal_method(method) ? int(normal_method) : method);
        });
    return methods;
}

bool looks_below(int method)
{
    return method != normal_method && method != dissolve_method;
}

bool some_replace_relief(std::span<cruiser* const> items)
{
    bool found = false;
    for (cruiser* const item : items)
        for_each_shown(*item, [&found](const cruiser& part) {
            found = found || (part.type == CruiserType::Image &&
                              static_cast<const layer&>(part).depth_method == replacing_depth &&
                              has_own_relief(static_cast<const layer&>(part)));
        });
    return found;
}

// What these methods leave as it is. Several layers are one by the look that they have on it.
std::optional<uint32_t> neutral_colour(int method)
{
    constexpr uint32_t white = 0x00FFFFFF, black = 0;
    switch (method) {
    case second_multiply_method:
    case multiply_method:
    case darken_method:
        return white;
    case screen_method:
    case lighten_method:
        return black;
    }
    return {};
}

// What shows below the uppermost item but the items themselves, the lowest first. False when it was met.
bool collect_below(const cruiser_group& holder, std::span<cruiser* const> items, std::vector<const cruiser*>& below)
{
    for (const cruiser& member : list_members<cruiser>(holder.members)) {
        if (&member == items.back())
            return false;
        if (std::ranges::find(items, &member) != items.end())
            continue;
        if (!member.IsHidden() && member.type != CruiserType::Group)
            below.push_back(&member);
        if (is_container(member) && !collect_below(static_cast<const cruiser_group&>(member), items, below))
            return false;
    }
    return true;
}

// Lends a layer the mask that it will have.
class LentMask
{
public:
    LentMask(layer& to, layer_mask_channel* mask) : m_to(to) { to.layer_mask = mask; }
    ~LentMask() { m_to.layer_mask = nullptr; }
    LentMask(const LentMask&) = delete;
    LentMask& operator=(const LentMask&) = delete;

private:
    layer& m_to;
};

// The mask of the new layer counts, too, when it has one.
class LookInPlace
{
public:
    // `opens_mask`: the new layer has a mask of its own, which may change where its paint could not be seen enough.
    LookInPlace(canvas& document, std::span<cruiser* const> items, layer& made, OwnMask mask, bool opens_mask = false)
        : m_document(document),
          m_items(items),
          m_made(made),
          m_mask(mask),
          m_opens_mask(opens_mask),
          m_area(common_rect(document.Whole(), made.bounds)),
          m_below(size_t(std::max(rect_width(m_area), 0))),
          m_wanted(m_below),
          m_shown(m_below),
          m_paint(m_below),
          m_seen_through(m_below.size(), 255)
    {
        collect_below(document, items, m_lower);
    }

    // False when the items look otherwise as one layer with this method.
    bool TakeMethod(int method)
    {
        m_made.composite_method = int16_t(method);
        if (const std::optional<uint32_t> neutral = neutral_colour(method))
            OfWholeLayer().TakeLookOn(*neutral, {});
        std::atomic<bool> differs = false;
        for (int top = m_area.top; top < m_area.bottom && !differs; top += rows_together)
            LookAtRows(top, [&differs](const LookInPlace& look, int) {
                if (!std::ranges::equal(look.m_shown, look.m_wanted,
                                        [](uint32_t a, uint32_t b) { return is_close(a, b, rounding_of_several); }))
                    differs = true;
            });
        return !differs;
    }

    // False when they are more than one.
    bool TakeColoursFromBelow()
    {
        m_made.composite_method = normal_method;
        std::optional<uint32_t> first;
        bool one_colour = true;
        for (int v = m_area.top; v < m_area.bottom; ++v) {
            Look(v);
            ReadPaint(v);
            for (size_t i = 0; i < m_paint.size(); ++i) {
                if (is_close(m_shown[i], m_wanted[i], rounding) || FitsMask(i))
                    continue;
                m_paint[i] = PaintBetween(m_below[i], i);
                first = first.value_or(m_below[i]);
                one_colour = one_colour && is_close(m_below[i], *first, rounding);
            }
            WritePaint(v);
        }
        // Nothing lies below what is beside the picture: it will look the same when it is moved in.
        if (m_area != m_made.bounds)
            OfWholeLayer().TakeLookOn(first.value_or(m_document.paper_color) & 0xFFFFFF, m_area);
        return one_colour;
    }

    // The grains of the items are paint that covers all of its pixel. A mask takes some of them away, and the method
    // has to take away the same.
    void KeepGrains()
    {
        for (int v = m_area.top; v < m_area.bottom; ++v) {
            Look(v);
            ReadPaint(v);
            for (size_t i = 0; i < m_paint.size(); ++i)
                if (!is_close(m_shown[i], m_wanted[i], rounding))
                    m_paint[i] = is_close(m_wanted[i], m_below[i], rounding)
                                     ? thinnest_grain(m_paint[i], {to_short(v), to_short(m_area.left + int(i))})
                                     : m_wanted[i] & 0xFFFFFF;
            WritePaint(v);
        }
    }

    // Relief that replaces what is below, among what adds to it, leaves something else of each height there. Where
    // there is no paint, as between the grains of Dissolve, none can be replaced: then all of it is added.
    void KeepRelief()
    {
        if (!KeepHeights() && std::exchange(m_made.depth_method, adding_depth) != adding_depth)
            KeepHeights();
    }

    // Several layers are rounded one by one. Where their common paint is a level off it takes the nearest colour that
    // is not: what lies above may make much of a level.
    void KeepEveryLevel()
    {
        std::vector<std::vector<uint32_t>> changed(rows_together);
        for (int top = m_area.top; top < m_area.bottom; top += rows_together) {
            LookAtRows(top, [&](LookInPlace& look, int v) {
                look.ReadPaint(v);
                changed[size_t(v - top)] = look.TakeExactPaint() ? look.m_paint : std::vector<uint32_t>();
            });
            for (int v = top; v < std::min<int>(top + rows_together, m_area.bottom); ++v)
                if (std::vector<uint32_t>& row = changed[size_t(v - top)]; !row.empty()) {
                    m_paint.swap(row);
                    WritePaint(v);
                }
        }
    }

private:
    static constexpr int rows_together = 240;

    // Runs on all threads, each with rows of its own, that must not write: `use` gets what one row shows.
    template <class Use>
    void LookAtRows(int top, const Use& use)
    {
        const int bottom = std::min<int>(top + rows_together, m_area.bottom);
        [[maybe_unused]] const bool on_threads = MayShareRows() && int64_t(bottom - top) * rect_width(m_area) > 20000;
        ThreadErrors errors;
#pragma omp parallel if (on_threads)
        {
            std::optional<LookInPlace> own;
            errors.Try([&] { own.emplace(*this); });
#pragma omp for schedule(dynamic, 4)
            for (int v = top; v < bottom; ++v)
                errors.Try([&] {
                    own->Look(v);
                    use(*own, v);
                });
        }
        errors.Rethrow();
    }

    bool MayShareRows() const
    {
        return std::ranges::none_of(m_lower, [](const cruiser* item) { return needs_masked_copy(*item); }) &&
               std::ranges::all_of(m_items, [](const cruiser* item) { return may_read_on_threads(*item); });
    }

    // False: all of it shows the wanted colours as it is.
    bool TakeExactPaint()
    {
        bool changes = false;
        const PaintCombiner combiner = layer_float_combine_setup(&m_made, false);
        for (size_t i = 0; i < m_paint.size(); ++i)
            if (differing_channels(m_shown[i], m_wanted[i]) != 0) {
                m_paint[i] = exact_paint(combiner, m_below[i], m_wanted[i], m_paint[i], m_made.composite_method);
                changes = true;
            }
        return changes;
    }

    // False: some of them could not be had.
    bool KeepHeights()
    {
        constexpr int same_height = 4;
        std::vector<uint32_t> heights(m_paint.size());
        bool all_kept = true;
        for (int v = m_area.top; v < m_area.bottom; ++v) {
            const DocumentRun run = {v, m_area.left, rect_width(m_area)};
            std::ranges::fill(m_below, flat_composed_depth);
            if (!m_document.IsHidden())
                add_relief(m_document, run, m_below.data());
            for (const cruiser* const item : m_lower)
                AddRelief(*item, run, m_below.data());
            m_wanted = m_shown = m_below;
            for (cruiser* const item : m_items)
                for_each_shown(*item, [&](const cruiser& part) { AddRelief(part, run, m_wanted.data()); });
            AddRelief(m_made, run, m_shown.data());
            if (m_shown == m_wanted)
                continue;
            read_under_run(m_made.depth_plane, m_made, run, heights.data());
            ReadPaint(v);
            for (size_t i = 0; i < heights.size(); ++i)
                if (m_shown[i] != m_wanted[i])
                    heights[i] = HeightBetween(m_below[i], m_wanted[i], int(255 - (m_paint[i] >> 24)));
            m_made.depth_plane->pb_put(v - m_made.origin_v, m_area.left - m_made.origin_h, run.count, heights.data());
            m_shown = m_below;
            AddRelief(m_made, run, m_shown.data());
            all_kept = all_kept && std::ranges::equal(m_shown, m_wanted, [](uint32_t a, uint32_t b) {
                           return std::abs(int(a & 0xFFFFFF) - int(b & 0xFFFFFF)) <= same_height;
                       });
        }
        return all_kept;
    }

    // Through a soft mask little of a colour is seen: it stays what it is without the mask, unless the look needs more.
    bool FitsMask(size_t i) const
    {
        return m_made.layer_mask && (m_seen_through[i] == 0 || is_close(m_shown[i], m_wanted[i], rounding_of_several));
    }

    uint32_t PaintBetween(uint32_t below, size_t i)
    {
        const auto open = [&](int least) {
            if (m_opens_mask && least > m_seen_through[i] + rounding_of_several) {
                m_seen_through[i] = uint8_t(std::min(least, 255));
                m_has_opened = true;
            }
            return int(m_seen_through[i]);
        };
        return paint_between(below, m_wanted[i], int(255 - (m_paint[i] >> 24)), m_seen_through[i], open);
    }

    LookInPlace OfWholeLayer() const
    {
        LookInPlace whole = *this;
        whole.m_area = m_made.bounds;
        for (std::vector<uint32_t>* const row : {&whole.m_below, &whole.m_wanted, &whole.m_shown, &whole.m_paint})
            row->resize(size_t(rect_width(whole.m_area)));
        whole.m_seen_through.resize(whole.m_paint.size(), 255);
        return whole;
    }

    // The paint beside `done` looks as the items do on one colour.
    void TakeLookOn(uint32_t ground, const Rect& done)
    {
        std::ranges::fill(m_below, ground);
        for (int v = m_area.top; v < m_area.bottom; ++v) {
            LayItems(v);
            LayMade(v);
            ReadPaint(v);
            for (size_t i = 0; i < m_paint.size(); ++i) {
                const int h = m_area.left + int(i);
                const bool is_done = v >= done.top && v < done.bottom && h >= done.left && h < done.right;
                if (!is_done && !is_close(m_shown[i], m_wanted[i], rounding) && !FitsMask(i))
                    m_paint[i] = PaintBetween(ground, i);
            }
            WritePaint(v);
        }
    }

    uint32_t HeightBetween(uint32_t below, uint32_t wanted, int coverage) const
    {
        const int from = int(below & 0xFFFFFF), way = int(wanted & 0xFFFFFF) - from;
        if (m_made.depth_method != replacing_depth)
            return uint32_t(std::clamp(int(flat_depth) + way, 0, 0xFFFF));
        const int least = std::max(coverage, 1), away_from_zero = way < 0 ? 1 - least : least - 1;
        const int height = from + (way * 255 + away_from_zero) / least - composed_depth_offset;
        return uint32_t(std::clamp(height, 0, 0xFFFF));
    }

    static void AddRelief(const cruiser& item, const DocumentRun& run, uint32_t* heights)
    {
        if (item.type == CruiserType::Image || item.type == CruiserType::PlugIn)
            add_relief(static_cast<const layer&>(item), run, heights);
    }

    void Lay(const cruiser& item, int v, std::vector<uint32_t>& onto, const ItemOptions& options)
    {
        composite_item_row(&m_document, item, v, m_area.left, int(onto.size()), onto.data(), options);
    }

    void LayItems(int v)
    {
        m_wanted = m_below;
        for (const cruiser* const item : m_items)
            Lay(*item, v, m_wanted, {.own_mask = m_mask == OwnMask::Applied});
    }

    void LayMade(int v)
    {
        m_shown = m_below;
        Lay(m_made, v, m_shown, {});
    }

    void Look(int v)
    {
        std::ranges::fill(m_below, 0xFFFFFFFF);
        if (!m_document.IsHidden())
            read_layer_row(&m_document, v, m_area.left, int(m_below.size()), m_below.data());
        for (const cruiser* const item : m_lower)
            Lay(*item, v, m_below, {.members = false});
        LayItems(v);
        LayMade(v);
    }

    void ReadPaint(int v)
    {
        m_made.pixels->pb_get(v - m_made.origin_v, m_area.left - m_made.origin_h, int(m_paint.size()), m_paint.data());
        if (m_made.layer_mask)
            read_layer_mask_block(*m_made.layer_mask, {to_short(v), m_area.left, to_short(v + 1), m_area.right},
                                  m_seen_through.data());
    }

    void WritePaint(int v)
    {
        m_made.pixels->pb_put(v - m_made.origin_v, m_area.left - m_made.origin_h, int(m_paint.size()), m_paint.data());
        if (std::exchange(m_has_opened, false))
            change_masks(m_made, {to_short(v), m_area.left, to_short(v + 1), m_area.right},
                         [this](int, int h, int) { return m_seen_through[size_t(h - m_area.left)]; });
    }

    canvas& m_document;
    const std::span<cruiser* const> m_items;
    layer& m_made;
    const OwnMask m_mask;
    const bool m_opens_mask;
    bool m_has_opened = false; // in the current row
    Rect m_area;
    std::vector<const cruiser*> m_lower;
    std::vector<uint32_t> m_below, m_wanted, m_shown, m_paint;
    std::vector<uint8_t> m_seen_through; // what the mask lets pass of each pixel
};

bool keep_colours(LookInPlace& look, std::set<int> methods, const layer& made)
{
    if (made.composite_method == dye_method || std::ranges::none_of(methods, looks_below))
        return true;
    if (methods.size() == 1 && !methods.contains(dye_method) && look.TakeMethod(*methods.begin()))
        return true;
    const bool is_one_colour = look.TakeColoursFromBelow();
    methods.erase(dye_method); // paint with density looks much the same on any colour
    return is_one_colour || std::ranges::none_of(methods, looks_below);
}

// A mask weakens each part by itself where they have methods that look below: not the same as their common look.
void keep_colours_behind_mask(canvas& document, std::span<cruiser* const> items, layer& made, LookInPlace& unmasked)
{
    layer_mask_channel* const mask = items.front()->layer_mask;
    LookInPlace masked(document, items, made, OwnMask::Applied);
    if (looks_below(made.composite_method)) {
        const LentMask lent(made, mask);
        if (masked.TakeMethod(made.composite_method))
            return;
    }
    unmasked.TakeColoursFromBelow();
    if (copy_layer_mask(items.front(), &made, document.bounds))
        LookInPlace(document, items, made, OwnMask::Applied, true).TakeColoursFromBelow();
}

void keep_grains(canvas& document, std::span<cruiser* const> items, layer& made)
{
    made.composite_method = dissolve_method;
    if (!needs_masked_copy(*items.front()))
        return;
    const LentMask lent(made, items.front()->layer_mask);
    LookInPlace(document, items, made, OwnMask::Applied).KeepGrains();
}

} // namespace

std::vector<int> methods_of_item(const cruiser& item)
{
    std::vector<int> methods;
    if (item.type == CruiserType::Shape) {
        const auto& drawn = static_cast<const shape&>(item);
        if (drawn.IsFilled())
            methods.push_back(drawn.FillMethod());
        if (drawn.IsStroked())
            methods.push_back(drawn.StrokeMethod());
    } else if (item.type == CruiserType::Text) {
        const text_block* const text = static_cast<const text_cruiser&>(item).text;
        if (text)
            methods.push_back(text->style.fill.composite_method);
        if (text && has_shadow(*text))
            methods.push_back(text->style.shadow.composite_method);
    } else if (item.type != CruiserType::Group) {
        methods.push_back(static_cast<const layer&>(item).composite_method);
    }
    return methods;
}

bool keep_look_in_place(canvas& document, std::span<cruiser* const> items, layer& made, OwnMask mask)
{
    const BusyCursor busy;
    const std::set<int> methods = methods_of(items);
    LookInPlace look(document, items, made, mask);
    const bool fits_anywhere = keep_colours(look, methods, made);
    if (mask == OwnMask::LeftOut && methods == std::set<int>{dissolve_method})
        keep_grains(document, items, made);
    if (mask == OwnMask::LeftOut && needs_masked_copy(*items.front()) && made.composite_method != dye_method &&
        std::ranges::any_of(methods, looks_below))
        keep_colours_behind_mask(document, items, made, look);
    if (mask == OwnMask::Applied)
        look.KeepEveryLevel();
    if (database_ref_is_valid(made.depth_plane) && some_replace_relief(items))
        look.KeepRelief();
    return fits_anywhere;
}

void take_colours_from_below(canvas& document, cruiser& item, layer& made)
{
    cruiser* const items[] = {&item};
    LookInPlace(document, items, made, OwnMask::Applied).TakeColoursFromBelow();
}
