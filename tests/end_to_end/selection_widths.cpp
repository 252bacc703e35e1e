// Widens, contracts, borders and smooths selections of all kinds at random, and holds every pixel against its distance
// from those of the other kind. Says which selections come out wrong.
//
// usage: selection_widths [SELECTIONS [SEED]]     a wrong one is made again by "1 SEED"
#include "riplib/picture_database.h"
#include "riplib/rip.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/selection/path_commands.h"
#include "tavolin/selection/selection_commands.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/shapes/frisket_picking.h"
#include "tavolin/shapes/frisket_rendering.h"
#include "tavolin/undo/undo_commands.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <numbers>
#include <random>
#include <string>
#include <utility>
#include <vector>

namespace
{

constexpr int width = 420, height = 330;
constexpr int around = 300; // pixels beyond the picture that count, too
constexpr int columns = width + 2 * around, rows = height + 2 * around;
constexpr Fixed one = 0x10000;

// --- What must come out

struct Pixel {
    int h, v; // of the picture
};

template <class Use>
void for_each_pixel(const Use& use)
{
    for (int v = 0; v < height; ++v)
        for (int h = 0; h < width; ++h)
            use(Pixel{h, v});
}

size_t index_around(Pixel place)
{
    return size_t((place.v + around) * columns + place.h + around);
}

double distance_between(Pixel a, Pixel b)
{
    return std::hypot(a.h - b.h, a.v - b.v);
}

// Some pixels of the picture and around it, and how far each pixel of the picture lies from them.
class PixelSet
{
public:
    template <class IsIn>
    PixelSet(const std::vector<uint8_t>& mask, const IsIn& is_in)
    {
        std::ranges::transform(mask, std::back_inserter(m_pixels), is_in);
        FindInColumns();
        for_each_pixel([&](Pixel place) { m_distances.push_back(FindDistance(place)); });
        for (int v = 1 - around; v < height + around - 1; ++v)
            for (int h = 1 - around; h < width + around - 1; ++h)
                NoteCorner({h, v});
    }

    bool Holds(Pixel place) const { return m_pixels[index_around(place)]; }
    double DistanceTo(Pixel place) const { return m_distances[size_t(place.v * width + place.h)]; }

    // Whether all that lies within some distance of them surely holds this pixel; whether it may. The edge is known
    // only to a pixel, and at corners it may be farther away.
    bool MustReach(Pixel place, double distance) const { return DistanceTo(place) - to_edge <= distance - tolerance; }
    bool MayReach(Pixel place, double distance) const
    {
        const double nearest = DistanceTo(place) - to_edge - tolerance;
        return nearest <= distance || (nearest - tip <= distance * std::numbers::sqrt2 &&
                                       std::ranges::any_of(m_corners, [&](const Corner& corner) {
                                           const double away =
                                               distance_between(corner.place, place) - to_edge - tolerance;
                                           return away - tip <= distance * corner.factor;
                                       }));
    }

private:
    struct Corner {
        Pixel place;
        double factor; // by which its tip moves farther than its sides
    };
    static constexpr int far = 1 << 20;
    static constexpr double tolerance = 0.75, to_edge = 0.5;
    static constexpr double tip = 1.5; // of a corner, which covers its last pixels by less than half

    void FindInColumns()
    {
        m_down.assign(m_pixels.size(), far);
        for (int h = -around; h < width + around; ++h)
            for (const int step : {1, -1}) {
                int last = far;
                for (int i = 0; i < rows; ++i) {
                    const int v = step > 0 ? i - around : height + around - 1 - i;
                    if (Holds({h, v}))
                        last = v;
                    int& down = m_down[index_around({h, v})];
                    if (last != far)
                        down = std::min(down, std::abs(last - v));
                }
            }
    }

    float FindDistance(Pixel place) const
    {
        float nearest = far;
        for (int step = 0; float(step) < nearest && step < around; ++step)
            for (const int h : {place.h - step, place.h + step})
                nearest = std::min(nearest, std::hypot(float(step), float(m_down[index_around({h, place.v})])));
        return nearest;
    }

    // How much of what lies around it belongs to the same piece tells how sharp it is.
    void NoteCorner(Pixel place)
    {
        constexpr double own_row = 0.09; // of the pixels around; it lies within a straight edge
        if (!Holds(place) || (Holds({place.h - 1, place.v}) && Holds({place.h + 1, place.v}) &&
                              Holds({place.h, place.v - 1}) && Holds({place.h, place.v + 1})))
            return;
        constexpr double certain = 0.4; // sharper than this, whatever else lies near
        const double part = PartAround(place) - own_row;
        if (part < 0.5)
            m_corners.push_back({place, part < certain ? std::numbers::sqrt2 : 1 / std::sin(std::numbers::pi * part)});
    }

    double PartAround(Pixel place) const
    {
        constexpr int radius = 8, pixels_in_reach = 197, side = 2 * radius + 1;
        std::array<bool, side* side> reached = {};
        std::vector<Pixel> found = {{0, 0}};
        reached[radius * side + radius] = true;
        for (size_t i = 0; i < found.size(); ++i)
            for (const auto& [h, v] : {std::pair(-1, 0), {1, 0}, {0, -1}, {0, 1}}) {
                const Pixel beside = {found[i].h + h, found[i].v + v};
                const Pixel there = {std::clamp(place.h + beside.h, -around, width + around - 1),
                                     std::clamp(place.v + beside.v, -around, height + around - 1)};
                if (beside.h * beside.h + beside.v * beside.v > radius * radius || !Holds(there))
                    continue;
                if (!std::exchange(reached[size_t((beside.v + radius) * side + beside.h + radius)], true))
                    found.push_back(beside);
            }
        return double(found.size()) / pixels_in_reach;
    }

    std::vector<bool> m_pixels;
    std::vector<int> m_down; // to the nearest one in the column
    std::vector<float> m_distances;
    std::vector<Corner> m_corners;
};

// The mask in the picture and around it. Soft paths count as far as they would without their feather.
std::vector<uint8_t> mask_around(const canvas& document)
{
    static canvas& larger = *new_document(rows, columns, "", 0x00FFFFFF, false);
    std::vector<uint32_t> row(columns, 0xFF000000);
    for (int v = 0; v < rows; ++v)
        larger.pixels->pb_put_alpha(v, 0, columns, row.data());
    frisket_list paths;
    frisket_list_copy(paths, document.friskets);
    for (frisket* const path : selecting_friskets(paths)) {
        path->feather_radius = 0;
        frisket_apply_points(*path, [](TNxPoint& point) { point = {point.x + around * one, point.y + around * one}; });
        frisket_compute_bounds(*path);
    }
    render_friskets_to_mask(larger, paths);
    std::vector<uint8_t> mask;
    for (int v = 0; v < rows; ++v) {
        larger.pixels->pb_get(v, 0, columns, row.data());
        std::ranges::transform(row, std::back_inserter(mask), [](uint32_t pixel) { return uint8_t(pixel >> 24); });
    }
    return mask;
}

enum class Command { Widen, Contract, Border, Smooth };
constexpr std::array names = {"Widen", "Contract", "Border", "Smooth"};

// Of the mask. Pixels that are covered by about half are neither.
bool is_selected(uint8_t value)
{
    return value < 90;
}
bool is_unselected(uint8_t value)
{
    return value >= 166;
}

// A selection as it was, and what commands may make of it.
class Reference
{
public:
    explicit Reference(const std::vector<uint8_t>& mask)
        : m_selected(mask, is_selected),
          m_perhaps(mask, std::not_fn(is_unselected)),
          m_unselected(mask, is_unselected),
          m_perhaps_not(mask, std::not_fn(is_selected))
    {
        for_each_pixel([&](Pixel place) { m_fills_picture = m_fills_picture && m_perhaps.Holds(place); });
    }

    bool Allows(Command command, double distance, Pixel place, bool is_selected) const
    {
        const bool was_selected = m_selected.Holds(place);
        if (!was_selected && !m_unselected.Holds(place))
            return true;
        switch (command) {
        case Command::Widen:
            return was_selected ? is_selected : IsReached(distance, place, is_selected);
        case Command::Contract:
            return was_selected ? IsLeft(distance, place, is_selected) : !is_selected;
        case Command::Border:
            return AllowsBorder(distance, place, is_selected);
        default:
            constexpr double changed = 12;
            return is_selected == was_selected ||
                   (was_selected ? m_perhaps_not : m_perhaps).DistanceTo(place) < changed;
        }
    }

private:
    bool IsReached(double distance, Pixel place, bool is_selected) const
    {
        return is_selected ? m_perhaps.MayReach(place, distance) : !m_selected.MustReach(place, distance);
    }
    bool IsLeft(double distance, Pixel place, bool is_selected) const
    {
        return is_selected ? !m_unselected.MustReach(place, distance) : m_perhaps_not.MayReach(place, distance);
    }

    // Around what is selected, or inside when that is the whole picture.
    bool AllowsBorder(double distance, Pixel place, bool is_selected) const
    {
        if (m_fills_picture) {
            const int away = std::min({place.h, place.v, width - 1 - place.h, height - 1 - place.v});
            return is_selected ? away <= distance : away >= distance - 1;
        }
        const bool was_selected = m_selected.Holds(place);
        if ((was_selected ? m_perhaps_not : m_perhaps).DistanceTo(place) < 2)
            return true;
        return was_selected ? !is_selected : IsReached(distance, place, is_selected);
    }

    const PixelSet m_selected, m_perhaps, m_unselected, m_perhaps_not;
    bool m_fills_picture = true;
};

// --- Selections at random

class Painter
{
public:
    Painter(canvas& document, uint32_t seed) : m_document(document), m_random(seed) {}

    int Below(int end) { return int(m_random() % uint32_t(end)); }
    double Part() { return m_random() / 4294967296.0; }
    double Distance() { return std::round(std::pow(200, Part())); }
    const std::string& Deeds() const { return m_deeds; }

    void Select()
    {
        SelectPiece(SelectionMode::Replace);
        for (int more = Below(4); more > 0; --more)
            SelectPiece(Below(3) == 0 ? SelectionMode::Subtract : SelectionMode::Add);
        if (Below(6) == 0) {
            invert_selection(m_document);
            m_deeds += " inverted";
        }
        convert_selection_to_path(&m_document);
        if (Below(3) == 0)
            Soften();
    }

private:
    void SelectPiece(SelectionMode mode)
    {
        using Piece = void (Painter::*)(SelectionMode);
        constexpr std::pair<Piece, const char*> pieces[] = {
            {&Painter::Rectangle, "rectangle"},
            {&Painter::Touching, "touching rectangle"},
            {&Painter::Oval, "oval"},
            {&Painter::Lasso, "lasso"},
            {&Painter::Scrawl, "scrawl"},
            {&Painter::Eight, "eight"},
            {&Painter::Letter, "letter"},
            {&Painter::Grain, "grain"},
            {&Painter::All, "all"},
        };
        const auto& [select, name] = pieces[Below(20) == 0 ? 8 : Below(8)];
        (this->*select)(mode);
        m_deeds += std::string(mode == SelectionMode::Subtract ? " -" : " +") + name;
    }

    Rect Area()
    {
        const int h = Below(width + 60) - 60, v = Below(height + 60) - 60;
        return {int16_t(v), int16_t(h), int16_t(v + 4 + Below(200)), int16_t(h + 4 + Below(250))};
    }

    void Rectangle(SelectionMode mode) { make_rectangle_selection(&m_document, m_last = Area(), mode); }
    void Touching(SelectionMode mode)
    {
        const Rect area = Area();
        m_last = {m_last.top, m_last.right, int16_t(m_last.top + area.bottom - area.top),
                  int16_t(m_last.right + area.right - area.left)};
        make_rectangle_selection(&m_document, m_last, mode);
    }
    void Oval(SelectionMode mode) { make_oval_selection(&m_document, Area(), mode); }
    void All(SelectionMode mode) { make_rectangle_selection(&m_document, m_document.Whole(), mode); }

    TNxPoint Place(double h, double v) { return {Fixed(h * one), Fixed(v * one)}; }

    void Lasso(SelectionMode mode)
    {
        const int corners = 3 + Below(40);
        const double h = Below(width), v = Below(height), radius = 10 + Below(150), rough = Part();
        std::vector<TNxPoint> points;
        for (int i = 0; i < corners; ++i) {
            const double angle = 2 * std::numbers::pi * i / corners, away = radius * (1 - rough * Part());
            points.push_back(Place(h + away * std::cos(angle), v + away * std::sin(angle)));
        }
        select_outline(&m_document, points, mode);
    }

    void Scrawl(SelectionMode mode)
    {
        std::vector<TNxPoint> points;
        for (int left = 4 + Below(8); left > 0; --left)
            points.push_back(Place(Part() * width, Part() * height));
        select_outline(&m_document, points, mode);
    }

    void Eight(SelectionMode mode)
    {
        const Rect area = Area();
        const TNxPoint corners[] = {Place(area.left, area.top), Place(area.right, area.bottom),
                                    Place(area.right, area.top), Place(area.left, area.bottom)};
        select_outline(&m_document, corners, mode);
    }

    // Two bars with a bridge, and what is open between them.
    void Letter(SelectionMode mode)
    {
        const double h = Below(width - 100), v = Below(height - 100), bar = 5 + Below(50), gap = 3 + Below(60),
                     bridge = 2 + Below(40), high = bridge + 10 + Below(150), top = v + (high - bridge) * Part();
        const double right = h + bar + gap, end = right + bar;
        const TNxPoint corners[] = {Place(h, v),
                                    Place(h + bar, v),
                                    Place(h + bar, top),
                                    Place(right, top),
                                    Place(right, v),
                                    Place(end, v),
                                    Place(end, v + high),
                                    Place(right, v + high),
                                    Place(right, top + bridge),
                                    Place(h + bar, top + bridge),
                                    Place(h + bar, v + high),
                                    Place(h, v + high)};
        select_outline(&m_document, corners, mode);
    }

    // As the wand finds it on a rough surface.
    void Grain(SelectionMode mode)
    {
        const Rect area = common_rect(Area(), m_document.Whole());
        const int scale = 1 + Below(6);
        const uint32_t seed = uint32_t(m_random()), part = uint32_t(Below(10));
        select_covered(
            &m_document, is_empty_rect(area) ? m_document.Whole() : area,
            [=](int row, int column, int count, uint8_t* coverage) {
                for (int i = 0; i < count; ++i) {
                    std::minstd_rand grain(seed + uint32_t(row / scale * 7919 + (column + i) / scale * 104729));
                    grain.discard(2);
                    coverage[i] = grain() % 10 < part ? 255 : uint8_t(grain() % 2 * 100);
                }
            },
            mode);
        convert_selection_to_path(&m_document);
    }

    void Soften()
    {
        for (frisket* const path : selecting_friskets(m_document.friskets))
            path->feather_radius = Below(30) * one;
        rebuild_selection_from_friskets(&m_document);
        m_deeds += " softened";
    }

    canvas& m_document;
    std::mt19937 m_random;
    Rect m_last = {20, 20, 120, 140};
    std::string m_deeds;
};

// --- Trials

// How many pixels are wrong. Hair-thin lines run elsewhere when their ends move.
int count_faults(const Reference& before, Command command, double distance, const std::vector<uint8_t>& mask)
{
    const auto is_wrong = [&](Pixel place) {
        const uint8_t value = mask[index_around(place)];
        return (is_selected(value) || is_unselected(value)) &&
               !before.Allows(command, distance, place, is_selected(value));
    };
    int faults = 0;
    for_each_pixel([&](Pixel place) {
        const Pixel beside = {std::max(place.h - 1, 0), place.v}, above = {place.h, std::max(place.v - 1, 0)};
        faults += is_wrong(place) && (command != Command::Smooth || (is_wrong(beside) && is_wrong(above)));
    });
    return faults;
}

void give(Command command, double distance, canvas& document)
{
    if (command == Command::Smooth)
        smooth_picked_friskets(&document);
    else
        change_path_width(&document, PathWidth(command), Fixed(distance * one));
}

// False: it came out wrong.
bool try_selection(uint32_t seed)
{
    canvas& document = *new_document(height, width, "", 0x00FFFFFF, false);
    set_current_document(&document);
    Painter painter(document, seed);
    painter.Select();
    bool is_right = true;
    if (picture_has_selection(&document)) {
        const std::vector<uint8_t> mask = mask_around(document);
        const Reference before(mask);
        for (int i = 0; i < 12; ++i) {
            const auto command = Command(i % 4);
            const double distance = painter.Distance();
            const size_t steps = document.history.undo.size();
            give(command, distance, document);
            const bool is_done = document.history.undo.size() > steps; // else nothing would be left
            const int faults = count_faults(before, command, distance,
                                            is_done ? mask_around(document) : std::vector<uint8_t>(mask.size(), 255));
            if (faults > 0)
                std::printf("!! seed %u,%s: %s %.0f, %d pixels\n", seed, painter.Deeds().c_str(),
                            names[size_t(command)], distance, faults);
            if (is_done)
                undo_last(false);
            const bool is_back = mask_around(document) == mask;
            if (!is_back)
                std::printf("!! seed %u,%s: %s is not undone\n", seed, painter.Deeds().c_str(), names[size_t(command)]);
            is_right = is_right && faults == 0 && is_back;
        }
    }
    set_current_document(nullptr);
    release_cruiser(&document);
    return is_right;
}

} // namespace

int main(int count, char** arguments)
{
    const int selections = count > 1 ? std::atoi(arguments[1]) : 300;
    const uint32_t first = count > 2 ? uint32_t(std::atoi(arguments[2])) : 1;
    RIP_instance().init();
    const AlertSilence silence;
    int wrong = 0;
    for (int i = 0; i < selections; ++i)
        wrong += !try_selection(first + uint32_t(i));
    std::printf("%d of %d selections came out wrong\n", wrong, selections);
    return wrong > 0;
}
