// Gives pictures whatever they can hold, one thing at a time and with unusual values, and saves each as every type of
// file. Says on stdout what is different when it is opened again, and what the painter was asked or told before. Each
// file is also opened, saved and opened once more.
//
//     !! lost without a word           nobody was asked or told, neither at saving nor at closing
//     !! asked, but nothing is lost
//     !! opened and saved: ...         the same for Save, which writes over the file that was opened
//     !! asks when it was only opened
//
// usage: each_file FOLDER [@TYPE...] [PART...]      FOLDER gets the files; only these types, such as png or frm for
//                                                   movies, and what has one of the parts in its name
//                                                   With EACH_FILE_ALL=1 it tells trifles, too.

#include "platform/screen/answers.h"
#include "platform/screen/memory_screen.h"
#include "platform/windows/dialogs.h"
#include "platform/windows/input.h"
#include "tavolin/app/startup/process_entry.h"
#include "tavolin/base/files/file_type_table.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/save_format.h"
#include "tavolin/io/document_opening.h"
#include "tavolin/io/movies/new_movies.h"
#include "tavolin/io/save_by_type.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/document_windows.h"
#include "tests/end_to_end/between_events.h"
#include "tests/end_to_end/files/contents_of.h"
#include "tests/end_to_end/files/unusual_contents.h"
#include "tests/end_to_end/replay/comparison.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <map>
#include <string>
#include <vector>

namespace
{

namespace fs = std::filesystem;

// What the painter is asked and told while it lives. Whatever is a choice between OK and Cancel is agreed to; closing
// is cancelled, and so are dialogs that ask for another file than `path`.
class Questions
{
public:
    explicit Questions(const std::string& path = {}, int filter = 0, int answer = IDOK)
    {
        constexpr int most = 20;
        clear_queued_answers();
        if (!path.empty())
            queue_answer(Question::File, {filter, {path.begin(), path.end()}});
        for (int i = 0; i < most; ++i) {
            queue_answer(Question::Alert, {answer, {}});
            queue_answer(Question::File, {});
        }
        m_wanted = !path.empty();
    }
    ~Questions() { clear_queued_answers(); }
    Questions(const Questions&) = delete;

    std::vector<std::string> Asked() const
    {
        std::vector<std::string> texts;
        for (const std::wstring& text : asked_questions())
            texts.push_back(std::string(TNxStringUTF8(text).GetUTF8()).substr(0, 60));
        if (m_wanted && !texts.empty())
            texts.erase(texts.begin()); // for the file's name
        return texts;
    }

private:
    bool m_wanted;
};

// A picture as it stands, to be compared.
struct Standing {
    explicit Standing(canvas& document) : contents(contents_of(document)), look(picture_of(document)) {}

    Contents contents;
    std::string look;
};

// Some types keep fewer colours, or none exactly.
bool looks_alike(const std::string& a, const std::string& b)
{
    constexpr int much = 48;
    constexpr size_t few = 100; // one in so many
    if (a.size() != b.size())
        return false;
    size_t others = 0;
    for (size_t i = 0; i < a.size(); ++i)
        others += std::abs(int(uint8_t(a[i])) - int(uint8_t(b[i]))) > much;
    return others < a.size() / few;
}

// What was before and after, by name.
using Differences = std::map<std::string, std::string>;

Differences differences(const Standing& before, const Standing& after)
{
    Differences found;
    const auto note = [&](const std::string& name) {
        const auto value = [&](const Contents& contents) {
            const auto told = contents.find(name);
            return told == contents.end() ? "none" : told->second;
        };
        const std::string first = value(before.contents), second = value(after.contents);
        const bool follows_from_selection = name.starts_with("path ") && first == "none";
        if (first != second && !follows_from_selection)
            found[name] = first + " > " + second;
    };
    for (const Standing* const standing : {&before, &after})
        for (const auto& [name, value] : standing->contents)
            note(name);
    if (!looks_alike(before.look, after.look))
        found["LOOK"] = "another";
    return found;
}

std::string joined(const std::vector<std::string>& texts)
{
    std::string all;
    for (const std::string& text : texts)
        all += (all.empty() ? "" : "; ") + text;
    return all;
}

std::string joined(const Differences& differences)
{
    std::vector<std::string> texts;
    for (const auto& [name, values] : differences)
        texts.push_back(name + " (" + values + ")");
    return joined(texts);
}

// What nobody misses, by parts of its name, and in whose files.
struct Trifle {
    const char* name;
    const char* types = nullptr; // null: all
};
constexpr char others[] = "tif png psd bmp pcx tga gif jpg pct frm";
constexpr Trifle trifles[] = {
    // how a picture is looked at, and how work goes on
    {"ruler"},
    {"guides shown"},
    {"crop rectangle"},
    {"units"},
    {"uncompressed"},
    {"names count from"},
    {"colors on screen"},
    {"profile is its own"},
    {"is current"},
    {"transparency shown"},
    {"look of mask"},
    {"look of", others},
    {"is open", others},
    {"nozzle", others}, // names of files tell it, too
    {"is locked", others},
    {"carried", others},
    {"chooses its method", others},
    {"paper color", others},
    {"wrap", others},
    {"auto-painting", others},
    {"divine proportion", others},
    {"layout grid", others},
    {"lights", others},
    // what can be selected again, and what others take for it
    {"selected", others},
    {"selection", others},
    {"path ", others},
    // what looks as it did
    {"pixels", others},
    {"bounds", others},
    {"masking", others},
    {"wet paint", others},
    {"layer ", "frm"},
    {"canvas is hidden", "frm"},
    {"mosaic", "frm"},
    {"relief", "frm"},
    // what a type has no room for, and never had
    {"resolution", "tga gif frm"},
    {"channel 1/name", "tif tga pct"},
    {"profile", "bmp pcx tga gif pct frm"},
};

void leave_out_trifles(Differences& found, const std::string& type, bool of_all_types)
{
    std::erase_if(found, [&](const auto& difference) {
        return std::ranges::any_of(trifles, [&](const Trifle& trifle) {
            const bool counts = of_all_types ? !trifle.types : trifle.types && std::strstr(trifle.types, type.c_str());
            return counts && difference.first.find(trifle.name) != std::string::npos;
        });
    });
}

class EachFile
{
public:
    EachFile(fs::path folder, std::vector<std::string> parts)
        : m_folder(fs::absolute(folder)), m_parts(std::move(parts))
    {
        fs::create_directories(m_folder);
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
        const std::vector<EnabledFileType> types = enabled_file_types();
        for (size_t i = 0; i < types.size(); ++i) {
            m_filter = int(i);
            TryType(types[i].id, file_format_extension(types[i].id));
        }
        m_filter = -1;
        TryType(file_type_id::pict, file_format_extension(file_type_id::pict));
        TryType(file_type_id::movie, ".frm");
    }

    void TryType(file_type_id type, const std::string& ending)
    {
        if (!IsWanted(ending.substr(1), true))
            return;
        m_type = type;
        m_ending = ending;
        for (const UnusualContent& content : unusual_contents())
            if (IsWanted(content.name, false))
                Try(content);
    }

    // Movies are their files from the beginning.
    canvas& Make(const fs::path& file) const
    {
        NewDocument wanted;
        wanted.width = 300;
        wanted.height = 200;
        if (m_type == file_type_id::movie)
            new_movie(2, wanted, file.wstring());
        else
            open_new_document(wanted);
        return *current_document();
    }

    // Paths of files stay out of the picture.
    canvas* Open(const fs::path& file) const
    {
        const Questions opening({}, 0, IDNO);
        const bool is_open = m_type == file_type_id::movie ? open_frame_stack(file.wstring(), false)
                                                           : open_document_by_path(file.wstring());
        return is_open ? current_document() : nullptr;
    }

    static void Close(canvas* document) { close_document(document, false); }

    void Try(const UnusualContent& content)
    {
        m_turns = 0;
        m_name = m_ending.substr(1) + " | " + content.name;
        const fs::path file = m_folder / (content.name + m_ending);
        fs::remove(file);
        canvas& document = Make(file);
        paint_ground(document);
        content.give(document);
        note_document_changed(document);
        const Standing before(document);

        std::vector<std::string> asked = SaveFirst(document, file);
        if (!fs::exists(file)) {
            std::printf("%s | !! is not saved; asked: %s\n", m_name.c_str(), joined(asked).c_str());
            return Close(&document);
        }
        AskAtClosing(document, asked);
        if (m_type == file_type_id::eps) { // which cannot be opened again
            if (asked.empty())
                std::printf("%s | !! closed without a word\n", m_name.c_str());
            return;
        }
        canvas* const opened = OpenAsItWas(file);
        if (!opened)
            return;
        const Standing first(*opened);
        Tell("", before, first, asked);
        SaveAgain(*opened, file, first);
    }

    std::vector<std::string> SaveFirst(canvas& document, const fs::path& file) const
    {
        if (m_type == file_type_id::movie)
            return {};
        const bool can_be_chosen = m_filter >= 0;
        if (!can_be_chosen) { // it is the type of files that were opened
            document.SetFilePath(file.wstring());
            save_format_of(document).SetType(m_type);
            document.from_file = true;
        }
        const Questions saving(can_be_chosen ? file.string() : "", m_filter);
        ExecuteCommandByKey(can_be_chosen ? "MenuFile|Save_As" : "MenuFile|Save");
        return saving.Asked();
    }

    // Leaves it open when there is something to ask, as a painter who cancels; then it goes.
    static void AskAtClosing(canvas& document, std::vector<std::string>& asked)
    {
        const Questions closing;
        if (!close_document(&document))
            Close(&document);
        for (const std::string& text : closing.Asked())
            asked.push_back("at closing: " + text);
    }

    canvas* OpenAsItWas(const fs::path& file)
    {
        std::vector<std::string> asked;
        if (canvas* const opened = Open(file))
            AskAtClosing(*opened, asked);
        else
            std::printf("%s | !! cannot be opened\n", m_name.c_str());
        if (!asked.empty())
            std::printf("%s | !! asks when it was only opened: %s\n", m_name.c_str(), joined(asked).c_str());
        return Open(file);
    }

    // As after a stroke.
    void SaveAgain(canvas& document, const fs::path& file, const Standing& first)
    {
        note_document_changed(document);
        const bool was_opened_in_part = save_format_of(document).file_holds_more;
        std::vector<std::string> asked;
        {
            const Questions saving;
            ExecuteCommandByKey("MenuFile|Save");
            asked = saving.Asked();
        }
        AskAtClosing(document, asked);
        if (canvas* const again = Open(file)) {
            Tell("opened and saved: ", first, Standing(*again), asked, was_opened_in_part);
            Close(again);
        }
    }

    void Tell(const char* when, const Standing& before, const Standing& after, const std::vector<std::string>& asked,
              bool has_reason_to_ask = false)
    {
        Differences lost = differences(before, after);
        if (!m_tells_all)
            leave_out_trifles(lost, m_ending.substr(1), true);
        has_reason_to_ask |= !lost.empty();
        if (!m_tells_all)
            leave_out_trifles(lost, m_ending.substr(1), false);
        const char* const mark = !lost.empty() && asked.empty()         ? "!! lost without a word: "
                                 : !has_reason_to_ask && !asked.empty() ? "!! asked, but nothing is lost"
                                                                        : "";
        if (*mark || m_tells_all)
            std::printf("%s | %s%s%s%s%s\n", m_name.c_str(), when, mark, joined(lost).c_str(),
                        asked.empty() ? "" : " | asked: ", joined(asked).c_str());
        std::fflush(stdout);
    }

    const fs::path m_folder;
    const std::vector<std::string> m_parts;
    const bool m_tells_all = std::getenv("EACH_FILE_ALL");
    MemoryScreen m_screen = MemoryScreen(1280, 800);
    file_type_id m_type = file_type_id::riff;
    std::string m_ending, m_name;
    int m_filter = 0, m_turns = 0, m_starting = 0;
};

} // namespace

int main(int count, char** arguments)
{
    if (count < 2)
        return 2;
    EachFile each(arguments[1], {arguments + 2, arguments + count});
    char name[] = "tavolin";
    char* program[] = {name, nullptr};
    return run_program(1, program);
}
