#include "tavolin/sketchbook/book_file.h"

#include "platform/drawing/bitmap_size.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/replace_file.h"
#include "platform/windows/services.h"
#include "tavolin/base/pictures/native_picture.h"
#include "tavolin/base/texts/filled_text.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/save_format.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/formats/thumbnail_jpeg.h"
#include "tavolin/upcalls/document_windows.h"

#include <algorithm>
#include <new>
#include <optional>
#include <set>
#include <sqlite3.h>
#include <sstream>
#include <zlib.h>

namespace fs = std::filesystem;

namespace Drafton
{

namespace
{

constexpr const char* tables[] = {"book_params", "image_data", "meta_data", "page_order"};

// Several programs may have one book open. A page belongs to it as long as it has a picture; the order only tells its
// place, and pages that it lacks stand behind the others.
constexpr const char* ordered_pages =
    "select page_id from page_order where page_id in (select page_id from image_data)";
constexpr const char* other_pages = "select page_id from image_data where page_id not in "
                                    "(select page_id from page_order where page_id is not null) order by page_id";

const uint8_t* as_bytes(const char* text)
{
    return reinterpret_cast<const uint8_t*>(text);
}

uint32_t checksum_of(std::span<const uint8_t> page)
{
    return uint32_t(crc32_z(0, page.data(), page.size()));
}

// Reads bytes where they lie.
class StoredBytes : public std::streambuf
{
public:
    explicit StoredBytes(std::span<const uint8_t> bytes)
    {
        char* const first = reinterpret_cast<char*>(const_cast<uint8_t*>(bytes.data()));
        setg(first, first, first + bytes.size());
    }

protected:
    pos_type seekoff(off_type offset, std::ios::seekdir from, std::ios::openmode) override
    {
        const off_type start = from == std::ios::beg ? 0 : from == std::ios::cur ? gptr() - eback() : egptr() - eback();
        const off_type place = start + offset;
        if (place < 0 || place > egptr() - eback())
            return pos_type(off_type(-1));
        setg(eback(), eback() + place, egptr());
        return place;
    }
    pos_type seekpos(pos_type place, std::ios::openmode mode) override { return seekoff(place, std::ios::beg, mode); }
};

bool has_all_tables(CppSQLite3DB& db)
{
    return std::ranges::all_of(tables, [&](const char* table) { return db.HasTable(table); });
}

// False only for a file that was read and is something else.
bool is_book(const std::wstring& path)
{
    try {
        CppSQLite3DBUnicode db;
        db.Open(path);
        return has_all_tables(db);
    } catch (const CppSQLite3Exception& error) {
        if (error.Code() == SQLITE_NOTADB)
            return false;
        throw;
    }
}

std::optional<uint32_t> stored_checksum(CppSQLite3DB& book, const TNxStringUTF8& id)
{
    CppSQLite3Statement search = book.Prepare("select riff_blob from image_data where page_id=?;");
    search.BindText(1, id.GetUTF8());
    const CppSQLite3Query row = search.Query();
    const std::span<const uint8_t> bytes = row.FieldBlob(0);
    return bytes.empty() ? std::nullopt : std::optional(checksum_of(bytes));
}

void set_aside(const std::wstring& path)
{
    const std::wstring aside = path + L".invalid";
    std::error_code error;
    if (!fs::exists(to_path(aside), error))
        fs::rename(to_path(path), to_path(aside), error);
    else
        error = std::make_error_code(std::errc::file_exists);
    if (error && !move_to_trash(path))
        throw CppSQLite3Exception(SQLITE_CANTOPEN, "the file there is no sketchbook and cannot be moved");
    message_box_text(StringTable::Instance().Lookup(L"Message Boxes", L"No Sketchbook Inside"),
                     to_wide(to_path(path).filename()));
}

} // namespace

TNxStringUTF8 page_of(const canvas* document)
{
    return document && document->save_format ? document->save_format->book_page : TNxStringUTF8();
}

// --- Sources

void SketchPages::Renew(size_t index, const NativePicturePromise& promise, bool notify)
{
    m_value[index] = promise;
    if (notify)
        NotifyChanged();
}

// Promises outlast the book that made them.
class SketchbookSQLiteIO::Previews : public NativePicturePromiseKeeper
{
public:
    explicit Previews(SketchbookSQLiteIO& book) : m_book(&book) {}
    void Leave() { m_book = nullptr; }

    std::wstring GetDisplayName(const std::wstring& key) const override
    {
        return m_book ? m_book->GetPageName(key) : std::wstring();
    }

protected:
    std::shared_ptr<NativePicture> Produce(const std::wstring& key) override
    {
        std::unique_ptr<NativeBitmap> picture = m_book ? m_book->LoadPreview(key) : nullptr;
        return picture ? std::make_shared<NativePicture>(std::move(*picture)) : nullptr;
    }

private:
    SketchbookSQLiteIO* m_book;
};

// --- The book

SketchbookSQLiteIO::SketchbookSQLiteIO(const std::string& pages_source, const std::string& page_source)
    : m_previews(std::make_shared<Previews>(*this)), m_pages(pages_source), m_page(page_source)
{
}

SketchbookSQLiteIO::~SketchbookSQLiteIO()
{
    SketchbookSQLiteIO::CloseBook();
    m_previews->Leave();
}

bool SketchbookSQLiteIO::Attempt(const std::function<void()>& work)
{
    try {
        TryTwice(work);
        m_warned = false;
        return true;
    } catch (const CppSQLite3Exception& error) {
        WarnReadOnly(&error);
    } catch (const std::bad_alloc&) {
        const CppSQLite3Exception error(SQLITE_TOOBIG, "");
        WarnReadOnly(&error);
    }
    return false;
}

// Others may have put another file in its place, or its disk was away for a moment: the connection leads to what was
// there before.
void SketchbookSQLiteIO::TryTwice(const std::function<void()>& work)
{
    try {
        work();
    } catch (const CppSQLite3Exception& error) {
        const int code = error.Code(); // a disk that was away gives SQLITE_CORRUPT, too
        if ((code != SQLITE_READONLY && code != SQLITE_IOERR && code != SQLITE_CORRUPT) || !OpenAgain())
            throw;
        work();
    }
}

// What was painted here comes along. A file that lacks other pages is left alone, and Save As still has all of them;
// but where all is that was painted, it is newer, and others have removed them.
bool SketchbookSQLiteIO::OpenAgain()
{
    std::error_code error;
    if (!fs::exists(to_path(m_path), error)) // opening would make one
        return false;
    auto other = std::make_unique<CppSQLite3DBUnicode>();
    other->Open(m_path);
    if (!has_all_tables(*other))
        return false;
    const auto has_page = [&](const std::wstring& id) {
        return m_painted.contains(id) ||
               other->QueryInt(("select count(*) from image_data where page_id=" + w_to_utf8(id)).c_str()) > 0;
    };
    const bool has_all = std::ranges::all_of(Order(), has_page);
    const bool has_painted = std::ranges::all_of(
        m_painted, [&](const auto& page) { return stored_checksum(*other, page.first) == page.second.back(); });
    if (has_painted && (has_all || !m_painted.empty())) {
        m_db = std::move(other);
        return true;
    }
    if (!m_db->IsOnDiskOf(*other) && !m_db->IsReadable()) { // it went with its disk: Save As has nothing of it either
        m_db = std::move(other);
        ForgetFormerPages();
        return true;
    }
    if (!has_all)
        return false;
    // When SQLite begins to read, it takes back what was left unfinished, and would take the new file's journal for the
    // former one's, whose path is the same. So it goes on reading that. The same file needs no such care.
    std::unique_ptr<const CppSQLite3Query> reading;
    if (m_db->HasMoved())
        reading.reset(new CppSQLite3Query(m_db->Query("select * from sqlite_master")));
    std::swap(m_db, other);
    std::map<std::wstring, TNxStringUTF8> behind;
    try {
        InOneStep([&] { behind = BringPainted(*other); });
    } catch (...) {
        std::swap(m_db, other);
        throw;
    }
    for (const auto& [id, number] : behind)
        m_painted[number] = m_painted.extract(id).mapped();
    for (const auto& [id, number] : behind)
        PutBehind(id, number);
    return true;
}

// Others may have gone on with what was painted here, or removed it.
void SketchbookSQLiteIO::ForgetFormerPages()
{
    bool is_older = false;
    std::erase_if(m_painted, [&](const auto& page) {
        const auto& [id, states] = page;
        const std::optional<uint32_t> there = stored_checksum(*m_db, id);
        if (there == states.back())
            return false;
        is_older |= there && std::ranges::find(states, *there) != states.end();
        return true;
    });
    if (is_older)
        message_box_by_key("Older Sketchbook");
}

// What was painted here takes the place of what its page was here before. Where others have painted, that stays: the
// page as it is here gets another number, which is answered.
std::map<std::wstring, TNxStringUTF8> SketchbookSQLiteIO::BringPainted(CppSQLite3DB& former)
{
    std::map<std::wstring, TNxStringUTF8> behind;
    for (const auto& [id, states] : m_painted) {
        const std::optional<uint32_t> there = stored_checksum(*m_db, id);
        if (there == states.back())
            continue;
        const std::optional<uint32_t> here = stored_checksum(former, id);
        if (!here || there == here) // it was removed, or others went on with it
            continue;
        if (there && std::ranges::find(states, *there) == states.end())
            behind.emplace(id, TNxStringUTF8());
        else
            CopyPage(former, id, id);
    }
    for (auto& [id, number] : behind) { // when all others have theirs
        number = UnusedPageId();
        CopyPage(former, id, number);
    }
    return behind;
}

void SketchbookSQLiteIO::CopyPage(CppSQLite3DB& former, const TNxStringUTF8& id, const TNxStringUTF8& number)
{
    CppSQLite3Statement search = former.Prepare("select riff_blob, preview_jpeg_blob, height, width, resolution from "
                                                "image_data left join meta_data using (page_id) where page_id=?;");
    search.BindText(1, id.GetUTF8());
    const CppSQLite3Query row = search.Query();
    StorePage(number.GetUTF8(), row.FieldBlob(0));
    CppSQLite3Statement describe = m_db->Prepare("insert or replace into meta_data values ( ?,?,?,?,? );");
    describe.BindText(1, number.GetUTF8());
    describe.BindBlob(2, row.FieldBlob(1));
    for (int i = 2; i < 5; ++i)
        describe.BindText(i + 1, row.FieldText(i));
    describe.Execute();
    m_stored_order.clear(); // the file may not know its place
}

// Nobody else writes from its beginning on: what it reads still holds when it writes.
void SketchbookSQLiteIO::InOneStep(const std::function<void()>& work)
{
    // SQLite notices only when something changes, and may have taken another file's journal for its own by then.
    if (m_db->HasMoved())
        throw CppSQLite3Exception(SQLITE_READONLY, "its path leads elsewhere");
    m_db->Execute("begin immediate transaction;");
    try {
        work();
        m_db->Execute("commit transaction;");
    } catch (...) {
        // It may have been taken back already. But after a full disk that waits for whoever reads next, and the journal
        // that stays until then would damage another file that is put in this one's place.
        for (const char* const sql : {"rollback transaction;", "select * from sqlite_master;"})
            try {
                m_db->Execute(sql);
            } catch (const CppSQLite3Exception&) {
            }
        throw;
    }
}

void SketchbookSQLiteIO::WarnReadOnly(const CppSQLite3Exception* reason)
{
    if (std::exchange(m_warned, true))
        return;
    switch (reason ? reason->Code() : 0) {
    case SQLITE_FULL:
        message_box_by_key("Sketchbook Disk Full");
        break;
    case SQLITE_BUSY:
    case SQLITE_LOCKED:
        message_box_by_key("Sketchbook In Use");
        break;
    case SQLITE_TOOBIG:
        message_box_by_key("Page Too Large");
        break;
    default:
        message_box_by_key("Read-only Sketchbook");
    }
}

// Books shrink by themselves when that is said before their first table.
void SketchbookSQLiteIO::CreateTables(const BookParams& params)
{
    m_db->Execute("pragma auto_vacuum = full;");
    InOneStep([&] {
        m_db->Execute("create table book_params( revision decimal PRIMARY KEY, height decimal, width decimal, "
                      "dim_unit decimal, resolution float, res_unit decimal, cur_page decimal );");
        CppSQLite3Statement insert = m_db->Prepare("insert into book_params values( 0, ?, ?, ?, ?, ?, 0 );");
        insert.BindInt(1, params.height);
        insert.BindInt(2, params.width);
        insert.BindInt(3, params.dimension_unit);
        insert.BindDouble(4, params.resolution);
        insert.BindInt(5, params.resolution_unit);
        insert.Execute();
        m_db->Execute("create table page_order( page_id decimal );");
        m_db->Execute("create table image_data( page_id decimal PRIMARY KEY, riff_blob blob );");
        m_db->Execute("create table meta_data( page_id decimal PRIMARY KEY, preview_jpeg_blob blob, height decimal, "
                      "width decimal, resolution float );");
    });
}

void SketchbookSQLiteIO::OpenBook(const std::wstring& path, const BookParams& of_new_book)
{
    std::error_code error;
    const fs::path file = to_path(path);
    bool is_new = !fs::exists(file, error) || (fs::is_regular_file(file, error) && fs::file_size(file, error) == 0);
    if (!is_new && !is_book(path)) {
        set_aside(path);
        is_new = true;
    }
    m_db->Open(path);
    m_path = path;
    m_name = to_wide(file.filename());
    if (m_name.ends_with(sketchbook_extension()))
        m_name.resize(m_name.size() - sketchbook_extension().size());
    try {
        if (is_new)
            CreateTables(of_new_book);
    } catch (const CppSQLite3Exception&) {
        m_db->Close();
        fs::remove(file, error);
        throw;
    }
    LoadBook();
}

void SketchbookSQLiteIO::CloseBook()
{
    if (!IsOpen())
        return;
    try {
        constexpr int full = 1;
        if (m_db->QueryInt("pragma auto_vacuum;") != full)
            m_db->Execute("pragma auto_vacuum = full; vacuum;"); // it never shrank so far
    } catch (const CppSQLite3Exception&) {                       // another time
    }
    m_db->Close();
    m_painted.clear();
}

bool SketchbookSQLiteIO::LoadBook()
{
    return Attempt([this] { Reload(); });
}

void SketchbookSQLiteIO::Reload()
{
    CppSQLite3Table params = m_db->GetTable("select * from book_params where revision=0");
    params.SelectRow(0);
    const double resolution = params.FieldDouble("resolution", 0);
    m_params.height = valid_page_side(params.FieldInt("height", 0), default_page_height());
    m_params.width = valid_page_side(params.FieldInt("width", 0), default_page_width());
    m_params.dimension_unit = int16_t(std::clamp(params.FieldInt("dim_unit", 0), 0, 2));
    m_params.resolution = resolution > 0 && resolution <= max_picture_side ? resolution : default_page_resolution();
    m_params.resolution_unit = int16_t(std::clamp(params.FieldInt("res_unit", 0), 0, 1));
    const int current = params.FieldInt("cur_page", 0);

    std::vector<NativePicturePromise> pages;
    std::set<int> known;
    for (const char* const sql : {ordered_pages, other_pages}) {
        CppSQLite3Table order = m_db->GetTable(sql);
        for (int row = 0; row < order.RowCount(); ++row) {
            order.SelectRow(row);
            const int id = order.FieldInt(0, 0);
            if (id > 0 && known.insert(id).second)
                pages.push_back(PromiseOf(std::to_wstring(id)));
        }
    }
    m_stored_params = m_params;
    m_stored_order.clear();
    for (const NativePicturePromise& page : pages)
        m_stored_order.push_back(page.GetKey());
    if (known.contains(current))
        m_page.SetValue(std::to_wstring(current));
    else
        m_page.SetValue(pages.empty() ? NextPageId() : TNxStringUTF8(pages.front().GetKey()));
    m_pages.SetValue(pages);
}

std::vector<std::wstring> SketchbookSQLiteIO::Order() const
{
    std::vector<std::wstring> order;
    for (const NativePicturePromise& page : m_pages.GetValue())
        order.push_back(page.GetKey());
    return order;
}

void SketchbookSQLiteIO::WriteBook()
{
    CppSQLite3Statement update = m_db->Prepare("update book_params set height=?, width=?, dim_unit=?, resolution=?, "
                                               "res_unit=?, cur_page=? where revision=0;");
    update.BindInt(1, m_params.height);
    update.BindInt(2, m_params.width);
    update.BindInt(3, m_params.dimension_unit);
    update.BindDouble(4, m_params.resolution);
    update.BindInt(5, m_params.resolution_unit);
    update.BindText(6, m_page.GetValue().GetUTF8());
    if (update.Execute() != 1)
        throw CppSQLite3Exception(SQLITE_CORRUPT, "there are no parameters");
    if (const std::vector<std::wstring> order = Order(); order != m_stored_order) {
        m_db->Execute("delete from page_order");
        CppSQLite3Statement insert = m_db->Prepare("insert into page_order values( ? );");
        for (const std::wstring& page : order) {
            insert.BindText(1, w_to_utf8(page).c_str());
            insert.Execute();
        }
    }
    m_db->Execute("delete from page_order where page_id not in (select page_id from image_data);");
    std::string add_others = "insert into page_order ";
    add_others += other_pages;
    m_db->Execute(add_others.c_str());
}

bool SketchbookSQLiteIO::SaveBook()
{
    const std::vector<std::wstring> order = Order();
    const bool as_stored = order == m_stored_order && m_params == m_stored_params;
    try {
        TryTwice([this] { InOneStep([this] { WriteBook(); }); });
    } catch (const CppSQLite3Exception& error) {
        const bool has_all = as_stored && (m_painted.empty() || !IsCutOff());
        if (!has_all)
            WarnReadOnly(&error);
        return has_all;
    }
    m_stored_order = order;
    m_stored_params = m_params;
    return true;
}

bool SketchbookSQLiteIO::IsCutOff() const
{
    std::error_code error;
    return IsOpen() && m_db->HasMoved() && (fs::exists(to_path(m_path), error) || m_db->IsDeleted());
}

bool SketchbookSQLiteIO::CopyBookTo(const std::wstring& path)
{
    std::error_code error;
    if (!IsOpen() || fs::exists(to_path(path), error))
        return false;
    try {
        CppSQLite3Statement copy = m_db->Prepare("vacuum into ?;");
        copy.BindText(1, w_to_utf8(path).c_str());
        copy.Execute();
        return true;
    } catch (const CppSQLite3Exception&) {
        fs::remove(to_path(path), error);
        return false;
    }
}

void SketchbookSQLiteIO::TakeOver(SketchbookSQLiteIO& other)
{
    std::swap(m_db, other.m_db);
    std::swap(m_params, other.m_params);
    std::swap(m_path, other.m_path);
    std::swap(m_name, other.m_name);
    std::swap(m_stored_params, other.m_stored_params);
    std::swap(m_stored_order, other.m_stored_order);
    m_warned = false;
    std::vector<NativePicturePromise> pages;
    for (const NativePicturePromise& page : other.m_pages.GetValue()) {
        m_previews->Forget(page.GetKey()); // another book's page may have the number
        pages.push_back(PromiseOf(page.GetKey()));
    }
    m_page.SetValue(other.m_page.GetValue());
    m_pages.SetValue({}); // promises of equal numbers count as equal
    m_pages.SetValue(pages);
}

// --- Pages

NativePicturePromise SketchbookSQLiteIO::PromiseOf(const TNxStringUTF8& id) const
{
    return {id, m_previews};
}

TNxStringUTF8 SketchbookSQLiteIO::PageIdAt(size_t index) const
{
    return index < PageCount() ? TNxStringUTF8(m_pages.GetValue()[index].GetKey()) : TNxStringUTF8();
}

size_t SketchbookSQLiteIO::IndexOfPage(const TNxStringUTF8& id) const
{
    const std::vector<NativePicturePromise>& pages = m_pages.GetValue();
    const auto found = std::ranges::find(pages, std::wstring(id), &NativePicturePromise::GetKey);
    return size_t(found - pages.begin());
}

std::wstring SketchbookSQLiteIO::FormatPageName(const TNxStringUTF8& id) const
{
    const std::wstring format = sketchbook_text(L"Default_Pagename_Format");
    const size_t index = IndexOfPage(id);
    return index < PageCount() ? filled_text(format, {m_name, std::to_wstring(index + 1)})
                               : filled_text(format, {m_name});
}

TNxStringUTF8 SketchbookSQLiteIO::UnusedPageId()
{
    int id = std::max({0, m_db->QueryInt("select max(page_id) from page_order"),
                       m_db->QueryInt("select max(page_id) from image_data")});
    do
        ++id;
    while (IndexOfPage(std::to_wstring(id)) < PageCount()); // others have removed it, and it is still listed here
    return std::to_wstring(id);
}

TNxStringUTF8 SketchbookSQLiteIO::NextPageId()
{
    TNxStringUTF8 id;
    Attempt([&] { id = UnusedPageId(); });
    return id;
}

SketchbookSQLiteIO::Stored SketchbookSQLiteIO::HasPage(const TNxStringUTF8& id)
{
    Stored stored = Stored::Unknown;
    Attempt([&] {
        CppSQLite3Statement search =
            m_db->Prepare("select page_id from image_data where page_id=? and length(riff_blob) > 0;");
        search.BindText(1, id.GetUTF8());
        stored = search.Query().AtEnd() ? Stored::No : Stored::Yes;
    });
    return stored;
}

canvas* SketchbookSQLiteIO::LoadPage(const TNxStringUTF8& id)
{
    canvas* picture = nullptr;
    uint32_t checksum = 0;
    Attempt([&] {
        CppSQLite3Statement search = m_db->Prepare("select * from image_data where page_id=?;");
        search.BindText(1, id.GetUTF8());
        const CppSQLite3Query row = search.Query();
        const std::span<const uint8_t> bytes = row.FieldBlob("riff_blob");
        if (bytes.empty())
            return;
        checksum = checksum_of(bytes);
        StoredBytes stored(bytes);
        std::istream stream(&stored);
        picture = read_riff_document(stream, {}, {});
    });
    if (picture) {
        save_format_of(*picture).book_page = id;
        save_format_of(*picture).book_page_checksum = checksum;
        picture->from_file = false; // there is no file of its own
        save_format_of(*picture).SetType(file_type_id::riff);
    }
    return picture;
}

void SketchbookSQLiteIO::StorePage(const std::string& id, std::span<const uint8_t> document)
{
    CppSQLite3Statement update = m_db->Prepare("update image_data set riff_blob=? where page_id=?;");
    update.BindBlob(1, document);
    update.BindText(2, id.c_str());
    if (update.Execute() > 0)
        return;
    CppSQLite3Statement insert = m_db->Prepare("insert into image_data values ( ?,? );");
    insert.BindText(1, id.c_str());
    insert.BindBlob(2, document);
    insert.Execute();
}

bool SketchbookSQLiteIO::SavePage(canvas* picture, const TNxStringUTF8& new_id, bool notify)
{
    if (!picture)
        return true;
    const bool is_new = new_id.Length() > 0;
    TNxStringUTF8 wanted = is_new ? new_id : page_of(picture);
    if (wanted.Length() == 0)
        return false;
    if (!picture->modified && !is_new)
        return true;
    DocumentSaveFormat& format = save_format_of(*picture);
    TNxStringUTF8 id = wanted;
    uint32_t checksum = 0;
    const bool saved = Attempt([&] {
        std::ostringstream document;
        if (write_riff_document(document, *picture, {.with_resources = true, .with_preview = false}) !=
                SaveResult::Saved ||
            !document)
            throw CppSQLite3Exception(SQLITE_NOMEM, "");
        const std::span bytes(as_bytes(document.view().data()), document.view().size());
        checksum = checksum_of(bytes);
        if (!is_new)
            wanted = format.book_page; // it may have got another number since the first try
        InOneStep([&] {
            const std::optional<uint32_t> there = stored_checksum(*m_db, wanted);
            id = there && (is_new || *there != format.book_page_checksum) ? UnusedPageId() : wanted;
            StorePage(id.GetUTF8(), bytes);
        });
    });
    if (!saved)
        return false;
    std::vector<uint32_t>& states = m_painted[id];
    states.insert(states.end(), {format.book_page_checksum, checksum});
    format.book_page = id;
    format.book_page_checksum = checksum;
    format.SetType(file_type_id::riff);
    mark_document_modified(picture, false);
    SavePreview(*picture, id, notify);
    if (!is_new && id != wanted)
        PutBehind(wanted, id);
    return true;
}

void SketchbookSQLiteIO::PutBehind(const TNxStringUTF8& changed_by_others, const TNxStringUTF8& own)
{
    for (canvas* const document : open_documents())
        if (page_of(document) == changed_by_others)
            save_format_of(*document).book_page = own;
    ForgetPreview(changed_by_others, false);
    std::vector<NativePicturePromise> pages = m_pages.GetValue();
    const size_t place = std::min(IndexOfPage(changed_by_others) + 1, pages.size());
    pages.insert(pages.begin() + ptrdiff_t(place), PromiseOf(own));
    if (m_page.GetValue() == changed_by_others)
        m_page.SetValue(own);
    m_pages.SetValue(pages);
}

bool SketchbookSQLiteIO::SavePreview(canvas& picture, const TNxStringUTF8& id, bool notify)
{
    const std::vector<uint8_t> preview = make_thumbnail_jpeg(picture);
    const bool saved = !preview.empty() && Attempt([&] {
        const auto bind = [&](CppSQLite3Statement& statement, int first, int id_place) {
            statement.BindBlob(first, preview);
            statement.BindInt(first + 1, picture.height);
            statement.BindInt(first + 2, picture.width);
            statement.BindDouble(first + 3, double(picture.resolution));
            statement.BindText(id_place, id.GetUTF8());
        };
        CppSQLite3Statement update =
            m_db->Prepare("update meta_data set preview_jpeg_blob=?, height=?, width=?, resolution=? where page_id=?;");
        bind(update, 1, 5);
        if (update.Execute() > 0)
            return;
        CppSQLite3Statement insert = m_db->Prepare("insert into meta_data values ( ?,?,?,?,? );");
        bind(insert, 2, 1);
        insert.Execute();
    });
    if (saved)
        ForgetPreview(id, notify);
    return saved;
}

std::unique_ptr<NativeBitmap> SketchbookSQLiteIO::LoadPreview(const TNxStringUTF8& id)
{
    try {
        CppSQLite3Statement search = m_db->Prepare("select preview_jpeg_blob from meta_data where page_id=?;");
        search.BindText(1, id.GetUTF8());
        const CppSQLite3Query row = search.Query();
        const std::span<const uint8_t> bytes = row.FieldBlob("preview_jpeg_blob");
        return bytes.empty() ? nullptr : decode_bitmap(bytes, most_icon_pixels);
    } catch (const CppSQLite3Exception&) {
        return nullptr;
    }
}

void SketchbookSQLiteIO::ForgetPreview(const TNxStringUTF8& id, bool notify)
{
    m_previews->Forget(id);
    if (const size_t index = IndexOfPage(id); index < PageCount())
        m_pages.Renew(index, PromiseOf(id), notify);
}

void SketchbookSQLiteIO::ForgetAllPreviews()
{
    for (size_t i = 0; i < PageCount(); ++i)
        ForgetPreview(PageIdAt(i), i + 1 == PageCount());
}

// Beside the book, whence the desktop can restore it; it stays there when there is no trash.
bool SketchbookSQLiteIO::KeepRemovedPage(const TNxStringUTF8& id)
{
    CppSQLite3Statement search = m_db->Prepare("select * from image_data where page_id=?;");
    search.BindText(1, id.GetUTF8());
    const CppSQLite3Query row = search.Query();
    const std::span<const uint8_t> bytes = row.FieldBlob("riff_blob");
    if (bytes.empty())
        return true;
    const std::wstring name = filled_text(sketchbook_text(L"Default_Filename_Format"), {id});
    const fs::path folder = to_path(m_path).parent_path();
    fs::path file = folder / to_path(m_name + L" " + name);
    std::error_code error;
    for (int number = 2; fs::exists(file, error); ++number)
        file.replace_filename(to_path(m_name + L" " + std::to_wstring(number) + L" " + name));
    FileReplacement copy(file.string());
    copy.Write(bytes);
    if (!copy.Finish())
        return false;
    move_to_trash(to_wide(file));
    return true;
}

bool SketchbookSQLiteIO::RemovePage(const TNxStringUTF8& id)
{
    return Attempt([&] {
        InOneStep([&] {
            if (!KeepRemovedPage(id))
                throw CppSQLite3Exception(SQLITE_FULL, "the page cannot be kept");
            for (const char* const sql :
                 {"delete from image_data where page_id=?;", "delete from page_order where page_id=?;",
                  "update meta_data set preview_jpeg_blob=null where page_id=?;"}) { // for whoever gets the file
                CppSQLite3Statement statement = m_db->Prepare(sql);
                statement.BindText(1, id.GetUTF8());
                statement.Execute();
            }
        });
        m_painted.erase(id);
    });
}

} // namespace Drafton
