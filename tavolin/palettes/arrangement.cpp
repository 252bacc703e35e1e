#include "tavolin/palettes/arrangement.h"

#include "platform/drawing/theme.h"
#include "platform/screen/region.h"

#include <algorithm>
#include <ranges>
#include <utility>

namespace
{

constexpr int title_height = theme::caption_height, grip = 10;
constexpr int least_column = 236, widest_column = 300;

bool stands_at_side(PaletteEdge edge)
{
    return edge == PaletteEdge::Left || edge == PaletteEdge::Right;
}

// --- Heights of a column

struct Part {
    const PlacedPalette* palette;
    int wanted; // in pixels
    int least;  // 0: it has but one height
    int height = -1;

    int Needed() const { return least ? least : wanted; }
    bool IsOpen() const { return height >= 0; }
};

// Opens those that fit, the last opened first; one stays open however low the column is.
int open_parts(std::vector<Part>& parts, int room)
{
    std::vector<Part*> order;
    for (Part& part : parts)
        if (!part.palette->folded)
            order.push_back(&part);
    std::ranges::stable_sort(order, std::ranges::greater(), [](const Part* part) { return part->palette->rank; });
    for (Part* const part : order) {
        if (part->Needed() > room && part != order.front())
            continue;
        part->height = std::min(part->Needed(), std::max(room, 0));
        room -= part->height;
    }
    return room;
}

int grow_to_wanted(std::vector<Part>& parts, int room)
{
    for (Part& part : parts) {
        const int more = part.IsOpen() ? std::clamp(part.wanted - part.height, 0, room) : 0;
        part.height += more;
        room -= more;
    }
    return room;
}

// What nobody asked for: to those whose height the painter left open, else to the last one.
void share_rest(std::vector<Part>& parts, int room)
{
    std::vector<Part*> takers;
    for (Part& part : parts)
        if (part.IsOpen() && part.least && !part.palette->height)
            takers.push_back(&part);
    for (auto part = parts.rbegin(); takers.empty() && part != parts.rend(); ++part)
        if (part->IsOpen())
            takers.push_back(&*part);
    for (size_t i = 0; i < takers.size(); ++i) {
        const int share = room / int(takers.size() - i);
        takers[i]->height += share;
        room -= share;
    }
}

// --- What one sees

struct Span {
    int from, to;

    int Length() const { return to - from; }
};
constexpr Span endless = {INT16_MIN, INT16_MAX};

Span shared(Span a, Span b)
{
    return {std::max(a.from, b.from), std::min(a.to, b.to)};
}

// Where a length begins that is moved into a span; with the span where it is too long.
int kept_in(Span span, int start, int length)
{
    return std::max(span.from, std::min(start, span.to - length));
}

// A window over monitors of different sizes has corners that none of them shows.
class Sight
{
public:
    explicit Sight(std::vector<RECT> parts) : m_parts(std::move(parts))
    {
        constexpr int rim = 100; // of a window that was only pushed a little over the edge
        std::erase_if(m_parts, [](const RECT& part) {
            return std::min(part.right - part.left, part.bottom - part.top) < theme::scaled(rim);
        });
    }

    // Monitors above each other count together, and so do those beside each other.
    Span UpAndDownAt(int x) const
    {
        const RECT seen = Together([x](const RECT& part) { return part.left <= x && x < part.right; });
        return is_empty(seen) ? endless : Span{seen.top, seen.bottom};
    }
    Span ToBothSidesAt(int y) const
    {
        const RECT seen = Together([y](const RECT& part) { return part.top <= y && y < part.bottom; });
        return is_empty(seen) ? endless : Span{seen.left, seen.right};
    }

private:
    template <class Counts>
    RECT Together(Counts counts) const
    {
        RECT all = {};
        if (m_parts.size() > 1)
            for (const RECT& part : m_parts)
                all = counts(part) ? bounding_box(all, part) : all;
        return all;
    }

    std::vector<RECT> m_parts;
};

// --- Places

class Placing
{
public:
    Placing(const PaletteArrangement& arrangement, const RECT& inside, const PaletteSizes& sizes)
        : m_arrangement(arrangement), m_sizes(sizes), m_sight(sizes.SeenParts()), m_inside(inside), m_free(inside)
    {
        m_usual_width = std::clamp((inside.right - inside.left) * 3 / 16, theme::scaled(least_column),
                                   theme::scaled(widest_column));
    }

    PalettePlaces Run()
    {
        for (const PaletteEdge edge : {PaletteEdge::Top, PaletteEdge::Left, PaletteEdge::Right, PaletteEdge::Bottom})
            for (const PaletteStack& stack : m_arrangement.At(edge))
                if (const std::vector<const PlacedPalette*> shown = ShownOf(stack); !shown.empty())
                    stands_at_side(edge) ? StandColumn(edge, stack, shown) : StandRow(edge, shown);
        for (const PaletteStack& stack : m_arrangement.floating)
            if (const std::vector<const PlacedPalette*> shown = ShownOf(stack); !shown.empty())
                Float(stack, shown);
        m_found.documents = m_free;
        return std::move(m_found);
    }

private:
    std::vector<const PlacedPalette*> ShownOf(const PaletteStack& stack) const
    {
        std::vector<const PlacedPalette*> shown;
        for (const PlacedPalette& palette : stack.palettes)
            if (m_sizes.IsShown(palette.id))
                shown.push_back(&palette);
        return shown;
    }

    int TitleHeight(const PlacedPalette& palette) const
    {
        return theme::scaled(m_sizes.Shape(palette.id) == PaletteShape::Toolbox ? grip : title_height);
    }

    int ColumnWidth(const PaletteStack& stack, const PlacedPalette& first, int height, int otherwise) const
    {
        const int own = m_sizes.WidthFor(first.id, height - TitleHeight(first));
        return own ? own : stack.width ? theme::scaled(stack.width) : otherwise;
    }

    int WidestOf(const std::vector<const PlacedPalette*>& shown) const
    {
        int widest = 0;
        for (const PlacedPalette* const palette : shown) {
            const int wanted = m_sizes.UsualWidth(palette->id);
            widest = std::max(widest, wanted ? wanted : m_usual_width);
        }
        return widest;
    }

    std::vector<Part> Heights(const std::vector<const PlacedPalette*>& shown, int width, int room, bool fills) const
    {
        std::vector<Part> parts;
        for (const PlacedPalette* const palette : shown) {
            const int least = m_sizes.LeastHeight(palette->id);
            const int given = least ? theme::scaled(palette->height) : 0;
            parts.push_back({palette, given ? std::max(given, least) : m_sizes.HeightFor(palette->id, width), least});
            room -= TitleHeight(*palette);
        }
        room = grow_to_wanted(parts, open_parts(parts, room));
        if (fills)
            share_rest(parts, std::max(room, 0));
        return parts;
    }

    void StandColumn(PaletteEdge edge, const PaletteStack& stack, const std::vector<const PlacedPalette*>& shown)
    {
        const int middle =
            edge == PaletteEdge::Left ? m_free.left + m_usual_width / 2 : m_free.right - m_usual_width / 2;
        const Span seen = shared({m_free.top, m_free.bottom}, m_sight.UpAndDownAt(middle));
        const int height = seen.Length();
        const int width =
            std::min(ColumnWidth(stack, *shown.front(), height, m_usual_width), int(m_free.right - m_free.left));
        const int left = edge == PaletteEdge::Left ? m_free.left : m_free.right - width;
        Stack(edge, {left, seen.from}, width, Heights(shown, width, height, true));
        (edge == PaletteEdge::Left ? m_free.left : m_free.right) += edge == PaletteEdge::Left ? width : -width;
    }

    void Stack(std::optional<PaletteEdge> edge, POINT corner, int width, const std::vector<Part>& parts)
    {
        int top = corner.y;
        for (const Part& part : parts) {
            const int below_title = top + TitleHeight(*part.palette), bottom = below_title + std::max(part.height, 0);
            m_found.palettes.push_back({part.palette->id,
                                        edge,
                                        {corner.x, top, corner.x + width, below_title},
                                        {corner.x, below_title, corner.x + width, bottom},
                                        edge && &part == &parts.back()});
            if (!part.IsOpen())
                m_found.palettes.back().content = {};
            top = bottom;
        }
    }

    // Where a row has no room for all, those before the last one do with less than they want.
    double ShareOfWidths(const std::vector<const PlacedPalette*>& shown, int width, int height) const
    {
        constexpr double least = 0.7;
        int before_last = 0, room = width;
        for (const PlacedPalette* const palette : shown) {
            const int wanted = m_sizes.WidthFor(palette->id, height);
            room -= theme::scaled(grip);
            if (palette == shown.back())
                room -= wanted;
            else
                before_last += wanted;
        }
        return std::clamp(double(room) / std::max(before_last, 1), least, 1.0);
    }

    // The last one takes the rest of the width.
    void StandRow(PaletteEdge edge, const std::vector<const PlacedPalette*>& shown)
    {
        const int width = m_free.right - m_free.left;
        int height = 0;
        for (const PlacedPalette* const palette : shown)
            height = std::max(height, m_sizes.HeightFor(palette->id, width));
        height = std::min(height, int(m_free.bottom - m_free.top));
        const int top = edge == PaletteEdge::Top ? m_free.top : m_free.bottom - height;
        const Span seen = shared({m_free.left, m_free.right}, m_sight.ToBothSidesAt(top + height / 2));
        const double share = ShareOfWidths(shown, seen.Length(), height);
        int left = seen.from;
        for (const PlacedPalette* const palette : shown) {
            const int own = theme::scaled(grip) + int(share * m_sizes.WidthFor(palette->id, height));
            const int right = palette == shown.back() ? seen.to : std::min(left + own, seen.to);
            Beside(palette->id, edge, {left, top, right, top + height});
            left = right;
        }
        (edge == PaletteEdge::Top ? m_free.top : m_free.bottom) += edge == PaletteEdge::Top ? height : -height;
    }

    void Beside(PaletteId id, std::optional<PaletteEdge> edge, const RECT& place)
    {
        const int end = std::min(place.left + theme::scaled(grip), place.right);
        m_found.palettes.push_back(
            {id, edge, {place.left, place.top, end, place.bottom}, {end, place.top, place.right, place.bottom}, false});
    }

    void Float(const PaletteStack& stack, const std::vector<const PlacedPalette*>& shown)
    {
        const PlacedPalette& first = *shown.front();
        if (m_sizes.Shape(first.id) == PaletteShape::Bar) {
            const int height = m_sizes.HeightFor(first.id, m_inside.right - m_inside.left);
            const int width = theme::scaled(grip) + m_sizes.WidthFor(first.id, height);
            const POINT corner = Within(stack.corner, width, height);
            Beside(first.id, {}, {corner.x, corner.y, corner.x + width, corner.y + height});
            return;
        }
        const auto width_in = [&](int room) { return ColumnWidth(stack, first, room * 2 / 3, WidestOf(shown)); };
        const int room = SeenAround(stack.corner, width_in(m_inside.bottom - m_inside.top)).Length();
        const int width = width_in(room);
        const std::vector<Part> parts = Heights(shown, width, room, false);
        int height = 0;
        for (const Part& part : parts)
            height += TitleHeight(*part.palette) + std::max(part.height, 0);
        Stack({}, Within(stack.corner, width, height), width, parts);
    }

    // Whole in sight, where there is room; the title in any case.
    POINT Within(POINT corner, int width, int height) const
    {
        const int top = kept_in(SeenAround(corner, width), m_inside.top + theme::scaled(corner.y), height);
        const Span beside = shared({m_inside.left, m_inside.right}, m_sight.ToBothSidesAt(top + height / 2));
        return {kept_in(beside, LeftOf(corner, width), width), top};
    }

    int LeftOf(POINT corner, int width) const
    {
        return kept_in({m_inside.left, m_inside.right}, m_inside.left + theme::scaled(corner.x), width);
    }

    // Up and down, where a floating palette stands.
    Span SeenAround(POINT corner, int width) const
    {
        return shared({m_inside.top, m_inside.bottom}, m_sight.UpAndDownAt(LeftOf(corner, width) + width / 2));
    }

    const PaletteArrangement& m_arrangement;
    const PaletteSizes& m_sizes;
    const Sight m_sight;
    const RECT m_inside;
    RECT m_free;
    int m_usual_width;
    PalettePlaces m_found;
};

bool is_among(std::span<const PaletteId> ids, PaletteId id)
{
    return std::ranges::find(ids, id) != ids.end();
}

bool is_near(int position, int line)
{
    constexpr int reach = 12;
    return std::abs(position - line) <= theme::scaled(reach);
}

// The stack that holds a palette, and its place there.
struct Seat {
    std::vector<PaletteStack>* stacks;
    size_t stack, palette;
};
std::optional<Seat> find_seat(PaletteArrangement& arrangement, PaletteId id)
{
    const auto search = [&](std::vector<PaletteStack>& stacks) -> std::optional<Seat> {
        for (size_t i = 0; i < stacks.size(); ++i)
            for (size_t k = 0; k < stacks[i].palettes.size(); ++k)
                if (stacks[i].palettes[k].id == id)
                    return Seat{&stacks, i, k};
        return {};
    };
    for (std::vector<PaletteStack>& stacks : arrangement.docked)
        if (const auto seat = search(stacks))
            return seat;
    return search(arrangement.floating);
}

} // namespace

// --- The arrangement

PlacedPalette* PaletteArrangement::Find(PaletteId id)
{
    const std::optional<Seat> seat = find_seat(*this, id);
    return seat ? &(*seat->stacks)[seat->stack].palettes[seat->palette] : nullptr;
}

PaletteStack* PaletteArrangement::StackOf(PaletteId id)
{
    const std::optional<Seat> seat = find_seat(*this, id);
    return seat ? &(*seat->stacks)[seat->stack] : nullptr;
}

std::vector<PlacedPalette> PaletteArrangement::TakeOut(std::span<const PaletteId> ids)
{
    std::vector<PlacedPalette> taken;
    for (const PaletteId id : ids) {
        const std::optional<Seat> seat = find_seat(*this, id);
        if (!seat)
            continue;
        std::vector<PlacedPalette>& palettes = (*seat->stacks)[seat->stack].palettes;
        taken.push_back(palettes[seat->palette]);
        palettes.erase(palettes.begin() + ptrdiff_t(seat->palette));
        if (palettes.empty())
            seat->stacks->erase(seat->stacks->begin() + ptrdiff_t(seat->stack));
    }
    return taken;
}

int PaletteArrangement::HighestRank() const
{
    int highest = 0;
    const auto look_at = [&](const std::vector<PaletteStack>& stacks) {
        for (const PaletteStack& stack : stacks)
            for (const PlacedPalette& palette : stack.palettes)
                highest = std::max(highest, palette.rank);
    };
    std::ranges::for_each(docked, look_at);
    look_at(floating);
    return highest;
}

PaletteArrangement usual_arrangement()
{
    using enum PaletteId;
    const auto stack_of = [](std::initializer_list<PaletteId> ids) {
        PaletteStack stack;
        for (const PaletteId id : ids)
            stack.palettes.push_back({id});
        return stack;
    };
    PaletteArrangement arrangement;
    arrangement.At(PaletteEdge::Top) = {stack_of({BrushSelector, PropertyBar})};
    arrangement.At(PaletteEdge::Left) = {stack_of({Toolbox})};
    arrangement.At(PaletteEdge::Right) = {
        stack_of({Colors, Papers, Gradients, Patterns, Weaves, Text, Selections, Tracker, Info, Channels, Scripts,
                  Underpainting, AutoPainting, Images, Layers}),
        stack_of({Mixer, ColourSet, BrushSamples, BrushControls})};
    arrangement.At(PaletteEdge::Bottom) = {stack_of({Movie})};
    return arrangement;
}

void add_to_arrangement(PaletteArrangement& arrangement, PaletteId id, PaletteShape shape, int usual_width)
{
    constexpr int first_corner = 120, step = 28;
    if (arrangement.Find(id))
        return;
    const PlacedPalette added = {id};
    if (usual_width > theme::scaled(widest_column)) {
        const int corner = first_corner + step * int(arrangement.floating.size()); // no title hides another
        arrangement.floating.push_back({{added}, 0, {corner, corner}});
        return;
    }
    std::vector<PaletteStack>& columns = arrangement.At(PaletteEdge::Right);
    if (shape == PaletteShape::Bar)
        arrangement.At(PaletteEdge::Top).push_back({{added}});
    else if (shape == PaletteShape::Toolbox || columns.empty())
        columns.push_back({{added}});
    else
        columns.front().palettes.push_back(added);
}

PalettePlaces place_palettes(const PaletteArrangement& arrangement, const RECT& inside, const PaletteSizes& sizes)
{
    return Placing(arrangement, inside, sizes).Run();
}

RECT whole_place(const PalettePlace& place)
{
    if (is_empty(place.content))
        return place.title;
    return {place.title.left, place.title.top, place.content.right, place.content.bottom};
}

void prefer_open_palettes(PaletteArrangement& arrangement, const PalettePlaces& places)
{
    std::vector<PlacedPalette*> order;
    const auto collect = [&](std::vector<PaletteStack>& stacks) {
        for (PaletteStack& stack : stacks)
            for (PlacedPalette& palette : stack.palettes)
                order.push_back(&palette);
    };
    std::ranges::for_each(arrangement.docked, collect);
    collect(arrangement.floating);
    std::ranges::stable_sort(order, std::ranges::greater(), [&](const PlacedPalette* palette) {
        const auto place = std::ranges::find(places.palettes, palette->id, &PalettePlace::id);
        return std::pair(place != places.palettes.end() && !is_empty(place->content), palette->rank);
    });
    for (int rank = int(order.size()); PlacedPalette* const palette : order)
        palette->rank = rank--;
}

// --- Moving

namespace
{

PaletteDrop drop_beside(const PalettePlace& place, bool at_its_left)
{
    const bool outside = at_its_left == (place.edge == PaletteEdge::Left);
    return {outside ? PaletteLanding::OutsideOf : PaletteLanding::InsideOf, place.id};
}

PaletteDrop drop_on_column(const PalettePlace& place, POINT mouse, PaletteShape shape)
{
    const RECT whole = whole_place(place);
    if (place.edge && shape == PaletteShape::Toolbox)
        return drop_beside(place, mouse.x < (whole.left + whole.right) / 2);
    if (place.edge && (is_near(mouse.x, whole.left) || is_near(mouse.x, whole.right)))
        return drop_beside(place, is_near(mouse.x, whole.left));
    const bool in_front = mouse.y < (whole.top + whole.bottom) / 2;
    return {in_front ? PaletteLanding::Before : PaletteLanding::Behind, place.id};
}

PaletteDrop drop_on_row(const PalettePlace& place, POINT mouse)
{
    const RECT whole = whole_place(place);
    const int middle = (whole.top + whole.bottom) / 2, quarter = (whole.bottom - whole.top) / 4;
    const bool upper = mouse.y < middle, outside = upper == (place.edge == PaletteEdge::Top);
    if (std::abs(mouse.y - middle) > quarter)
        return {outside ? PaletteLanding::OutsideOf : PaletteLanding::InsideOf, place.id};
    const bool in_front = mouse.x < (whole.left + whole.right) / 2;
    return {in_front ? PaletteLanding::Before : PaletteLanding::Behind, place.id};
}

// Where the mouse is near an edge, or what it holds sticks out there.
std::optional<PaletteEdge> documents_edge_at(const RECT& documents, PaletteShape shape, POINT mouse, const RECT& held)
{
    if (!contains(documents, mouse))
        return {};
    if (shape != PaletteShape::Bar && (is_near(mouse.x, documents.left) || held.left <= documents.left))
        return PaletteEdge::Left;
    if (shape != PaletteShape::Bar && (is_near(mouse.x, documents.right) || held.right >= documents.right))
        return PaletteEdge::Right;
    if (shape != PaletteShape::Panel && is_near(mouse.y, documents.top))
        return PaletteEdge::Top;
    if (shape != PaletteShape::Panel && is_near(mouse.y, documents.bottom))
        return PaletteEdge::Bottom;
    return {};
}

// Stacks of toolboxes and bars take no panels, nor the other way round.
bool can_stand_with(const PalettePlace& place, const PaletteSizes& sizes, PaletteShape shape)
{
    const PaletteShape other = sizes.Shape(place.id);
    return other == shape || (place.edge && !stands_at_side(*place.edge) && shape != PaletteShape::Panel);
}

} // namespace

PaletteDrop drop_at(const PalettePlaces& places, std::span<const PaletteId> dragged, const PaletteSizes& sizes,
                    POINT mouse, const RECT& held)
{
    const PaletteShape shape = sizes.Shape(dragged.front());
    const PaletteDrop floats = {PaletteLanding::Floating, {}, {}, {held.left, held.top}};
    for (const PalettePlace& place : places.palettes | std::views::reverse) {
        if (!contains(whole_place(place), mouse))
            continue;
        const bool in_row = place.edge && !stands_at_side(*place.edge);
        if (is_among(dragged, place.id)) {
            if (place.edge)
                return {};
            continue;
        }
        if (in_row)
            return shape == PaletteShape::Panel ? floats : drop_on_row(place, mouse);
        if (shape == PaletteShape::Bar)
            return floats;
        PaletteDrop drop = drop_on_column(place, mouse, shape);
        const bool joins = drop.landing == PaletteLanding::Before || drop.landing == PaletteLanding::Behind;
        if (joins && !can_stand_with(place, sizes, shape))
            return place.edge ? drop_beside(place, mouse.x < (place.title.left + place.title.right) / 2) : floats;
        return drop;
    }
    if (const auto edge = documents_edge_at(places.documents, shape, mouse, held))
        return {PaletteLanding::BesidePaper, {}, *edge};
    return floats;
}

void apply_drop(PaletteArrangement& arrangement, std::span<const PaletteId> dragged, const PaletteDrop& drop)
{
    if (drop.landing == PaletteLanding::Nowhere)
        return;
    const PaletteStack* const before = arrangement.StackOf(dragged.front());
    PaletteStack moved;
    moved.width = before && before->palettes.size() == dragged.size() ? before->width : 0;
    moved.palettes = arrangement.TakeOut(dragged);
    if (drop.landing == PaletteLanding::Floating) {
        moved.corner = {int(drop.corner.x / theme::scale()), int(drop.corner.y / theme::scale())};
        arrangement.floating.push_back(std::move(moved));
        return;
    }
    if (drop.landing == PaletteLanding::BesidePaper) {
        arrangement.At(drop.edge).push_back(std::move(moved));
        return;
    }
    const std::optional<Seat> seat = find_seat(arrangement, drop.neighbour);
    if (!seat) {
        arrangement.floating.push_back(std::move(moved));
        return;
    }
    const bool after = drop.landing == PaletteLanding::Behind || drop.landing == PaletteLanding::InsideOf;
    if (drop.landing == PaletteLanding::OutsideOf || drop.landing == PaletteLanding::InsideOf) {
        seat->stacks->insert(seat->stacks->begin() + ptrdiff_t(seat->stack + after), std::move(moved));
        return;
    }
    std::vector<PlacedPalette>& palettes = (*seat->stacks)[seat->stack].palettes;
    palettes.insert(palettes.begin() + ptrdiff_t(seat->palette + after), moved.palettes.begin(), moved.palettes.end());
}
