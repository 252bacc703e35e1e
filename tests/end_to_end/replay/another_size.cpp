// A recording that began with a selected rectangle works in another one: in a picture of twice and of half the size,
// what it does lies where it lay. Gives each command, tool, brush category and palette value in pictures of several
// kinds, and plays what was recorded of it in the same picture, made larger and smaller. Says on stdout what looks
// otherwise there, where, and how much more was changed.
//
// Texts and shapes keep their size, and so do the values of effects, paper and patterns, and the drops and hairs of
// brushes. What is cloned from another picture finds that in the same size. See trials.h for what can be set.
//
// usage: another_size FILE [@SCENE...] [PART...]      FILE gets pictures of the scenes; only these scenes, and what has
//                                                     one of the parts in its name

#include "riplib/picture_database.h"
#include "tavolin/cloning/clone_documents.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/io/movies/new_movies.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/text/text_scripts.h"
#include "tavolin/transforms/resize_image.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/views/current_document.h"
#include "tavolin/views/tools/transform_tool.h"
#include "tests/end_to_end/replay/comparison.h"
#include "tests/end_to_end/replay/painters_choice.h"
#include "tests/end_to_end/replay/pixel_planes.h"
#include "tests/end_to_end/replay/recording_of_deed.h"
#include "tests/end_to_end/replay/trials.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstdlib>
#include <optional>
#include <set>

namespace
{

constexpr int columns = 50, rows = 40;

// New shapes keep their size, and nobody records what becomes of a movie's frames, or which one is shown.
constexpr const char* with_own_size[] = {"tool 12 drags", "tool 13 drags", "tool 14 drags", "MenuMovie|", "_FrameNode"};

// The means of a plane's four bytes in each part of the picture, which is the same part in any size.
struct CoarsePlane {
    std::string name;
    std::array<std::array<float, 4>, size_t(columns)* rows> parts = {};
};

CoarsePlane coarse(const PixelPlane& plane)
{
    CoarsePlane result = {plane.name, {}};
    std::array<int, size_t(columns)* rows> counts = {};
    const int width = plane.width, height = int(plane.pixels.size()) / width;
    for (int v = 0; v < height; ++v)
        for (int h = 0; h < width; ++h) {
            const auto part = size_t(v * rows / height * columns + h * columns / width);
            ++counts[part];
            for (size_t i = 0; i < 4; ++i)
                result.parts[part][i] += float(plane.pixels[size_t(v * width + h)] >> 8 * i & 0xFF);
        }
    for (size_t part = 0; part < counts.size(); ++part)
        for (float& sum : result.parts[part])
            sum /= float(std::max(1, counts[part]));
    return result;
}

// Relief and wet paint show in the picture.
std::vector<CoarsePlane> coarse_planes_of(canvas& document)
{
    std::vector<CoarsePlane> planes = {coarse(selection_of(document))};
    for (const PixelPlane& plane : planes_of(document))
        if (!plane.name.starts_with("relief") && !plane.name.starts_with("medium") && !plane.name.starts_with("wet"))
            planes.push_back(coarse(plane));
    return planes;
}

// How far a part is from all that lies in and around it in the other plane.
float distance_at(const CoarsePlane& plane, const CoarsePlane& other, int h, int v)
{
    float farthest = 0;
    for (size_t i = 0; i < 4; ++i) {
        float least = 255, most = 0;
        for (int y = std::max(0, v - 1); y <= std::min(rows - 1, v + 1); ++y)
            for (int x = std::max(0, h - 1); x <= std::min(columns - 1, h + 1); ++x) {
                least = std::min(least, other.parts[size_t(y * columns + x)][i]);
                most = std::max(most, other.parts[size_t(y * columns + x)][i]);
            }
        const float value = plane.parts[size_t(v * columns + h)][i];
        farthest = std::max({farthest, value - most, least - value});
    }
    return farthest;
}

std::string difference_of(const CoarsePlane& wanted, const CoarsePlane& played)
{
    constexpr float least_seen = 40;
    int count = 0, left = columns, right = 0, top = rows, bottom = 0;
    for (int v = 0; v < rows; ++v)
        for (int h = 0; h < columns; ++h)
            if (std::max(distance_at(wanted, played, h, v), distance_at(played, wanted, h, v)) > least_seen) {
                ++count;
                left = std::min(left, h);
                right = std::max(right, h + 1);
                top = std::min(top, v);
                bottom = std::max(bottom, v + 1);
            }
    char told[200] = "";
    if (count)
        std::snprintf(told, sizeof told, " !! %s: %d%% differ in %d,%d to %d,%d%%", wanted.name.c_str(),
                      std::max(1, count * 100 / (columns * rows)), left * 100 / columns, top * 100 / rows,
                      right * 100 / columns, bottom * 100 / rows);
    return told;
}

float change_between(const CoarsePlane& before, const CoarsePlane& after)
{
    float sum = 0;
    for (size_t part = 0; part < before.parts.size(); ++part)
        for (size_t i = 0; i < 4; ++i)
            sum += std::abs(after.parts[part][i] - before.parts[part][i]);
    return sum;
}

// What a deed leads to in one size.
struct Outcome {
    std::string steps;
    std::vector<CoarsePlane> planes;
    float change = 0; // of what is seen
};

// Names of what differs by its size alone: thin lines, and grain.
std::set<std::string> thin_planes(const std::vector<CoarsePlane>& planes, const std::vector<CoarsePlane>& resized)
{
    std::set<std::string> names;
    for (size_t i = 0; i < std::min(planes.size(), resized.size()); ++i)
        if (planes[i].name != "selection" && !difference_of(planes[i], resized[i]).empty())
            names.insert(planes[i].name);
    return names;
}

std::string difference_of(const Outcome& wanted, const Outcome& played, const std::set<std::string>& without)
{
    constexpr float least_change = 2000, most_times = 1.4F;
    std::string told;
    if (wanted.steps != played.steps)
        told += " !! " + wanted.steps + " is " + played.steps;
    for (size_t i = 0; i < std::min(wanted.planes.size(), played.planes.size()); ++i)
        if (!without.contains(wanted.planes[i].name))
            told += difference_of(wanted.planes[i], played.planes[i]);
    if (wanted.planes.size() != played.planes.size())
        told += " !! other layers";
    const auto [less, more] = std::minmax(wanted.change, played.change);
    if (more > least_change && more > less * most_times)
        told += " !! changes " + std::to_string(int(played.change * 100 / std::max(1.0F, wanted.change))) + "%";
    return told;
}

class AnotherSize : public Trials
{
public:
    using Trials::Trials;

private:
    // Menus and places in palettes lead to the commands and values that are tried.
    bool IsTried(const Deed& deed) override
    {
        return !deed.item && !deed.name.starts_with("press") && deed.is_possible() &&
               std::ranges::none_of(with_own_size, [&](auto part) { return deed.name.find(part) != deed.name.npos; });
    }

    void BeforeDeeds() override
    {
        if (current_tool_kind() == ToolKind::Transform)
            commit_transform(); // as selecting does; EACH_FIRST may begin another
        m_document = current_document();
        constexpr int least_side = 40; // a few pixels have no exact half
        bool is_rectangle = false;
        const bool has_selection = picture_has_selection(m_document, &is_rectangle);
        const Rect selected = has_selection ? m_document->mask_bounds : Rect{};
        const bool is_large = std::min(rect_width(selected), rect_height(selected)) >= least_side;
        if (!is_rectangle ||
            !is_large) // others don't move recordings; Select All would take the letters that are written
            make_rectangle_selection(m_document, is_large ? selected : m_document->Whole(), SelectionMode::Replace);
        m_selected = m_document->mask_bounds;
        m_steps_before = m_document->history.undo.size();
        m_newest_before = m_document->history.NewestSerial();
        m_recorded.Begin(m_selected);
        if (!has_selection)
            ExecuteCommandByKey("MenuSelect|None");
        m_steps_before_deed = m_document->history.undo.size();
        m_position_before = m_recorded.Position();
        m_before = m_first = coarse_planes_of(*m_document);
        m_choice.emplace(*m_document);
    }

    void AfterDeed() override
    {
        if (current_document() != m_document)
            std::_Exit(0);
        if (!HasSteps()) {
            if (m_recorded.Position() == m_position_before)
                std::_Exit(0);
            if (CurrentDeed()->name.starts_with("palette value")) // a stroke shows what it has chosen
                Then([this] { Screen().Drag({300, 500}, {600, 320}, 8); });
        }
        Then([this] { Compare(); });
    }

    bool HasSteps() const { return m_document->history.undo.size() > m_steps_before_deed; }

    void Compare()
    {
        m_recorded.End();
        constexpr auto tell_places_of_texts = int16_t(TextOpcode::Parameters);
        if (!HasSteps() || m_document->history.undo.front()->name_id == tell_places_of_texts)
            std::_Exit(0);
        m_wanted = TakeOutcome(*m_document);
        for (const double factor : {2.0, 0.5})
            PlayIn(factor);
    }

    // In another movie if it is one: these keep their size.
    canvas* PictureIn(double factor) const
    {
        if (!m_document->frame_of) {
            resize_document(*m_document, factor); // which also ends what is chosen and selected
            return m_document;
        }
        do_clone();
        resize_document(*current_document(), factor);
        new_movie_of_look(*current_document(), file_of_run("other_frames"));
        return current_document();
    }

    // What another picture is cloned from. Null: none.
    canvas* Source() const
    {
        const auto source = std::ranges::find(open_documents(), clone_points().clone_source);
        return source == open_documents().end() || *source == m_document ? nullptr : *source;
    }

    void PlayIn(double factor)
    {
        Then([this, factor] {
            m_source = Source();
            if (m_source) {
                set_current_picture(m_source);
                resize_document(*m_source, factor);
                set_current_picture(m_document);
            }
            m_played = PictureIn(factor);
            m_choice->In(*m_played);
            const auto scaled = [factor](int16_t place) { return int16_t(place * factor); };
            make_rectangle_selection(
                m_played,
                {scaled(m_selected.top), scaled(m_selected.left), scaled(m_selected.bottom), scaled(m_selected.right)},
                SelectionMode::Replace);
            m_before = coarse_planes_of(*m_played);
            m_newest_before = m_played->history.NewestSerial();
            playback_start(m_recorded.Reopen(), PlaybackMode::Script);
        });
        Then([this, factor] {
            if (current_document() != m_played)
                TellLast("!! opens another picture");
            const Outcome played = TakeOutcome(*m_played);
            if (const std::string difference = difference_of(m_wanted, played, thin_planes(m_first, m_before));
                !difference.empty())
                Tell((factor > 1 ? "larger" : "smaller") + difference);
            if (m_source) {
                set_current_picture(m_source);
                undo_last(false);
            }
            set_current_picture(m_document);
        });
    }

    // ... and takes it back.
    Outcome TakeOutcome(canvas& document)
    {
        Outcome outcome = {steps_since(document, m_newest_before), coarse_planes_of(document), 0};
        const auto is_picture = [](const CoarsePlane& plane) { return plane.name == "picture"; };
        outcome.change = change_between(*std::ranges::find_if(m_before, is_picture),
                                        *std::ranges::find_if(outcome.planes, is_picture));
        while (document.history.undo.size() > m_steps_before)
            undo_last(false);
        return outcome;
    }

    canvas *m_document = nullptr, *m_played = nullptr, *m_source = nullptr;
    RecordingOfDeed m_recorded;
    Rect m_selected = {};
    std::optional<PaintersChoice> m_choice;
    std::vector<CoarsePlane> m_first, m_before; // deeds
    Outcome m_wanted;
    size_t m_steps_before = 0, m_steps_before_deed = 0;
    uint64_t m_newest_before = 0;
    ScriptPosition m_position_before = {};
};

} // namespace

int main(int count, char** arguments)
{
    return run_trials<AnotherSize>(count, arguments);
}
