#include "tavolin/sketchbook/sketchbook.h"

#include "platform/toolbox/paths.h"
#include "platform/windows/services.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/files/file_dialogs.h"
#include "tavolin/base/files/file_messages.h"
#include "tavolin/base/files/file_type_table.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/colour/colour_sources.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/cruiser.h"
#include "tavolin/io/document_identity.h"
#include "tavolin/io/document_opening.h"
#include "tavolin/io/document_saving.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/open_by_type.h"
#include "tavolin/io/recent_documents.h"
#include "tavolin/io/save_by_type.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/selection/clipboard.h"
#include "tavolin/sketchbook/book_bindings.h"
#include "tavolin/sketchbook/page_dialogs.h"
#include "tavolin/sketchbook/page_settings.h"
#include "tavolin/upcalls/command_scope.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/palettes.h"
#include "tavolin/upcalls/sketchbook_files.h"

#include <algorithm>
#include <filesystem>

namespace Drafton
{

namespace
{

// The path of the last sketchbook.
DataBinding::DataSource<std::wstring>& recent_book()
{
    static DataBinding::DataSource<std::wstring> path("Sketchbook-MRU-URL", {}, true);
    return path;
}

class During
{
public:
    explicit During(bool& flag) : m_flag(flag), m_before(std::exchange(flag, true)) {}
    ~During() { m_flag = m_before; }
    During(const During&) = delete;

private:
    bool& m_flag;
    const bool m_before;
};

bool same_file(const std::wstring& a, const std::wstring& b)
{
    std::error_code error;
    return a == b || std::filesystem::equivalent(to_path(a), to_path(b), error);
}

std::wstring dialog_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"SaveOpen Dialog", key);
}

// A page as the book has it, for the one in front: recordings go on with it as if it were the same.
bool open_in_its_place(canvas* stored, bool pad, const TNxStringUTF8* bounds)
{
    const ScriptRecordingPause unrecorded;
    return open_document_window(stored, pad, bounds);
}

// A damaged book opens, but has no page to show.
bool was_read(Sketchbook& book)
{
    return book.Page().GetValue().Length() > 0;
}

// False after a message.
bool open_other_book(Sketchbook& book, const std::wstring& path, const BookParams& of_new_book)
{
    try {
        book.OpenBook(path, of_new_book);
        return was_read(book);
    } catch (const CppSQLite3Exception&) {
        tell_file_problem(L"File could not be opened", path);
        return false;
    }
}

} // namespace

Sketchbook::Sketchbook(const std::string& pages_source, const std::string& page_source)
    : SketchbookSQLiteIO(pages_source, page_source),
      m_navigation(follow_page_buttons(*this)),
      m_list_binding(follow_page_order(*this, m_changing_page))
{
}

Sketchbook::~Sketchbook() = default;

// --- From page to page

// Null: it cannot be read, or a new one cannot be stored. The caller's.
canvas* Sketchbook::GetOrCreatePage(const TNxStringUTF8& id)
{
    switch (HasPage(id)) {
    case Stored::Unknown:
        return nullptr;
    case Stored::Yes:
        return LoadPage(id);
    case Stored::No:
        break;
    }
    const BookParams& params = Params();
    NewDocument wanted;
    wanted.width = params.width;
    wanted.height = params.height;
    wanted.resolution = params.resolution;
    wanted.width_unit = wanted.height_unit = int16_t(params.dimension_unit + 1); // documents count from 1
    wanted.resolution_unit = int16_t(params.resolution_unit + 1);
    wanted.paper_colour = get_current_paper_color();
    canvas* const blank = create_document_picture(wanted, {});
    if (blank && !SavePage(blank, id, false)) {
        release_cruiser(blank);
        return nullptr;
    }
    return blank;
}

bool Sketchbook::LeavePage()
{
    WarnAgain();
    return !m_picture || (CommandScope::Settle() && SavePage(m_picture, {}, true));
}

void Sketchbook::TellPageNames()
{
    if (!m_picture)
        return;
    m_picture->SetFileName(GetPageName(page_of(m_picture)));
    m_picture->UpdateWindowTitle();
    rebuild_window_menu();
}

bool Sketchbook::ShowPage(canvas* picture)
{
    const During changing(m_changing_page);
    canvas* const before = m_picture;
    const TNxStringUTF8 bounds = before ? before->GetWindowBoundsText() : TNxStringUTF8();
    picture->SetFileName(GetPageName(page_of(picture)));
    const bool is_same_page = before && page_of(before) == page_of(picture);
    if (!(is_same_page ? open_in_its_place : open_document_window)(picture, false, before ? &bounds : nullptr))
        return false;
    const ScriptRecordingPause unrecorded; // pages turn: a recording would close whatever picture it is played on
    if (before && !close_document(before, false)) {
        close_document(picture, false);
        return false;
    }
    m_picture = picture;
    Page().SetValue(page_of(picture));
    update_edit_command_states();
    refresh_ui_state();
    return true;
}

bool Sketchbook::GoToPage(const TNxStringUTF8& id)
{
    if (!IsOpen())
        return false;
    if (m_picture && save_format_of(*m_picture).book_page == id) {
        set_current_picture(m_picture);
        return true;
    }
    canvas* const picture = LeavePage() ? GetOrCreatePage(id) : nullptr;
    if (!picture)
        return false;
    const During changing(m_changing_page);
    const TNxStringUTF8 shown = page_of(picture); // a new one may have got another number
    std::vector<NativePicturePromise> pages = Pages().GetValue();
    if (IndexOfPage(shown) == PageCount()) {
        pages.push_back(PromiseOf(shown));
        Pages().SetValue(pages); // its name tells its place
    }
    if (!ShowPage(picture))
        return false;
    return Save(true);
}

bool Sketchbook::GoToCurrentPage()
{
    const TNxStringUTF8 current = Page().GetValue();
    if (GoToPage(current))
        return true;
    for (size_t i = 0; i < PageCount(); ++i)
        if (PageIdAt(i) != current && GoToPage(PageIdAt(i)))
            return true;
    return false;
}

bool Sketchbook::StepPage(bool forward)
{
    if (!IsOpen())
        return false;
    const size_t here = IndexOfPage(Page().GetValue());
    const bool at_end = forward ? here + 1 >= PageCount() : here == 0;
    return at_end ? NewPage(forward, false) : GoToPage(PageIdAt(forward ? here + 1 : here - 1));
}

// --- Pages that come and go

bool Sketchbook::InsertPicture(canvas* picture, bool after)
{
    if (!picture)
        return false;
    if (!is_sketchbook_page(picture)) {
        const TNxStringUTF8 id = NextPageId();
        if (id.Length() == 0 || !SavePage(picture, id, false)) {
            release_cruiser(picture);
            return false;
        }
    }
    const During changing(m_changing_page);
    std::vector<NativePicturePromise> pages = Pages().GetValue();
    const size_t here = IndexOfPage(Page().GetValue());
    const size_t place = std::min(here + (after ? 1 : 0), pages.size());
    pages.insert(pages.begin() + ptrdiff_t(place), PromiseOf(page_of(picture)));
    Pages().SetValue(pages);
    return ShowPage(picture) && Save(true);
}

bool Sketchbook::NewPage(bool after, bool skip_dialog)
{
    if (!IsOpen())
        return false;
    NewPageBookDialogData data(this);
    if (!skip_dialog && !run_new_page_dialog(data)) {
        Save(true);
        return false;
    }
    if (!LeavePage())
        return false;
    Params() = data.Params();
    const TNxStringUTF8 id = NextPageId();
    return id.Length() > 0 && InsertPicture(GetOrCreatePage(id), after);
}

bool Sketchbook::ImportPage(const std::wstring& path)
{
    if (PageCount() == 0) {
        if (!path.empty())
            m_pending_imports.push_back(path);
        return false;
    }
    const TNxStringUTF8 chosen =
        path.empty() ? choose_document_file(dialog_text(L"Import Page Title")) : TNxStringUTF8(path);
    if (chosen.Length() == 0 || !LeavePage())
        return false;
    file_type_id type = file_type_id::unknown;
    canvas* const picture = open_document_by_type({.path = chosen}, &type);
    if (!picture)
        return false;
    if (type != file_type_id::riff)
        picture->paper_color = get_current_paper_color();
    picture->from_file = false;
    picture->SetFolder({});
    return InsertPicture(picture);
}

void Sketchbook::ImportPendingPages()
{
    for (const std::wstring& path : std::exchange(m_pending_imports, {}))
        if (PageCount() > 0)
            ImportPage(path);
}

bool Sketchbook::DuplicatePage()
{
    if (!m_picture || !LeavePage())
        return false;
    canvas* const copy = m_picture->Duplicate();
    return copy && InsertPicture(copy);
}

bool Sketchbook::RevertPage()
{
    canvas* const stored = m_picture ? LoadPage(page_of(m_picture)) : nullptr;
    return stored && ShowPage(stored);
}

bool Sketchbook::RemoveCurrentPage(bool ask)
{
    constexpr int yes = 2;
    if (!m_picture || !HasSeveralPages())
        return false;
    if (ask && message_box_by_key("Remove Page", MessageBoxType::NoYes) != yes)
        return false;
    if (!LeavePage() || !SaveBook()) // by which it may get another number
        return false;
    const TNxStringUTF8 removed = page_of(m_picture);
    const size_t here = IndexOfPage(removed);
    if (!GoToPage(PageIdAt(here + 1 < PageCount() ? here + 1 : here - 1)) || !RemovePage(removed))
        return false;
    const During changing(m_changing_page);
    std::vector<NativePicturePromise> pages = Pages().GetValue();
    std::erase(pages, PromiseOf(removed));
    Pages().SetValue(pages);
    TellPageNames();
    return Save(true);
}

void Sketchbook::ExportPage()
{
    if (!m_picture)
        return;
    LeavePage(); // a page that cannot be stored can still be exported
    canvas& page = *m_picture;
    const bool modified = page.modified;
    {
        const FormerIdentity own(page);
        while (choose_document_form(page, sketchbook_text(L"Export Page Title"))) {
            const SaveResult result = save_document_by_type(&page, {.keep_alpha = save_format_of(page).keep_alpha});
            if (result == SaveResult::Declined)
                continue;
            if (result != SaveResult::Saved)
                message_box_by_key("Page Export Error");
            break;
        }
    }
    page.modified = modified;
    page.UpdateWindowTitle();
}

// --- The book

bool Sketchbook::Save(bool notify)
{
    if (!IsOpen())
        return true;
    WarnAgain();
    const bool book_saved = SaveBook();
    return SavePage(m_picture, {}, notify) && book_saved;
}

void Sketchbook::OrderChanged()
{
    Save(true);
    TellPageNames();
}

bool Sketchbook::MayClosePage()
{
    constexpr int yes = 2;
    return Save(true) || message_box_by_key("Close Unsaved Page", MessageBoxType::NoYes) == yes;
}

void Sketchbook::PageClosed(const canvas& document)
{
    if (&document != m_picture || m_changing_page)
        return;
    m_picture = nullptr;
    AddToRecentDocuments();
    set_recent_document_frame(GetPath(), {});
    CloseBook();
    Pages().SetValue({});
    Page().SetValue({});
    show_palette(PaletteId::SketchPad, false);
    refresh_ui_state();
}

// The page that is shown makes way for the other book's.
bool Sketchbook::Replace(Sketchbook& opened)
{
    if (!LeavePage() || !MayClosePage())
        return false;
    if (IsOpen()) {
        AddToRecentDocuments();
        set_recent_document_frame(GetPath(), {});
    }
    {
        const During changing(m_changing_page);
        if (m_picture && m_picture == current_document()) { // recordings know which picture is in front meanwhile
            record_picture_name();
            select_next_document(false);
        }
        const ScriptRecordingPause unrecorded;
        if (m_picture && !close_document(m_picture, false))
            return false;
        m_picture = nullptr;
        CloseBook();
        TakeOver(opened);
    }
    const bool shown = GoToCurrentPage();
    recent_book().SetValue(GetPath());
    AddToRecentDocuments();
    show_palette(PaletteId::SketchPad, shown);
    return shown;
}

bool Sketchbook::SaveAs(const std::wstring& path)
{
    if (!IsCutOff()) // else that was told already
        WarnAgain();
    const bool saved = SavePage(m_picture, {}, true) && SaveBook();
    std::error_code error;
    const bool keeps_path = same_file(path, GetPath()) && std::filesystem::exists(to_path(path), error);
    if (keeps_path && !IsCutOff())
        return saved;
    const std::wstring copy = path + L".new";
    std::filesystem::remove(to_path(copy), error);
    bool copied = CopyBookTo(copy) && (!keeps_path || move_to_trash(path)); // others have put theirs there
    if (copied) {
        std::filesystem::rename(to_path(copy), to_path(path), error);
        copied = !error;
    }
    Sketchbook other;
    if (!copied) {
        std::filesystem::remove(to_path(copy), error);
        tell_file_problem(L"File could not be created", path);
        return false;
    }
    if (!open_other_book(other, path, Params()))
        return false;
    {
        const During changing(m_changing_page);
        const std::vector<NativePicturePromise> sorted = Pages().GetValue();
        TakeOver(other);
        if (!saved) // the copy may know neither their order nor which is shown
            Pages().SetValue(sorted);
        Page().SetValue(page_of(m_picture));
    }
    TellPageNames();
    recent_book().SetValue(path);
    AddToRecentDocuments();
    return Save(true);
}

void Sketchbook::AddToRecentDocuments() const
{
    if (IsOpen())
        add_recent_document(GetPath(), GetName(), {});
}

bool Sketchbook::OpenRecentBook()
{
    std::wstring path = recent_book().GetValue();
    if (path.empty())
        path = default_sketchbook_folder() + default_sketchbook_name(true) + sketchbook_extension();
    bool opened = false;
    try {
        OpenBook(path, default_book_params());
        opened = was_read(*this);
    } catch (const CppSQLite3Exception&) { // told below
    }
    if (!opened) {
        CloseBook();
        message_box_by_key("Cannot find MRU Sketch Pad");
        return open_sketchbook_dialog();
    }
    recent_book().SetValue(path);
    AddToRecentDocuments();
    return true;
}

void Sketchbook::Shutdown()
{
    if (!IsOpen())
        return;
    Save(false);
    recent_book().SetValue(GetPath());
    CloseBook();
}

// --- The program's book

Sketchbook& get_sketchbook()
{
    // Others still ask for it while the program ends.
    static Sketchbook& book = []() -> Sketchbook& {
        auto& made = *new Sketchbook("sketchbook-thumbnails-image-source", "current-sketchbook-page");
        publish_book_state(made);
        return made;
    }();
    return book;
}

bool is_sketchbook_page(const canvas* document)
{
    return page_of(document).Length() > 0;
}

bool save_sketchbook(bool notify)
{
    return get_sketchbook().Save(notify);
}

bool start_sketchbook(int16_t mode)
{
    enum : int16_t { kNewBook = 0, kNewPage = 2, kNothingYet = 3 };
    Sketchbook& book = get_sketchbook();
    Feature::Instance().Add("Sketchbook");
    if (book.IsOpen() || mode == kNothingYet || (mode == kNewBook && new_sketchbook_dialog()))
        return true;
    if (!book.OpenRecentBook())
        return false;
    const bool shown = (mode == kNewPage && book.NewPage(true, false)) || book.m_picture || book.GoToCurrentPage();
    show_palette(PaletteId::SketchPad, shown);
    return shown;
}

bool is_sketchbook_file(const std::wstring& path)
{
    std::error_code error;
    return std::filesystem::is_regular_file(to_path(path), error) && type_of_file_name(path) == sketchbook_type;
}

namespace
{

// Editions with one picture at a time have no way back to another. False: the painter keeps it.
bool close_pictures_beside_book()
{
    return !feature_enabled("SDIApplication") || close_other_documents(get_sketchbook().CurrentPicture());
}

} // namespace

bool open_sketchbook_file(const std::wstring& path)
{
    if (!is_sketchbook_file(path)) {
        message_box_by_key("Sketchpad Not Found");
        remove_recent_document(path);
        return false;
    }
    start_sketchbook(3);
    Sketchbook& book = get_sketchbook();
    if (book.IsOpen() && same_file(path, book.GetPath()))
        return book.GoToCurrentPage();
    Sketchbook other;
    return open_other_book(other, path, default_book_params()) && close_pictures_beside_book() && book.Replace(other);
}

bool open_sketchbook_dialog()
{
    FileChoice choice;
    choice.types = {sketchbook_type};
    choice.type = sketchbook_type;
    choice.title = dialog_text(L"Open Book Title");
    return choose_file_to_open(choice, dialog_location("SketchbookOpen")) &&
           open_sketchbook_file(choice.folder + choice.name);
}

bool save_sketchbook_as_dialog()
{
    Sketchbook& book = get_sketchbook();
    if (!book.IsOpen())
        return false;
    FileChoice choice;
    choice.types = {sketchbook_type};
    choice.type = sketchbook_type;
    choice.title = dialog_text(L"Save SketchBook Title");
    choice.name = book.GetFileName();
    return choose_file_to_save(choice, dialog_location("SketchbookSaveAs")) && book.SaveAs(choice.folder + choice.name);
}

bool new_sketchbook_dialog()
{
    for (;;) {
        NewPageBookDialogData data(nullptr);
        const std::wstring location = data.save_location.GetValue();
        if (!run_new_sketchbook_dialog(data))
            return false;
        const std::wstring path = data.Path();
        std::error_code error;
        Sketchbook other;
        if (!std::filesystem::exists(to_path(path), error)) {
            if (!close_pictures_beside_book())
                return false;
            try {
                other.OpenBook(path, data.Params());
                start_sketchbook(3);
                return get_sketchbook().Replace(other);
            } catch (const CppSQLite3Exception&) { // nothing can be made there
            }
        }
        message_box_by_key("Sketchpad Location Is Not Valid");
        data.save_location.SetValue(location);
    }
}

} // namespace Drafton
