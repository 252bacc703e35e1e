// A picture that looks the same behaves the same, whatever happened to it before. Gives each command, tool, brush
// category and palette value in pictures of several kinds, and in others that look like them, but were saved and opened
// again, moved and moved back, or the like. Says on stdout where pixels, layers or steps of Undo differ, or what
// recordings do when they are played.
//
// With PAST=NAME only that happened before: see pasts. See trials.h for what else can be set.
//
// usage: another_past FILE [@SCENE...] [PART...]      FILE gets pictures of the scenes; only these scenes, and what has
//                                                     one of the parts in its name

#include "tavolin/cloning/underpainting.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/io/document_opening.h"
#include "tavolin/io/document_saving.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/layers/layer_removal.h"
#include "tavolin/scripts/script_files.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/selection/clipboard.h"
#include "tavolin/transforms/canvas_size.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/document_windows.h"
#include "tests/end_to_end/replay/comparison.h"
#include "tests/end_to_end/replay/outcome.h"
#include "tests/end_to_end/replay/painters_choice.h"
#include "tests/end_to_end/replay/recording_of_deed.h"
#include "tests/end_to_end/replay/trials.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <regex>
#include <sstream>
#include <unistd.h>

namespace
{

void save_and_open()
{
    canvas* const document = current_document();
    const PaintersChoice choice(*document);
    const std::string file = file_of_run("saved") + std::to_string(getpid()) + ".rif";
    document->SetFilePath(file.c_str());
    document->from_file = true;
    save_document(document, false, false, false);
    close_document(document, false);
    open_document_by_path({file.begin(), file.end()});
    choice.In(*current_document());
}

void run(const char* key)
{
    ExecuteCommandByKey(key);
}

void select_alone(canvas& document, cruiser& item)
{
    clear_current_layer(&document, false);
    select_layer(&document, &item);
}

void move_and_return(int dh, int dv)
{
    canvas& document = *current_document();
    const PaintersChoice choice(document);
    run("MenuOther|Select_All_Layers");
    move_selected_layers(document, dh, dv);
    move_selected_layers(document, -dh, -dv);
    choice.In(document);
}

void change_and_undo()
{
    canvas& document = *current_document();
    const size_t steps = document.history.undo.size();
    ExecuteCommandByKey("MenuTonalControl|Negative");
    while (document.history.undo.size() > steps)
        undo_last(false);
}

// The values of an underpainting can be changed until something else happens, as it does in all other pasts.
void end_tries()
{
    if (get_underpainting().IsPending())
        change_and_undo();
}

void enlarge_and_crop()
{
    canvas& document = *current_document();
    const Rect whole = document.Whole();
    if (std::ranges::any_of(items_of(document), [&](cruiser* item) {
            const Rect bounds = get_layer_bounds(*item);
            return !is_empty_rect(bounds) && is_empty_rect(common_rect(bounds, whole));
        }))
        return; // cropping takes it away
    set_canvas_area(&document, {-40, -70, int16_t(whole.bottom + 90), int16_t(whole.right + 30)});
    set_canvas_area(&document, {40, 70, int16_t(40 + whole.bottom), int16_t(70 + whole.right)});
}

// Copies of hidden layers show, and those of locked ones are free.
void make_like(canvas& document, cruiser& copy, const cruiser& source)
{
    copy.name = source.name;
    if (source.flags & cruiser_flag::locked)
        lock_layer(document, copy, true);
    if (source.IsHidden())
        show_layer(document, copy, false);
}

void duplicate_layers()
{
    canvas& document = *current_document();
    const PaintersChoice choice(document);
    for (cruiser* const item : items_of(document)) {
        if (item->holder != &document)
            continue;
        select_alone(document, *item);
        duplicate_selected_layers(document);
        make_like(document, *document.current_layer, *item);
        remove_layer(&document, item, true);
    }
    choice.In(document);
}

void copy_to_new_picture()
{
    canvas& source = *current_document();
    const PaintersChoice choice(source);
    const std::vector<cruiser*> items = items_of(source);
    clear_current_layer(&source, false);
    run("MenuSelect|All");
    copy_selection();
    clear_selection(&source);
    NewDocument wanted;
    wanted.width = source.width;
    wanted.height = source.height;
    wanted.paper_colour = source.paper_color;
    open_new_document(wanted);
    canvas& copy = *current_document();
    paste_at(0, 0);
    run("MenuLayers|Drop");
    for (cruiser* const item : items) {
        if (item->holder != &source)
            continue;
        set_current_picture(&source);
        select_alone(source, *item);
        const bool has_something = copy_selection();
        set_current_picture(&copy);
        if (has_something)
            paste_at(item->bounds.left, item->bounds.top);
        else
            run("MenuLayers|New_Layer");
        make_like(copy, *copy.current_layer, *item);
    }
    choice.In(copy);
}

// The last one leaves the layers' own pixels elsewhere.
void change_and_change_back()
{
    change_and_undo();
    enlarge_and_crop();
    duplicate_layers();
    move_and_return(85, 65);
    move_and_return(-300, 170);
}

// Without times, and the name of the picture. Tools that have a size of their own keep it in the run's HOME, rounded.
std::string told_by(std::string line)
{
    if (line.starts_with("start_time") || line.starts_with("picture_name") || line.starts_with("change_file") ||
        line.starts_with("max_size_slider") || line.starts_with("build"))
        return {};
    if (const size_t time = line.find(" time "); line.starts_with("pnt") && time != line.npos)
        line.erase(time, line.find(" prs") - time);
    if (line.starts_with("float_selection") && !line.ends_with("rectangular"))
        return "float_selection"; // what is selected tells where
    if (const size_t name = line.find(" name "); line.starts_with("capture_") && name != line.npos)
        line.erase(name);
    return line;
}

bool next_told(std::istream& lines, std::string& told)
{
    told.clear();
    for (std::string line; told.empty() && std::getline(lines, line);)
        told = told_by(line);
    return !told.empty();
}

std::string first_difference(const std::string& a, const std::string& b)
{
    std::istringstream lines(a), others(b);
    std::string line, other;
    while (next_told(lines, line) | next_told(others, other))
        if (line != other)
            return "\"" + line + "\" is \"" + other + "\"";
    return {};
}

// Without what tells of the steps before, of the paths that led to the selection, and how many shapes there were. A
// selection that fills a rectangle is one, however it was made.
std::string layers_of(canvas& document)
{
    const std::string stack = stack_of(document);
    const size_t begin = stack.find(" selection"), layers = stack.find('\n');
    const size_t mask = stack.find(" mask "), after = mask < layers ? stack.find(' ', mask + 6) : layers;
    static const std::regex number_of_shape("(kind 2 [^\\d\n]*)\\d+"), rectangle_again("(( -?\\d+){4})\\1 mask");
    return std::regex_replace(stack.substr(begin, after - begin), rectangle_again, "$1 mask") +
           std::regex_replace(stack.substr(layers, stack.rfind("\nsteps") - layers), number_of_shape, "$1");
}

std::string marked(const std::string& difference)
{
    return difference.empty() ? difference : " !! " + difference;
}

std::string result_differs(const Outcome& a, const Outcome& b)
{
    return marked(first_difference(a.layers, b.layers)) + marked(difference_of(a.planes, b.planes));
}

void play_text(const std::string& recording)
{
    const std::string file = file_of_run("played") + std::to_string(getpid());
    std::ofstream(file) << recording;
    const std::unique_ptr<ScriptSession> script = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    script_import_text(*script, {file.begin(), file.end()});
    session_finish(*script);
    playback_start(session_reopen(*script), PlaybackMode::Script);
}

class AnotherPast : public Trials
{
public:
    using Trials::Trials;

private:
    std::vector<SceneVersion> Versions() override
    {
        struct Past {
            const char* name;
            void (*happen)();
        };
        static constexpr Past pasts[] = {
            {"", end_tries},
            {"changed and changed back", change_and_change_back},
            {"saved and opened", save_and_open},
            {"copied", copy_to_new_picture},
            {"an effect and Undo", change_and_undo},
            {"enlarged and cropped", enlarge_and_crop},
            {"duplicated", duplicate_layers},
            {"moved", [] { move_and_return(85, 65); }},
            {"moved far", [] { move_and_return(-300, 170); }},
        };
        constexpr size_t usual_pasts = 4;
        const char* const wanted = std::getenv("PAST");
        std::vector<SceneVersion> versions;
        for (const Past& past : wanted ? std::span(pasts) : std::span(pasts).first(usual_pasts))
            if (!wanted || !*past.name || std::string_view(wanted) == past.name)
                versions.push_back({past.name, {past.happen, [this] { Compare({}); }}});
        return versions;
    }

    // Menus and places in palettes lead to the commands and values that are tried.
    bool IsTried(const Deed& deed) override
    {
        if (Version().name.empty())
            return !deed.item && !deed.name.starts_with("press") && !deed.name.ends_with("_Document") &&
                   deed.is_possible();
        if (deed.name.ends_with("Last_Effect")) // repeats what was done before
            return false;
        if (!std::filesystem::exists(OutcomeOf(&deed)))
            return false;
        return IsStillPossible(deed);
    }

    void BeforeDeeds() override
    {
        m_document = current_document();
        m_layers_before = layers_of(*m_document);
        m_newest_before = m_document->history.NewestSerial();
        m_recorded.Begin();
    }

    void AfterDeed() override
    {
        const bool has_records = m_recorded.End();
        if (!current_document())
            return;
        canvas& document = *current_document();
        std::string steps = &document == m_document ? steps_since(document, m_newest_before) : "another picture";
        if (Version().name.empty() && !has_records && steps.empty() && layers_of(document) == m_layers_before)
            return;
        const std::string file = file_of_run("recording") + std::to_string(getpid());
        m_recorded.Export(file);
        std::ifstream recording(file);
        Compare({std::move(steps), {}, {std::istreambuf_iterator<char>(recording), {}}, {}});
    }

    std::string OutcomeOf(const Deed* deed) const
    {
        return file_of_run("outcome") + FileOf(deed).substr(File().size());
    }

    // The first picture keeps what others are compared with.
    void Compare(Outcome outcome)
    {
        outcome.layers = layers_of(*current_document());
        outcome.planes = planes_of(*current_document());
        const std::string file = OutcomeOf(CurrentDeed());
        if (Version().name.empty())
            return keep_outcome(file, std::move(outcome));
        const Outcome wanted = read_outcome(file);
        const std::string recorded = first_difference(wanted.recording, outcome.recording);
        if (recorded.find("_body ") != std::string::npos)
            return; // materials that something else has changed before
        const std::string told =
            marked(first_difference(wanted.steps, outcome.steps)) + result_differs(wanted, outcome);
        if (told.empty() && !recorded.empty())
            return PlayBoth(wanted.recording, outcome.recording, recorded);
        if (told.empty())
            return;
        Tell(told + marked(recorded));
        if (!CurrentDeed())
            std::_Exit(0); // it is another picture
    }

    // Recordings may differ and do the same: places count from where a layer begins, and tools tell more at first.
    void PlayBoth(const std::string& wanted, const std::string& recorded, const std::string& difference)
    {
        if (current_document() != m_document)
            return Tell(marked(difference));
        TakeBack();
        play_text(wanted);
        Then([=, this] {
            const Outcome played = {{}, layers_of(*m_document), {}, planes_of(*m_document)};
            TakeBack();
            play_text(recorded);
            Then([=, this] {
                const Outcome now = {{}, layers_of(*m_document), {}, planes_of(*m_document)};
                if (const std::string told = result_differs(played, now); !told.empty())
                    Tell(" !! played otherwise" + told + marked(difference));
            });
        });
    }

    void TakeBack()
    {
        const UndoQueue& undo = m_document->history.undo;
        while (!undo.empty() && undo.front()->serial > m_newest_before)
            undo_last(false);
    }

    canvas* m_document = nullptr;
    RecordingOfDeed m_recorded;
    std::string m_layers_before;
    uint64_t m_newest_before = 0;
};

} // namespace

int main(int count, char** arguments)
{
    return run_trials<AnotherPast>(count, arguments);
}
