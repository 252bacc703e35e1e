// Gives pictures whatever they can hold, one thing at a time and with unusual values, and saves each as every type of
// file. Says on stdout what is different when it is opened again, and what the painter was asked or told before. Each
// file is also opened, reverted, saved and opened once more, and saved as the program's own type and back.
//
//     !! lost without a word           nobody was asked or told, neither at saving nor at closing
//     !! asked, but nothing is lost
//     !! asks when it was only opened
//
// With EACH_SEED=N it does so with pictures of all kinds that got twenty steps and five of these things at random, as
// they stand and with layers that were moved. See trials.h.
//
// usage: each_file FOLDER [@TYPE...] [PART...]      FOLDER gets the files; only these types, such as png, frm for
//                                                   movies or sktp for sketchbooks, and what has one of the parts in
//                                                   its name. With EACH_FILE_ALL=1 it tells trifles, too.
//        EACH_SEED=N each_file FOLDER [@SCENE...]

#include "platform/screen/memory_screen.h"
#include "platform/windows/input.h"
#include "tavolin/app/startup/process_entry.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/sketchbook/sketchbook.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/event_loop.h"
#include "tests/end_to_end/between_events.h"
#include "tests/end_to_end/files/file_kinds.h"
#include "tests/end_to_end/files/file_trial.h"
#include "tests/end_to_end/files/unusual_contents.h"
#include "tests/end_to_end/replay/trials.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <unistd.h>
#include <vector>

namespace
{

namespace fs = std::filesystem;

class EachContent
{
public:
    EachContent(fs::path folder, std::vector<std::string> parts)
        : m_folder(std::move(folder)), m_parts(std::move(parts))
    {
        m_screen.SetPace(10);
        m_screen.WhenWaiting([this] { return Act(); });
    }

private:
    bool Act()
    {
        if (!loop_is_waiting()) { // how a file is to be written: as it is proposed
            m_screen.Advance(16);
            m_screen.MoveMouse(3 + ++m_turns % 5, 300);
            if (m_turns % 20 == 0)
                m_screen.TypeKey(m_turns < 1000 ? VK_RETURN : VK_ESCAPE, m_turns < 1000 ? L"\r" : L"\x1B");
            return true;
        }
        if (leaves_welcome(m_screen, m_starting))
            return true;
        between_events([this] { TryAll(); });
        std::fflush(nullptr);
        std::_Exit(0);
    }

    bool IsWanted(const std::string& name, bool is_type) const
    {
        const auto applies = [=](const std::string& part) { return part.starts_with('@') == is_type; };
        return std::ranges::none_of(m_parts, applies) || std::ranges::any_of(m_parts, [&](const std::string& part) {
                   return applies(part) && (is_type ? name == part.substr(1) : name.find(part) != name.npos);
               });
    }

    void TryAll()
    {
        for (const auto& kind : file_kinds())
            for (const UnusualContent& content : unusual_contents())
                if (IsWanted(kind->Name(), true) && IsWanted(content.name, false))
                    Try(*kind, content);
    }

    void Try(const FileKind& kind, const UnusualContent& content)
    {
        m_turns = 0;
        const fs::path file = m_folder / (std::string(content.name) + "." + kind.Name());
        fs::remove(file);
        canvas& document = kind.NewPicture(file);
        paint_ground(document);
        content.give(document);
        note_document_changed(document);
        FileTrial(kind, kind.Name() + " | " + content.name, file).Try(document);
    }

    const fs::path m_folder;
    const std::vector<std::string> m_parts;
    MemoryScreen m_screen = MemoryScreen(1280, 800);
    int m_turns = 0, m_starting = 0;
};

void move_layers()
{
    ExecuteCommandByKey("MenuOther|Select_All_Layers");
    move_selected_layers(*current_document(), -85, 65);
}

uint32_t chosen_seed()
{
    return uint32_t(std::atoi(std::getenv("EACH_SEED")));
}

void add_contents_at_random()
{
    constexpr int contents = 5;
    Chance chance(chosen_seed());
    for (int i = 0; i < contents; ++i) {
        const UnusualContent& content = any_of(unusual_contents(), chance.Below(1000));
        std::fprintf(stderr, "%s\n", content.name);
        content.give(*current_document());
    }
    note_document_changed(*current_document());
}

class RandomPictures : public Trials
{
public:
    RandomPictures(const fs::path& folder, std::vector<std::string> parts) : Trials(folder / "", std::move(parts)) {}

private:
    std::vector<SceneVersion> Versions() override
    {
        std::vector<SceneVersion> versions;
        for (const auto& kind : file_kinds()) {
            if (!kind->Takes(*current_document()))
                continue;
            const auto saved = [this, &kind] { Try(*kind); };
            versions.push_back({kind->Name(), {add_contents_at_random, saved}});
            versions.push_back({kind->Name() + ", moved", {add_contents_at_random, move_layers, saved}});
        }
        if (!current_document()->frame_of)
            versions.push_back(PaintedInSketchbook());
        return versions;
    }

    // Pages are stored by themselves, if something has told that they changed.
    SceneVersion PaintedInSketchbook()
    {
        constexpr size_t steps = 20;
        const FileKind& sketchbooks = *file_kinds().back();
        SceneVersion version = {"painted in a sketchbook", {[this, &sketchbooks] {
                                    const fs::path file = FileOf(sketchbooks);
                                    sketchbooks.Save(*current_document(), file);
                                    sketchbooks.Open(file);
                                    m_random.Begin();
                                }}};
        version.steps.insert(version.steps.end(), steps, [this] { m_random.Next(); });
        version.steps.push_back([] { new_tool(ToolKind::Brush); });
        version.steps.push_back([this, &sketchbooks] { Try(sketchbooks); });
        return version;
    }

    std::string Place() const { return CurrentScene().name + (", " + Version().name); }
    fs::path FileOf(const FileKind& kind) const { return File() + "Картина 絵 " + Place() + "." + kind.Name(); }

    void Try(const FileKind& kind) const
    {
        constexpr unsigned longest_seconds = 120;
        alarm(longest_seconds);
        canvas& document = *current_document();
        const fs::path file = FileOf(kind);
        if (!Drafton::is_sketchbook_page(&document))
            fs::remove(file);
        FileTrial(kind, Place(), file).Try(document);
        std::_Exit(0);
    }

    void BeforeDeeds() override {}
    void AfterDeed() override {}

    Chance m_chance = Chance(chosen_seed());
    RandomSteps m_random = RandomSteps(m_chance, Screen(), {.commands = true, .has_own = false});
};

} // namespace

int main(int count, char** arguments)
{
    if (count < 2)
        return 2;
    const fs::path folder = fs::absolute(arguments[1]);
    const std::vector<std::string> parts(arguments + 2, arguments + count);
    fs::create_directories(folder);
    if (std::getenv("EACH_SEED")) {
        begin_trials(arguments);
        return RandomPictures(folder, parts).Run();
    }
    const EachContent each(folder, parts);
    char name[] = "tavolin";
    char* program[] = {name, nullptr};
    return run_program(1, program);
}
