// Hurried hands lead to the same as patient ones. Does a few things in a row in pictures of several kinds, once with a
// program at rest, and once with one that is busy, perhaps with a progress window, and finds all that was done when it
// looks up again; the hand takes the same time for it. Says on stdout where pictures, layers, steps of Undo or what is
// chosen for painting differ.
//
// HANDS_COUNT=N sequences are tried in each picture, 60 without it; HANDS_FIRST=N is the number of the first.
// See trials.h for what else can be set.
//
// usage: hurried_hands FILE [@SCENE...] [PART...]     FILE gets pictures of the scenes; only these scenes, and the
//                                                     sequences that have one of the parts in their names: "7."

#include "platform/screen/memory_screen.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/input.h"
#include "platform/windows/modal.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/document/canvas.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/event_loop.h"
#include "tests/end_to_end/between_events.h"
#include "tests/end_to_end/replay/comparison.h"
#include "tests/end_to_end/replay/outcome.h"
#include "tests/end_to_end/replay/painters_hand.h"
#include "tests/end_to_end/replay/trials.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <optional>
#include <sstream>
#include <unistd.h>

namespace
{

int number_from(const char* name, int usual)
{
    const char* const wanted = std::getenv(name);
    return wanted ? std::atoi(wanted) : usual;
}

constexpr Point beside_picture = {600, 560}; // on the screen: a window there takes no strokes

std::string first_difference(const std::string& a, const std::string& b)
{
    std::istringstream lines(a), others(b);
    std::string line, other;
    while (std::getline(lines, line).good() | std::getline(others, other).good())
        if (line != other)
            return " !! \"" + line + "\" is \"" + other + "\"";
    return {};
}

class HurriedHands : public Trials
{
public:
    using Trials::Trials;

private:
    std::vector<SceneVersion> Versions() override
    {
        if (CurrentScene().name == std::string_view("water color"))
            return {}; // it flows while the hand rests
        return {{}, {"in a hurry", {}}};
    }

    std::vector<Deed> Deeds() override
    {
        const int first = number_from("HANDS_FIRST", 1), count = number_from("HANDS_COUNT", 60);
        std::vector<Deed> sequences;
        for (int i = first; i < first + count; ++i)
            sequences.push_back({std::to_string(i) + ".", [this, i](MemoryScreen&) { Begin(uint32_t(i)); }});
        return sequences;
    }

    void BeforeDeeds() override
    {
        if (IsInTouchMode())
            Screen().Click(640, 668); // what it asks first goes
    }

    void Begin(uint32_t number)
    {
        const auto seed = uint32_t(std::hash<std::string>()(CurrentScene().name)) + number;
        m_hand.emplace(Screen(), seed);
        m_busy = Chance(seed);
        m_left = 2 + m_busy.Below(5);
        current_document()->SetFilePath(file_of_run(("hands" + std::to_string(getpid()) + ".rif").c_str()).c_str());
        current_document()->from_file = true;
    }

    bool GoesOn() override
    {
        if (m_rest > 0) {
            const int turn = std::min(m_rest, 10);
            m_rest -= turn;
            Screen().Advance(uint32_t(turn));
            return true;
        }
        if (m_left == 0) {
            if (m_state.empty())
                m_state = StateOfPainter();
            return false;
        }
        if (Version().name.empty()) {
            --m_left;
            m_rest = m_hand->Next();
        } else if (loop_is_waiting() && !is_modal_state() && !GetCapture() && m_busy.Below(2)) {
            between_events([this] {
                progress_open("", false);
                MacMoveWindow(FrontWindow(), beside_picture.h, beside_picture.v, false);
                Hurry();
                progress_end();
            });
        } else
            Hurry();
        return true;
    }

    // The last thing has only begun when the program looks.
    void Hurry()
    {
        for (int count = 1 + m_busy.Below(m_left); count > 0; --count) {
            --m_left;
            m_rest = m_hand->Next();
            Screen().LetWait(count > 1 ? INT32_MAX : m_busy.Below(30));
            if (count > 1)
                Screen().Advance(uint32_t(m_rest));
        }
    }

    static std::string StateOfPainter()
    {
        std::string state = painters_state(current_brush().library) + "\nkeys";
        for (const int key : {VK_LBUTTON, VK_SHIFT, VK_CONTROL, VK_MENU, VK_SPACE})
            if (GetKeyState(key) & 0x8000)
                state += ' ' + std::to_string(key);
        return state + '\n';
    }

    void AfterDeed() override
    {
        Outcome outcome = {m_state, {}, {}, {}};
        for (canvas* const document : open_documents()) {
            outcome.layers += std::to_string(document->width) + ' ' + stack_of(*document) + '\n';
            std::ranges::move(planes_of(*document), std::back_inserter(outcome.planes));
        }
        const std::string file = file_of_run("outcome") + FileOf(CurrentDeed()).substr(File().size());
        if (Version().name.empty())
            return keep_outcome(file, std::move(outcome));
        const Outcome patient = read_outcome(file);
        std::string told =
            first_difference(patient.steps, outcome.steps) + first_difference(patient.layers, outcome.layers);
        if (const std::string pixels = difference_of(patient.planes, outcome.planes); !pixels.empty())
            told += " !! " + pixels;
        if (!told.empty())
            Tell(m_hand->Deeds() + told);
    }

    std::optional<PaintersHand> m_hand;
    Chance m_busy = Chance(0);
    int m_left = 0, m_rest = 0;
    std::string m_state; // of the painter, when all was done
};

} // namespace

int main(int count, char** arguments)
{
    setenv("EACH_AT_ONCE", "1", true); // what one keeps for later, another one would find
    return run_trials<HurriedHands>(count, arguments);
}
