#include "tests/end_to_end/files/file_trial.h"

#include "tavolin/commands/command_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/save_format.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/document_windows.h"
#include "tests/end_to_end/files/file_kinds.h"
#include "tests/end_to_end/files/questions.h"
#include "tests/end_to_end/files/unusual_contents.h"

#include <cstdio>
#include <cstdlib>

namespace
{

void close(canvas& document)
{
    close_document(&document, false);
}

// Leaves it open when there is something to ask, as a painter who cancels; then it goes.
void ask_at_closing(canvas& document, std::vector<std::string>& asked)
{
    const Questions closing;
    if (!close_document(&document))
        close(document);
    for (const std::string& text : closing.Asked())
        asked.push_back("at closing: " + text);
}

} // namespace

FileTrial::FileTrial(const FileKind& kind, std::string name, std::filesystem::path file)
    : m_kind(kind), m_name(std::move(name)), m_file(std::move(file)), m_tells_all(std::getenv("EACH_FILE_ALL"))
{
}

void FileTrial::Try(canvas& document)
{
    const Standing before(document);
    Texts asked = m_kind.Save(document, m_file);
    if (!std::filesystem::exists(m_file)) {
        Say("!! is not saved; asked: " + joined(asked));
        return close(document);
    }
    Tell("still open: ", before, Standing(document), {});
    SaveAsOwnTypeAndBack(document, before);
    ask_at_closing(document, asked);
    if (!m_kind.CanBeOpened()) {
        if (asked.empty())
            Say("!! closed without a word");
        return;
    }
    if (canvas* opened = OpenAsItWas()) {
        const Standing first(*opened);
        Tell("", before, first, asked);
        Revert(opened, first);
        SaveAgain(*opened, first);
    }
}

// What is still open goes into a file of the program's own type, whatever it was saved as before.
void FileTrial::SaveAsOwnTypeAndBack(canvas& document, const Standing& before) const
{
    if (!m_kind.IsOfDialogs())
        return;
    const FileKind& own = *file_kinds().front();
    const std::filesystem::path copy = m_file.native() + ".rif";
    own.Save(document, copy);
    note_document_changed(document); // or all is safe in the copy
    m_kind.Save(document, m_file);
    if (canvas* const opened = own.Open(copy)) {
        Tell("saved as the program's own type, too: ", before, Standing(*opened), {});
        close(*opened);
    } else {
        Say("!! the copy of the program's own type cannot be opened");
    }
    set_current_picture(&document);
}

canvas* FileTrial::OpenAsItWas() const
{
    Texts asked;
    if (canvas* const opened = m_kind.Open(m_file))
        ask_at_closing(*opened, asked);
    else
        Say("!! cannot be opened");
    if (!asked.empty())
        Say("!! asks when it was only opened: " + joined(asked));
    return m_kind.Open(m_file);
}

void FileTrial::Revert(canvas*& document, const Standing& opened) const
{
    fill_picture_rect(document, document->Whole(), 0x802010, true, false);
    note_document_changed(*document);
    {
        const Questions as_it_was_opened({}, 0, IDNO);
        revert_to_saved();
    }
    document = current_document(); // pages of sketchbooks are read anew
    Tell("reverted: ", opened, Standing(*document), {});
}

// As after a stroke.
void FileTrial::SaveAgain(canvas& document, const Standing& opened) const
{
    note_document_changed(document);
    const bool was_opened_in_part = save_format_of(document).file_holds_more;
    Texts asked;
    {
        const Questions saving;
        ExecuteCommandByKey("MenuFile|Save");
        asked = saving.Asked();
    }
    ask_at_closing(document, asked);
    if (canvas* const again = m_kind.Open(m_file)) {
        const Standing second(*again);
        Tell("opened and saved: ", opened, second, asked, was_opened_in_part);
        SaveAsOwnTypeAndBack(*again, second);
        close(*again);
    }
}

void FileTrial::Say(const std::string& what) const
{
    std::printf("%s | %s\n", m_name.c_str(), what.c_str());
    std::fflush(stdout);
}

void FileTrial::Tell(const char* when, const Standing& before, const Standing& after, const Texts& asked,
                     bool has_reason_to_ask) const
{
    Differences lost = differences(before, after);
    if (!m_tells_all)
        leave_out_trifles(lost);
    has_reason_to_ask |= !lost.empty();
    if (!m_tells_all)
        leave_out_trifles_of(m_kind.Name(), lost);
    const char* const mark = !lost.empty() && asked.empty()         ? "!! lost without a word: "
                             : !has_reason_to_ask && !asked.empty() ? "!! asked, but nothing is lost"
                                                                    : "";
    if (*mark || m_tells_all)
        Say(when + (mark + joined(lost)) + (asked.empty() ? "" : " | asked: ") + joined(asked));
}
