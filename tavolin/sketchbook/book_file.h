#pragma once

#include "tavolin/base/binding/data_source.h"
#include "tavolin/base/pictures/picture_promise.h"
#include "tavolin/sketchbook/book_defaults.h"
#include "tavolin/sketchbook/database.h"

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

struct canvas;
class NativeBitmap;

// A sketchbook's file and what is known of it while it is open: its pages in their order, the current one, and how new
// pages begin. Every change is written at once. A page is stored as a native document with a small picture beside it.
//
// Pages go by the decimal text of their numbers, which a book never changes.
//
// Other programs may have the same book open: all pages stay that any of them stored.
namespace Drafton
{

// The number of the page that a document is; empty: it is none, or null.
TNxStringUTF8 page_of(const canvas* document);

// The pictures of the pages in their order.
class SketchPages : public DataBinding::DataSource<std::vector<NativePicturePromise>>
{
public:
    explicit SketchPages(const std::string& name) : DataSource(name, {}) {}
    void Renew(size_t index, const NativePicturePromise& promise, bool notify); // with a new picture
};

class SketchPage : public DataBinding::DataSource<TNxStringUTF8>
{
public:
    explicit SketchPage(const std::string& name) : DataSource(name, {}) {}
};

class SketchbookSQLiteIO
{
public:
    // The names of its sources; empty: nobody else looks at them.
    explicit SketchbookSQLiteIO(const std::string& pages_source = {}, const std::string& page_source = {});
    virtual ~SketchbookSQLiteIO();
    SketchbookSQLiteIO(const SketchbookSQLiteIO&) = delete;
    SketchbookSQLiteIO& operator=(const SketchbookSQLiteIO&) = delete;

    // --- The book. A missing file becomes a new one. What is there and is no book gets another name first. Throws a
    // CppSQLite3Exception when the file cannot be opened or made; a book that is locked or damaged stays as it is.
    void OpenBook(const std::wstring& path, const BookParams& of_new_book);
    virtual void CloseBook();
    bool IsOpen() const { return m_db->IsOpen(); }
    bool LoadBook();                           // what stands in the file
    bool SaveBook();                           // all but the pages' pictures; which page is shown may get lost
    bool CopyBookTo(const std::wstring& path); // where nothing is yet
    void TakeOver(SketchbookSQLiteIO& other);  // which gets this one's file instead
    bool IsCutOff() const;                     // others have replaced or deleted its file, which ends with this object

    const std::wstring& GetPath() const { return m_path; }
    const std::wstring& GetName() const { return m_name; }
    std::wstring GetFileName() const { return m_name + sketchbook_extension(); }
    BookParams& Params() { return m_params; }

    // --- Its pages
    SketchPages& Pages() { return m_pages; }
    SketchPage& Page() { return m_page; }
    size_t PageCount() const { return m_pages.GetValue().size(); }
    bool HasSeveralPages() const { return PageCount() > 1; }
    TNxStringUTF8 PageIdAt(size_t index) const;        // empty: there is none
    size_t IndexOfPage(const TNxStringUTF8& id) const; // PageCount(): it has none of that number
    virtual std::wstring GetPageName(const TNxStringUTF8& id) const { return FormatPageName(id); }
    std::wstring FormatPageName(const TNxStringUTF8& id) const;
    NativePicturePromise PromiseOf(const TNxStringUTF8& id) const;
    TNxStringUTF8 NextPageId(); // that no page has had; empty when the file cannot tell

    enum class Stored { No, Yes, Unknown };
    Stored HasPage(const TNxStringUTF8& id);
    canvas* LoadPage(const TNxStringUTF8& id); // the caller's; null after a message, or when there is none

    // Stores a document as the page that it is, or as a new one, `new_id`. One without changes is stored already. Where
    // another program has stored a picture meanwhile, that one stays, and the document becomes the page of another
    // number: see page_of(). False, and it keeps its changes: it is not on disk. With `notify`, lists show the new
    // picture.
    bool SavePage(canvas* picture, const TNxStringUTF8& new_id, bool notify);
    bool SavePreview(canvas& picture, const TNxStringUTF8& id, bool notify);
    std::unique_ptr<NativeBitmap> LoadPreview(const TNxStringUTF8& id);
    void ForgetPreview(const TNxStringUTF8& id, bool notify);
    void ForgetAllPreviews();

    // The page goes to the trash as a document. False, and it stays: it could not be kept there or taken out.
    bool RemovePage(const TNxStringUTF8& id);

    virtual bool IsValidLocation(const std::wstring&) const { return true; }

protected:
    void WarnReadOnly(const CppSQLite3Exception* reason = nullptr); // once, until something is stored again
    void WarnAgain() { m_warned = false; }

private:
    class Previews;

    std::vector<std::wstring> Order() const;
    void CreateTables(const BookParams& params);
    void WriteBook();
    void Reload();
    bool Attempt(const std::function<void()>& work); // false after a message
    void TryTwice(const std::function<void()>& work);
    bool OpenAgain();
    void ForgetFormerPages();
    void InOneStep(const std::function<void()>& work);
    TNxStringUTF8 UnusedPageId();
    std::map<std::wstring, TNxStringUTF8> BringPainted(CppSQLite3DB& former);
    void CopyPage(CppSQLite3DB& former, const TNxStringUTF8& id, const TNxStringUTF8& number);
    void StorePage(const std::string& id, std::span<const uint8_t> document);
    void PutBehind(const TNxStringUTF8& changed_by_others, const TNxStringUTF8& own);
    bool KeepRemovedPage(const TNxStringUTF8& id);

    const std::shared_ptr<Previews> m_previews;
    std::unique_ptr<CppSQLite3DBUnicode> m_db = std::make_unique<CppSQLite3DBUnicode>();
    BookParams m_params;
    std::wstring m_path;
    std::wstring m_name;
    SketchPages m_pages;
    SketchPage m_page;
    BookParams m_stored_params; // as the file has them, like the next
    std::vector<std::wstring> m_stored_order;
    // Pages that were stored here since it is open, also before it was saved as another, with the checksums of all that
    // they were, the newest last.
    std::map<std::wstring, std::vector<uint32_t>> m_painted;
    bool m_warned = false;
};

template <class Storage = SketchbookSQLiteIO>
using ISketchbookIO = Storage;

} // namespace Drafton
