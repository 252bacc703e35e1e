#include "tavolin/io/document_opening.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/files/file_dialogs.h"
#include "tavolin/base/files/file_type_table.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/colour/colour_sources.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/modified.h"
#include "tavolin/io/file_previews.h"
#include "tavolin/io/movies/movie_exchange.h"
#include "tavolin/io/movies/new_movies.h"
#include "tavolin/io/open_by_type.h"
#include "tavolin/io/picture_folder.h"
#include "tavolin/io/recent_documents.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/carried_objects.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/sketchbook_files.h"

#include <algorithm>
#include <filesystem>
#include <iterator>

namespace
{

constexpr int16_t text_open = 8;

// The document whose window shows the file, or null.
canvas* find_open_document(const TNxStringUTF8& path)
{
    for (canvas* document : open_documents()) {
        std::error_code error;
        if (document->file_name == path.GetFileNameFromPathName() &&
            (document->GetFilePath() == path ||
             std::filesystem::equivalent(document->GetFilePath().GetUTF8(), path.GetUTF8(), error)))
            return document;
    }
    return nullptr;
}

// It has other layers and channels now.
void show_reverted_document(canvas& document)
{
    mark_document_modified(&document, false);
    show_document_state();
    rebuild_window_menu();
}

} // namespace

bool close_other_documents(const canvas* kept)
{
    while (true) {
        canvas* other = nullptr;
        for (canvas* document : open_documents())
            if (document != kept)
                other = document;
        if (!other)
            return true;
        if (!close_document(other)) {
            set_current_picture(other);
            return false;
        }
    }
}

namespace
{

struct MovieType {
    OSType code;
    bool (*open)(const TNxStringUTF8& path);
};

constexpr MovieType movie_types[] = {
    {frame_stack_type, [](const TNxStringUTF8& path) { return open_frame_stack(path); }},
    {mov_type, open_quicktime_movie},
    {avi_type, open_avi_movie},
};

const MovieType* movie_type_of(const TNxStringUTF8& path)
{
    const auto* const found = std::ranges::find(movie_types, type_of_file_name(path), &MovieType::code);
    return found != std::end(movie_types) && feature_enabled("ft_Movies") ? found : nullptr;
}

// By its name, or by its looks among the pictures of the folder.
bool choose_picture(FileChoice& choice)
{
    const FileDialogLocation& location = dialog_location("FileOpen");
    choice.extra_buttons.insert(choice.extra_buttons.begin(),
                                StringTable::Instance().Lookup(L"SaveOpen Dialog", L"Folder as Pictures"));
    while (!choose_file_to_open(choice, location)) {
        if (choice.extra_pressed != 0)
            return false;
        location.SetPath(choice.folder);
        if (const std::optional<std::wstring> name = browse_picture_folder(choice.folder, choice.types)) {
            choice.name = *name;
            return true;
        }
    }
    return true;
}

bool choose_numbered_file(FileChoice& choice, const wchar_t* title)
{
    choice.title = StringTable::Instance().Lookup(L"SaveOpen Dialog", title);
    return choose_file_to_open(choice, dialog_location("FileOpen"));
}

void open_chosen_numbered_files(FileChoice choice)
{
    choice.extra_buttons.clear();
    if (!choose_numbered_file(choice, L"First Numbered Title"))
        return;
    const std::wstring first = choice.name, folder = choice.folder;
    if (choose_numbered_file(choice, L"Last Numbered Title"))
        open_numbered_files(first, choice.name, folder);
}

FileChoice documents_to_choose()
{
    FileChoice choice;
    for (const EnabledFileType& type : enabled_file_types())
        if (type.id != file_type_id::eps) // which is only written
            choice.types.push_back(type.code);
    for (const file_type_id only_read : {file_type_id::pict, file_type_id::zem})
        if (file_type_enabled(only_read))
            choice.types.push_back(ostype_of_file_format(only_read));
    choice.types.push_back(any_file_type);
    choice.type = any_file_type;
    get_ind_string_w(choice.title, 1, text_open);
    show_documents_in_file_dialogs();
    return choice;
}

// Also sketchbooks, movies, and numbered pictures that become one. Empty: cancelled, or done already.
TNxStringUTF8 choose_document_or_movie()
{
    FileChoice choice = documents_to_choose();
    if (feature_enabled("ft_SKTP"))
        choice.types.insert(choice.types.end() - 1, sketchbook_type);
    if (feature_enabled("ft_Movies")) {
        for (const MovieType& type : movie_types)
            choice.types.insert(choice.types.end() - 1, type.code);
        choice.extra_buttons = {StringTable::Instance().Lookup(L"SaveOpen Dialog", L"Numbered Files")};
    }
    if (choose_picture(choice))
        return choice.folder + choice.name;
    if (choice.extra_pressed > 0) {
        dialog_location("FileOpen").SetPath(choice.folder);
        open_chosen_numbered_files(documents_to_choose());
    }
    return {};
}

} // namespace

TNxStringUTF8 choose_document_file(const TNxStringUTF8& title)
{
    FileChoice choice = documents_to_choose();
    if (title.Length() > 0)
        choice.title = title;
    return choose_picture(choice) ? choice.folder + choice.name : std::wstring();
}

canvas* open_document_dialog(const DocumentOpening& request)
{
    const TNxStringUTF8 path = request.path.Length() ? request.path : choose_document_file(request.title);
    if (path.Length() == 0)
        return nullptr;
    const bool gets_window = !request.reverted && !request.reading.place_in;
    if (canvas* open = gets_window && !request.library_item ? find_open_document(path) : nullptr) {
        set_current_picture(open);
        return nullptr;
    }

    file_type_id type = file_type_id::unknown;
    OpenRequest file = request;
    file.path = path;
    canvas* document = open_document_by_type(file, &type);
    if (!document)
        return nullptr;
    if (type != file_type_id::riff)
        document->paper_color = get_current_paper_color();
    document->from_file = !request.contents; // which have no file here, or another one
    if (request.reverted)
        show_reverted_document(*document);
    if (!request.library_item && request.add_recent)
        add_recent_document(path, document->name, document->GetWindowBoundsText());
    if (feature_enabled("SDIApplication") && gets_window && !close_other_documents(document)) {
        release_cruiser(document);
        return nullptr;
    }
    return document;
}

bool open_and_show_document(const DocumentOpening& request)
{
    DocumentOpening chosen = request;
    if (chosen.path.Length() == 0)
        chosen.path = choose_document_or_movie();
    if (chosen.path.Length() == 0)
        return false;
    if (const MovieType* const type = movie_type_of(chosen.path))
        return type->open(chosen.path);
    if (type_of_file_name(chosen.path) == sketchbook_type && feature_enabled("ft_SKTP"))
        return Drafton::open_sketchbook_file(chosen.path);
    canvas* document = open_document_dialog(chosen);
    if (document && !request.reverted) {
        document->modified = false; // by its reader
        carry_document(*document);
    }
    return document && (request.reverted || open_document_window(document, false, &request.window_bounds));
}

bool open_document_by_path(const std::wstring& path)
{
    DocumentOpening request;
    request.path = path;
    return !path.empty() && open_and_show_document(request);
}
