// Gives each command, tool, brush category and palette value once, in pictures of several kinds, and plays what was
// recorded of it. Something else is chosen before that. Says on stdout which steps of Undo it makes, and whether they
// have the same names and do the same when they are played.
//
// What was recorded and played otherwise is written beside FILE. See trials.h for what can be set.
//
// usage: each_command FILE [@SCENE...] [PART...]      FILE gets pictures of the scenes; only these scenes, and what has
//                                                     one of the parts in its name

#include "tavolin/document/canvas.h"
#include "tavolin/layers/layer_options.h"
#include "tavolin/scripts/script_files.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/views/current_document.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/view_rotation.h"
#include "tavolin/views/view_zoom.h"
#include "tests/end_to_end/replay/comparison.h"
#include "tests/end_to_end/replay/random_steps.h"
#include "tests/end_to_end/replay/recording_of_deed.h"
#include "tests/end_to_end/replay/trials.h"

#include <fstream>
#include <tuple>

namespace
{

// Undo leaves alone which layers are chosen.
std::string without_choice(std::string stack)
{
    for (const std::string_view mark : {"*", " current"})
        for (size_t place = 0; (place = stack.find(mark, place)) != stack.npos;)
            stack.erase(place, mark.size());
    return stack;
}

class EachCommand : public Trials
{
public:
    using Trials::Trials;

private:
    void BeforeDeeds() override
    {
        m_document = current_document();
        m_picture_before = picture_of(*m_document);
        m_stack_before = stack_of(*m_document);
        m_counters_before = {m_document->shape_counter, m_document->blend_counter, m_document->channel_name_counter};
        m_steps_before = m_document->history.undo.size();
        m_newest_before = m_document->history.NewestSerial();
        m_recorded.Begin();
    }

    std::string NewSteps() const { return steps_since(*m_document, m_newest_before); }

    // Takes it back and plays it.
    void AfterDeed() override
    {
        const bool has_records = m_recorded.End();
        if (current_document() != m_document)
            TellLast("opens another picture");
        m_made = NewSteps();
        m_picture = picture_of(*m_document);
        m_stack = stack_of(*m_document);
        if (!has_records && m_made.empty() && m_picture == m_picture_before && m_stack == m_stack_before)
            TellLast("");
        TakeBack();
        m_told = Differences(m_picture_before, m_made.empty() ? stack_of(*m_document) : m_stack_before, "after Undo");
        if (!m_made.empty()) {
            while (!m_document->history.redo.empty())
                redo_last();
            m_told += Differences(m_picture, m_stack, "after Redo");
            TakeBack();
        }
        std::tie(m_document->shape_counter, m_document->blend_counter, m_document->channel_name_counter) =
            m_counters_before;
        m_others.Begin();
        for (int i = 0; i < 5; ++i)
            m_others.Choose();
        set_preserve_transparency(false);
        set_view_rotation(*get_current_edit_area(), 0);
        set_view_scale(0x10000, *get_current_edit_area());
        m_state = painters_state(m_others.Library());
        playback_start(m_recorded.Reopen(), PlaybackMode::Script);
        Then([this] { Compare(); });
    }

    void TakeBack()
    {
        while (m_document->history.undo.size() > m_steps_before)
            undo_last(false);
    }

    std::string Differences(const std::string& wanted_picture, const std::string& wanted_stack, const char* when) const
    {
        std::string differences;
        if (picture_of(*m_document) != wanted_picture)
            differences += std::string(" !! another picture ") + when;
        if (const std::string now = stack_of(*m_document); without_choice(now) != without_choice(wanted_stack)) {
            differences += std::string(" !! another stack ") + when;
            std::ofstream(FileOf(CurrentDeed()), std::ios::app) << CurrentDeed()->name << '\n'
                                                                << wanted_stack << '\n'
                                                                << when << '\n'
                                                                << now << '\n';
        }
        return differences;
    }

    void Compare()
    {
        const std::string played = NewSteps(), played_stack = stack_of(*m_document);
        if (played_stack != m_stack || picture_of(*m_document) != m_picture || !m_told.empty()) {
            const std::string text = FileOf(CurrentDeed()) + ".txt";
            m_recorded.Export(text);
            std::ofstream(text, std::ios::app) << CurrentDeed()->name << '\n'
                                               << m_stack << "\nplayed as\n"
                                               << played_stack << '\n';
        }
        if (const std::string now = painters_state(m_others.Library()); now != m_state) {
            m_told += " !! changes what is in hand";
            std::ofstream(FileOf(CurrentDeed()) + ".hand") << CurrentDeed()->name << '\n'
                                                           << m_state << "\nbecame\n"
                                                           << now << '\n';
        }
        TellLast(m_made + (played == m_made ? "" : " !! played as " + played) +
                 (picture_of(*m_document) == m_picture ? "" : " !! another picture") +
                 (played_stack == m_stack ? "" : " !! another stack") + m_told);
    }

    Chance m_chance = Chance(1);
    RandomSteps m_others =
        RandomSteps(m_chance, Screen(), {.has_own = false}); // what is chosen before a recording plays
    canvas* m_document = nullptr;
    RecordingOfDeed m_recorded;
    std::string m_made, m_picture, m_stack, m_state, m_picture_before, m_stack_before, m_told;
    std::tuple<int16_t, int16_t, int16_t> m_counters_before;
    size_t m_steps_before = 0;
    uint64_t m_newest_before = 0;
};

} // namespace

int main(int count, char** arguments)
{
    return run_trials<EachCommand>(count, arguments);
}
