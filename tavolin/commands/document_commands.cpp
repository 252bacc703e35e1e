#include "tavolin/commands/document_commands.h"

#include "platform/toolbox/paths.h"
#include "tavolin/base/content/application_defaults.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/save_format.h"
#include "tavolin/io/document_identity.h"
#include "tavolin/io/document_opening.h"
#include "tavolin/io/document_saving.h"
#include "tavolin/io/file_scripts.h"
#include "tavolin/io/kept_parts.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/io/movies/new_movies.h"
#include "tavolin/io/recent_documents.h"
#include "tavolin/sketchbook/sketchbook.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/command_request.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/quitting.h"

#include <algorithm>
#include <filesystem>
#include <utility>
#include <vector>

namespace
{

// "Tree.rif" is followed by "Tree_001.rif", and that by "Tree_002.rif".
std::wstring next_version_name(const std::filesystem::path& file)
{
    std::wstring name = to_wide(file.stem());
    int number = 0;
    const size_t mark = name.rfind(L'_');
    if (mark != name.npos && name.size() - mark == 4 &&
        std::all_of(name.begin() + ptrdiff_t(mark) + 1, name.end(), [](wchar_t c) { return c >= L'0' && c <= L'9'; })) {
        number = std::stoi(name.substr(mark + 1));
        name.resize(mark);
    }
    std::wstring next;
    std::error_code error;
    do {
        std::wstring digits = std::to_wstring(++number);
        digits.insert(0, digits.size() < 3 ? 3 - digits.size() : 0, L'0');
        next = name + L'_' + digits + to_wide(file.extension());
    } while (std::filesystem::exists(file.parent_path() / to_path(next), error));
    return next;
}

} // namespace

void document_was_saved(canvas& document)
{
    document.UpdateWindowTitle();
    rebuild_window_menu();
    // Layers that this type left out are as unsaved as before.
    const bool unsaved = document.modified && !save_format_keeps_all(document);
    mark_document_modified(&document, false);
    if (unsaved)
        note_document_changed(document);
    if (save_format_of(document).format != file_type_id::eps) // which cannot be opened again
        add_recent_document(document.GetFilePath(), document.file_name, document.GetWindowBoundsText());
    update_last_effect_items();
}

bool open_recent(RecentDocument chosen)
{
    DocumentOpening opening;
    opening.path = chosen.path;
    opening.window_bounds = chosen.window_bounds;
    if (open_and_show_document(opening))
        return true;
    std::error_code error;
    if (!std::filesystem::exists(to_path(chosen.path), error))
        remove_recent_document(chosen.path);
    return false;
}

void open_command()
{
    open_and_show_document({});
}

void open_recent_document(const CommandRequest& request)
{
    if (const RecentDocument* const chosen = recent_document_of_menu_item(request.item))
        open_recent(*chosen);
}

bool& reopen_documents_switch()
{
    static bool reopen = ApplicationDefaults::Instance().GetInt("reopen-documents", false);
    return reopen;
}

bool reopen_documents_at_start()
{
    if (!std::exchange(reopen_documents_switch(), false))
        return false;
    std::vector<RecentDocument> open(recent_documents().begin(), recent_documents().end());
    std::erase_if(open, [](const RecentDocument& entry) { return !entry.open; });
    std::ranges::reverse(open); // each comes to the top of the list
    return std::ranges::count_if(open, open_recent) > 0;
}

void save_command()
{
    canvas* const document = current_document();
    if (Drafton::is_sketchbook_page(document))
        Drafton::save_sketchbook(true);
    else if (document && save_document(document))
        document_was_saved(*document);
}

void save_as_command()
{
    canvas* const document = current_document();
    if (current_movie())
        save_movie_as();
    else if (Drafton::is_sketchbook_page(document))
        Drafton::get_sketchbook().ExportPage();
    else if (document && save_document(document, true))
        document_was_saved(*document);
}

void save_next_version()
{
    canvas* const document = current_document();
    if (!document || !document->from_file) {
        save_as_command();
        return;
    }
    bool saved = false;
    {
        FormerIdentity former(*document);
        document->SetFileName(next_version_name(document->GetFilePath().GetUTF8()));
        saved = save_document(document);
        former.returns = !saved;
    }
    if (saved)
        document_was_saved(*document);
}

void revert_command()
{
    if (current_document() && message_box_by_key("Revert To Saved", MessageBoxType::CancelOk) == 2)
        revert_to_saved();
}

bool revert_to_saved()
{
    canvas* const document = current_document();
    if (!document)
        return false;
    if (movie* const shown = current_movie())
        return movie_show_frame(shown, shown->current_frame);
    if (Drafton::is_sketchbook_page(document))
        return Drafton::get_sketchbook().RevertPage();
    // A painting goes back to its photograph until it has a file of its own.
    const bool has_own_file = document->from_file || document->source_file_name.Length() == 0;
    const TNxStringUTF8& name = has_own_file ? document->file_name : document->source_file_name;
    DocumentOpening opening;
    opening.path = std::wstring(document->folder.GetWide()) + name.GetWide();
    opening.reverted = document;
    opening.add_recent = false;
    if (!open_and_show_document(opening))
        return false;
    record_revert();
    update_last_effect_items();
    return true;
}

void quit_command()
{
    allow_quitting();
    quit_application();
}
