// What is done in a picture leads to the same in one that lies elsewhere. Gives each command, tool, brush category and
// palette value in pictures of several kinds, and in others that are flipped, turned by a quarter, or have their room
// on another side. Brings the results back, and says on stdout where they differ by more than rounding and grain.
//
// With PLACE=NAME only that one is tried: see places. See trials.h for what else can be set.
//
// usage: another_place FILE [@SCENE...] [PART...]     FILE gets pictures of the scenes; only these scenes, and what has
//                                                     one of the parts in its name

#include "platform/toolbox/windows.h"
#include "platform/windows/window.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/view_mapping.h"
#include "tavolin/materials/fill_source.h"
#include "tavolin/transforms/canvas_size.h"
#include "tavolin/transforms/flipping.h"
#include "tavolin/transforms/rotation.h"
#include "tavolin/upcalls/current_tool.h"
#include "tests/end_to_end/replay/comparison.h"
#include "tests/end_to_end/replay/outcome.h"
#include "tests/end_to_end/replay/painters_choice.h"
#include "tests/end_to_end/replay/trials.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <set>

namespace
{

constexpr int16_t room_h = 70, room_v = 40;

void add_room_after(canvas& document)
{
    set_canvas_area(&document, {0, 0, int16_t(document.height + room_v), int16_t(document.width + room_h)});
}

// Light, patterns, random marks, what is named after a direction, and shapes that are cut between a pixel and the next.
constexpr const char* with_own_place[] = {
    "|Distress",        "Flip_",          "Rotate_",          "90_C",           "|180",         "_Selection_",
    "Drop_Shadow",      "Motion_Blur",    "Zoom_Blur",        "Apply_Lighting", "Apply_Screen", "Quick_Warp",
    "Glass_Distortion", "Apply_Marbling", "|Blobs",           "Custom_Tile",    "Grid_Paper",   "|Maze",
    "Place_Elements",   "Pop_Art_Fill",   "brush Image Hose", "brush Effects",  "Woodcut",      "Serigraphy",
    "Shapes|Duplicate", "|Align",         "palette value 431"};

// Ink that is seen between a pixel and the next, and selections whose outline is traced anew.
constexpr const char* beside_pixels[] = {"brush Liquid Ink", "tool 10 drags", "Transform_Selection"};

// By the window: frames that reach from one corner of a pixel to another, a hand that trembles sideways, what comes to
// the middle of the view, and where arrow keys point.
constexpr const char* by_window[] = {"tool 4 drags",      "tool 5 drags", "tool 30 drags", "tool 28 clicks with key 17",
                                     "palette value 375", "key 37",       "key 40"};

// They spread what lies at the picture's edge, which has room beside it once it has moved.
constexpr const char* at_edges[] = {"Soften", "|Feather", "|Sketch", "|Highpass", "|Last_Effect", "tool 8 "};

struct OtherPlace {
    const char* name;
    void (*bring)(canvas& document);
    TNxPoint (*of)(TNxPoint point, Fixed width); // a point of the first picture, which is so wide
    bool keeps_layers = false;                   // else texts, ink and placed pictures become pixels
};
constexpr OtherPlace places[] = {
    {"", add_room_after, [](TNxPoint point, Fixed) { return point; }, true},
    {"moved",
     [](canvas& document) {
         set_canvas_area(&document, {-room_v, -room_h, int16_t(document.height), int16_t(document.width)});
     },
     [](TNxPoint point, Fixed) {
         return TNxPoint{point.x + room_h * 0x10000, point.y + room_v * 0x10000};
     },
     true},
    {"flipped",
     [](canvas& document) {
         add_room_after(document);
         flip_canvas_horizontal();
     },
     [](TNxPoint point, Fixed width) {
         return TNxPoint{width - point.x, point.y};
     }},
    {"turned",
     [](canvas& document) {
         add_room_after(document);
         const PaintersChoice choice(document);
         rotate_canvas(90);
         choice.In(document);
     },
     [](TNxPoint point, Fixed width) {
         return TNxPoint{point.y, width - point.x};
     }},
};

// What now lies elsewhere, where it lay in `wanted`; what has left the picture is as it was.
PixelPlane brought_back(const PixelPlane& plane, const PixelPlane& wanted, const OtherPlace& place)
{
    PixelPlane back = wanted;
    const int height = int(plane.pixels.size()) / plane.width;
    for (size_t i = 0; i < back.pixels.size(); ++i) {
        const auto middle = [](int pixel) { return pixel * 0x10000 + 0x8000; };
        const TNxPoint there = place.of({middle(int(i) % back.width), middle(int(i) / back.width)}, back.width << 16);
        const int h = there.x >> 16, v = there.y >> 16;
        if (h >= 0 && h < plane.width && v >= 0 && v < height)
            back.pixels[i] = plane.pixels[size_t(v) * size_t(plane.width) + size_t(h)];
    }
    return back;
}

int64_t sum_of_steps(const PixelPlane& a, const PixelPlane& b, int shift)
{
    int64_t sum = 0;
    const size_t margin = size_t(a.width) + 1;
    for (size_t i = margin; i + margin < a.pixels.size(); ++i)
        for (int channel = 0; channel < 4; ++channel)
            sum += std::abs(step_between(a.pixels[i], b.pixels[i + size_t(ptrdiff_t(shift))], channel));
    return sum;
}

// What a deed has changed in a plane, as a whole.
struct Change {
    double size = 0, h = 0, v = 0; // its middle
    Change(const PixelPlane& before, const PixelPlane& after)
    {
        for (size_t i = 0; i < after.pixels.size(); ++i)
            for (int channel = 0; channel < 4; ++channel) {
                const int step = std::abs(step_between(before.pixels[i], after.pixels[i], channel));
                size += step;
                h += step * double(i % size_t(after.width));
                v += step * double(i / size_t(after.width));
            }
        h /= std::max(1.0, size);
        v /= std::max(1.0, size);
    }
};

// Clear, if there was none.
PixelPlane same_before(const std::vector<PixelPlane>& before, const PixelPlane& wanted)
{
    const auto found = std::ranges::find(before, wanted.name, &PixelPlane::name);
    if (found != before.end() && found->pixels.size() == wanted.pixels.size())
        return *found;
    return {wanted.name, wanted.width, std::vector<uint32_t>(wanted.pixels.size(), wanted.pixels.front())};
}

// Differences all over what has changed, which is as large and lies in the same place.
bool is_grain(const PixelPlane& before, const PixelPlane& wanted, const PixelPlane& plane)
{
    constexpr double least_part = 0.04, farthest = 6;
    const Change change(before, wanted), other(before, plane);
    return double(sum_of_steps(wanted, plane, 0)) > least_part * change.size && other.size < change.size * 1.6 &&
           change.size < other.size * 1.6 && std::abs(other.h - change.h) < farthest &&
           std::abs(other.v - change.v) < farthest;
}

std::string difference_in_place(const PixelPlane& before, const PixelPlane& wanted, const PixelPlane& plane)
{
    constexpr int rounding = 8;
    const LargestStep largest = largest_step_of_means(wanted, plane);
    if (largest.size <= rounding)
        return {};
    std::string moved;
    for (const int shift : {-1, 1, -plane.width, plane.width})
        if (sum_of_steps(wanted, plane, shift) < sum_of_steps(wanted, plane, 0) / 2)
            moved = std::string(", moved by a ") + (std::abs(shift) == 1 ? "column" : "row");
    if (moved.empty() && is_grain(before, wanted, plane))
        return {};
    return plane.name + " by " + std::to_string(largest.size) + " at " + std::to_string(largest.h) + "," +
           std::to_string(largest.v) + moved;
}

std::vector<PixelPlane> planes_and_selection_of(canvas& document)
{
    std::vector<PixelPlane> planes = planes_of(document);
    planes.push_back(selection_of(document));
    return planes;
}

class AnotherPlace : public Trials
{
public:
    using Trials::Trials;

private:
    std::vector<SceneVersion> Versions() override
    {
        // Frames keep their size, and so does a picture while the painter pulls at a part of it.
        if (current_document()->frame_of || current_tool_kind() == ToolKind::Transform)
            return {};
        const char* const wanted = std::getenv("PLACE");
        const bool becomes_pixels = std::ranges::any_of(items_of(*current_document()), [](const cruiser* item) {
            return item->type != CruiserType::Group && item->type != CruiserType::Shape && !is_plain_image(*item);
        });
        set_fill_source(FillSource::Colour); // the others have a direction
        std::vector<SceneVersion> versions;
        for (const OtherPlace& place : places)
            if ((!wanted || !*place.name || std::string_view(wanted) == place.name) &&
                (place.keeps_layers || !becomes_pixels))
                versions.push_back({place.name, {[this, &place] { Bring(place); }}});
        return versions;
    }

    void Bring(const OtherPlace& place)
    {
        canvas& document = *current_document();
        m_place = &place;
        where_it_lies = [&place, width = (document.width + room_h) << 16,
                         mapping = document.view_state.mapping](POINT point) {
            const canvas& now = *current_document();
            ScreenToClient(now.window->native, &point);
            const auto middle = [](int32_t pixel) { return pixel * 0x10000 + 0x8000; };
            const TNxPoint there = now.PictureFixedToWindowFixed(
                place.of(view_window_fixed_to_picture_fixed(mapping, {middle(point.x), middle(point.y)}), width));
            point = {there.x >> 16, there.y >> 16};
            ClientToScreen(now.window->native, &point);
            return point;
        };
        place.bring(document);
    }

    // Menus and places in palettes lead to the commands and values that are tried.
    bool IsTried(const Deed& deed) override
    {
        const auto is_part = [&](const char* part) { return deed.name.find(part) != std::string::npos; };
        if (Version().name.empty())
            return !deed.item && !deed.name.starts_with("press") && deed.is_possible() &&
                   std::ranges::none_of(with_own_place, is_part) && std::ranges::none_of(beside_pixels, is_part) &&
                   std::ranges::none_of(by_window, is_part);
        return std::filesystem::exists(OutcomeOf(&deed)) && deed.is_possible() &&
               (Version().name != "moved" || std::ranges::none_of(at_edges, is_part));
    }

    void BeforeDeeds() override
    {
        m_document = current_document();
        m_newest_before = m_document->history.NewestSerial();
        m_planes_before = planes_and_selection_of(*m_document);
        m_picture_before = picture_of(*m_document);
        Compare();
    }

    void AfterDeed() override
    {
        if (current_document() != m_document)
            return;
        const bool has_steps = !steps_since(*m_document, m_newest_before).empty();
        if (has_steps || !Version().name.empty() || picture_of(*m_document) != m_picture_before)
            Compare();
    }

    std::string OutcomeOf(const Deed* deed) const
    {
        return file_of_run("outcome") + FileOf(deed).substr(File().size());
    }

    // The first picture keeps what others are compared with.
    void Compare()
    {
        Outcome outcome = {steps_since(*m_document, m_newest_before), {}, {}, planes_and_selection_of(*m_document)};
        const std::string file = OutcomeOf(CurrentDeed());
        if (Version().name.empty()) {
            if (!CurrentDeed() || !difference_of(m_planes_before, outcome.planes).empty())
                keep_outcome(file, std::move(outcome));
            return;
        }
        const Outcome wanted = read_outcome(file), before = read_outcome(OutcomeOf(nullptr));
        std::string told;
        if (outcome.steps != wanted.steps)
            told += " !! " + outcome.steps + " is " + wanted.steps;
        for (size_t i = 0; i < std::min(wanted.planes.size(), outcome.planes.size()); ++i) {
            const PixelPlane back = brought_back(outcome.planes[i], wanted.planes[i], *m_place);
            const std::string difference =
                difference_in_place(same_before(before.planes, wanted.planes[i]), wanted.planes[i], back);
            if (difference.empty() || m_different_before.contains(back.name))
                continue;
            told += " !! " + difference;
            if (!CurrentDeed())
                m_different_before.insert(back.name);
        }
        if (!told.empty())
            Tell(told);
    }

    const OtherPlace* m_place = nullptr;
    canvas* m_document = nullptr;
    uint64_t m_newest_before = 0;
    std::string m_picture_before;
    std::vector<PixelPlane> m_planes_before;
    std::set<std::string> m_different_before; // by the way of bringing it there
};

} // namespace

int main(int count, char** arguments)
{
    return run_trials<AnotherPlace>(count, arguments);
}
