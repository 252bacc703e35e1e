#pragma once

#include "tavolin/base/binding/events.h"
#include "tavolin/sketchbook/book_file.h"

#include <memory>
#include <string>
#include <vector>

// A sketchbook of pages that saves itself. Its current page is a document in a window of its own, among others that
// have nothing to do with it: what is done to the document in front goes by whether that is the page. Closing the
// page's window closes the book.
namespace Drafton
{

class Sketchbook : public SketchbookSQLiteIO
{
public:
    Sketchbook() = default;
    Sketchbook(const std::string& pages_source, const std::string& page_source);
    ~Sketchbook() override;

    canvas* CurrentPicture() const { return m_picture; } // null: no page is shown

    // --- Each of these stores the page that it leaves. False: that page stays, with all that was painted.
    bool GoToPage(const TNxStringUTF8& id);
    bool GoToCurrentPage();      // after a book was opened; to another one when it cannot be read
    bool StepPage(bool forward); // behind the last page and before the first a new one
    bool NewPage(bool after, bool skip_dialog);
    bool ImportPage(const std::wstring& path = {}); // empty: the user chooses
    bool DuplicatePage();
    bool RevertPage(); // to what the book has of it
    bool RemoveCurrentPage(bool ask);

    void ExportPage(); // as a document; the page stays the book's

    bool Save(bool notify);
    void OrderChanged();                     // by a list of the interface
    bool MayClosePage();                     // its window: stores it, or asks what to do when that fails
    void PageClosed(const canvas& document); // after its window did

    bool SaveAs(const std::wstring& path);
    bool Replace(Sketchbook& opened); // this one's book with another
    void AddToRecentDocuments() const;
    bool OpenRecentBook(); // or a first one
    void ImportPendingPages();
    void Shutdown();

private:
    friend bool start_sketchbook(int16_t mode);

    canvas* GetOrCreatePage(const TNxStringUTF8& id);
    bool LeavePage();
    bool ShowPage(canvas* picture);
    bool InsertPicture(canvas* picture, bool after = true); // which is the book's then, or gone
    void TellPageNames();

    canvas* m_picture = nullptr;
    bool m_changing_page = false;
    std::vector<std::wstring> m_pending_imports;
    std::unique_ptr<DataBinding::EventResponder> m_navigation;
    std::unique_ptr<DataBinding::IDataListener> m_list_binding;
};

Sketchbook& get_sketchbook(); // of the program; may have no book

// Start-up step in editions that begin with a sketchbook: 0 a new one, 2 a new page in the last one, 3 nothing yet,
// others the last one.
bool start_sketchbook(int16_t mode);
bool is_sketchbook_file(const std::wstring& path);
bool open_sketchbook_dialog();
bool new_sketchbook_dialog();
bool save_sketchbook_as_dialog();
bool save_sketchbook(bool notify);

bool is_sketchbook_page(const canvas* document); // also null

} // namespace Drafton
