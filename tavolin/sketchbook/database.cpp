#include "tavolin/sketchbook/database.h"

#include "nxcore/strings/wide_string.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <iterator>
#include <set>
#include <sqlite3.h>
#include <string_view>
#include <sys/stat.h>

using namespace std::string_literals;
using namespace std::string_view_literals;

namespace
{

[[noreturn]] void fail(const char* detail)
{
    throw CppSQLite3Exception(CppSQLite3Exception::own_error, detail);
}

// With the text that SQLite keeps for that code.
[[noreturn]] void fail(int code, sqlite3* db)
{
    throw CppSQLite3Exception(code, sqlite3_errmsg(db));
}

void expect_good(int code, const char* detail)
{
    if (code != SQLITE_OK)
        throw CppSQLite3Exception(code, detail);
}

// Of functions that bring a text of their own.
void expect_good(int code, char* message)
{
    if (code == SQLITE_OK)
        return;
    const CppSQLite3Exception error(code, message);
    sqlite3_free(message);
    throw error;
}

int decimal(const char* text)
{
    return int(std::strtol(text, nullptr, 10));
}

// Its disk and its number there; both 0 for none.
std::pair<dev_t, ino_t> file_at(const char* path)
{
    struct stat status = {};
    stat(path, &status);
    return {status.st_dev, status.st_ino};
}

// A journal may name one more file, which SQLite deletes once it has taken the journal's change back. One that came
// with a stranger's book could name any file, so only journals of databases that were opened here are deleted.

std::set<std::string, std::less<>>& opened_databases()
{
    static std::set<std::string, std::less<>> paths;
    return paths;
}

bool is_own_journal(std::string_view path)
{
    return std::ranges::any_of(std::array{"-journal"sv, "-wal"sv}, [&](std::string_view ending) {
        return path.ends_with(ending) && opened_databases().contains(path.substr(0, path.size() - ending.size()));
    });
}

// The name of SQLite's usual file functions with that exception.
const char* careful_files()
{
    static constexpr char name[] = "careful";
    static sqlite3_vfs* const usual = sqlite3_vfs_find(nullptr);
    static sqlite3_vfs careful = [] {
        sqlite3_vfs files = *usual;
        files.pNext = nullptr;
        files.zName = name;
        files.xOpen = [](sqlite3_vfs*, const char* path, sqlite3_file* file, int flags, int* flags_got) {
            if (path && flags & SQLITE_OPEN_MAIN_DB)
                opened_databases().insert(path);
            return usual->xOpen(usual, path, file, flags, flags_got);
        };
        files.xDelete = [](sqlite3_vfs*, const char* path, int sync) {
            return is_own_journal(path) ? usual->xDelete(usual, path, sync) : SQLITE_OK;
        };
        return files;
    }();
    static const int registered = sqlite3_vfs_register(&careful, false);
    return registered == SQLITE_OK ? name : nullptr;
}

} // namespace

CppSQLite3Exception::CppSQLite3Exception(int code, const char* detail)
    : m_code(code), m_message(std::string(CodeName(code)) + "[" + std::to_string(code) + "]: " + (detail ? detail : ""))
{
}

const char* CppSQLite3Exception::CodeName(int code)
{
    static constexpr const char* names[] = {
        "SQLITE_OK",       "SQLITE_ERROR",      "SQLITE_INTERNAL", "SQLITE_PERM",      "SQLITE_ABORT", "SQLITE_BUSY",
        "SQLITE_LOCKED",   "SQLITE_NOMEM",      "SQLITE_READONLY", "SQLITE_INTERRUPT", "SQLITE_IOERR", "SQLITE_CORRUPT",
        "SQLITE_NOTFOUND", "SQLITE_FULL",       "SQLITE_CANTOPEN", "SQLITE_PROTOCOL",  "SQLITE_EMPTY", "SQLITE_SCHEMA",
        "SQLITE_TOOBIG",   "SQLITE_CONSTRAINT", "SQLITE_MISMATCH", "SQLITE_MISUSE",    "SQLITE_NOLFS", "SQLITE_AUTH",
        "SQLITE_FORMAT",   "SQLITE_RANGE",
    };
    switch (code) {
    case SQLITE_ROW:
        return "SQLITE_ROW";
    case SQLITE_DONE:
        return "SQLITE_DONE";
    case own_error:
        return "CPPSQLITE_ERROR";
    default:
        return code >= 0 && code < int(std::size(names)) ? names[code] : "UNKNOWN_ERROR";
    }
}

// --- A row

CppSQLite3Query::~CppSQLite3Query()
{
    if (m_owns_statement)
        sqlite3_finalize(m_statement);
    else if (m_statement)
        sqlite3_reset(m_statement);
}

sqlite3_stmt* CppSQLite3Query::Checked() const
{
    if (!m_statement)
        fail("Null Virtual Machine pointer");
    return m_statement;
}

bool CppSQLite3Query::AtEnd() const
{
    Checked();
    return m_at_end;
}

int CppSQLite3Query::FieldCount() const
{
    return sqlite3_column_count(Checked());
}

int CppSQLite3Query::FieldIndex(const char* name) const
{
    for (int i = 0; name && i < FieldCount(); ++i)
        if (std::string_view(name) == sqlite3_column_name(m_statement, i))
            return i;
    Checked();
    fail("Invalid field name requested");
}

const char* CppSQLite3Query::FieldText(int index) const
{
    if (index < 0 || index >= FieldCount())
        fail("Invalid field index requested");
    return m_at_end ? nullptr : reinterpret_cast<const char*>(sqlite3_column_text(m_statement, index));
}

std::span<const uint8_t> CppSQLite3Query::FieldBlob(int index) const
{
    if (index < 0 || index >= FieldCount())
        fail("Invalid field index requested");
    if (m_at_end)
        return {};
    const auto* const bytes = static_cast<const uint8_t*>(sqlite3_column_blob(m_statement, index));
    return {bytes, bytes ? size_t(sqlite3_column_bytes(m_statement, index)) : 0};
}

void CppSQLite3Query::Finish()
{
    sqlite3_stmt* const statement = std::exchange(m_statement, nullptr);
    if (const int code = m_owns_statement ? sqlite3_finalize(statement) : sqlite3_reset(statement))
        fail(code, m_db);
}

// --- Statements

CppSQLite3Statement& CppSQLite3Statement::operator=(CppSQLite3Statement&& other) noexcept
{
    std::swap(m_db, other.m_db);
    std::swap(m_statement, other.m_statement);
    sqlite3_finalize(std::exchange(other.m_statement, nullptr));
    return *this;
}

CppSQLite3Statement::~CppSQLite3Statement()
{
    sqlite3_finalize(m_statement);
}

sqlite3_stmt* CppSQLite3Statement::Checked() const
{
    if (!m_statement)
        fail("Null Virtual Machine pointer");
    return m_statement;
}

void CppSQLite3Statement::BindText(int index, const char* text)
{
    expect_good(sqlite3_bind_text(Checked(), index, text, -1, SQLITE_TRANSIENT), "Error binding string param");
}

void CppSQLite3Statement::BindInt(int index, int value)
{
    expect_good(sqlite3_bind_int(Checked(), index, value), "Error binding int param");
}

void CppSQLite3Statement::BindDouble(int index, double value)
{
    expect_good(sqlite3_bind_double(Checked(), index, value), "Error binding double param");
}

void CppSQLite3Statement::BindBlob(int index, std::span<const uint8_t> bytes)
{
    expect_good(sqlite3_bind_blob64(Checked(), index, bytes.data(), bytes.size(), SQLITE_STATIC),
                "Error binding blob param");
}

int CppSQLite3Statement::Execute()
{
    const int result = sqlite3_step(Checked());
    const int changes = sqlite3_changes(m_db);
    const int code = sqlite3_reset(m_statement);
    if (code || result != SQLITE_DONE)
        fail(code ? code : result, m_db);
    return changes;
}

CppSQLite3Query CppSQLite3Statement::Query()
{
    const int result = sqlite3_step(Checked());
    if (result != SQLITE_ROW && result != SQLITE_DONE)
        fail(sqlite3_reset(m_statement), m_db);
    return {m_db, m_statement, result == SQLITE_DONE, false};
}

void CppSQLite3Statement::Finish()
{
    if (const int code = sqlite3_finalize(std::exchange(m_statement, nullptr)))
        fail(code, m_db);
}

// --- Tables

CppSQLite3Table::~CppSQLite3Table()
{
    sqlite3_free_table(m_results);
}

int CppSQLite3Table::RowCount() const
{
    if (!m_results)
        fail("Null Results pointer");
    return m_rows;
}

void CppSQLite3Table::SelectRow(int row)
{
    if (row < 0 || row >= RowCount())
        fail("Invalid row index requested");
    m_row = row;
}

const char* CppSQLite3Table::FieldText(int index) const
{
    if (m_row >= RowCount())
        fail("Invalid row index requested");
    if (index < 0 || index >= m_columns)
        fail("Invalid field index requested");
    return m_results[ptrdiff_t(m_row + 1) * m_columns + index];
}

int CppSQLite3Table::FieldIndex(const char* name) const
{
    for (int i = 0; name && RowCount() > 0 && i < m_columns; ++i)
        if (std::string_view(name) == m_results[i])
            return i;
    fail(RowCount() ? "Invalid field name requested" : "Invalid row index requested");
}

int CppSQLite3Table::FieldInt(int index, int default_value) const
{
    const char* const text = FieldText(index);
    return text ? decimal(text) : default_value;
}

double CppSQLite3Table::FieldDouble(const char* name, double default_value) const
{
    const char* const text = FieldText(name);
    return text ? std::strtod(text, nullptr) : default_value;
}

// --- Connections

CppSQLite3DB::~CppSQLite3DB()
{
    Close();
}

sqlite3* CppSQLite3DB::Checked() const
{
    if (!m_db)
        fail("Database not open");
    return m_db;
}

void CppSQLite3DB::Open(const char* path)
{
    Close();
    if (const int code = sqlite3_open_v2(path, &m_db, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE, careful_files())) {
        const CppSQLite3Exception error(code, sqlite3_errmsg(m_db));
        Close();
        throw error;
    }
    m_file = file_at(path);
    sqlite3_busy_timeout(m_db, m_busy_timeout);
    // Own books have neither triggers nor views; those of a stranger's could run without end.
    for (const int setting :
         {SQLITE_DBCONFIG_ENABLE_TRIGGER, SQLITE_DBCONFIG_ENABLE_VIEW, SQLITE_DBCONFIG_TRUSTED_SCHEMA})
        sqlite3_db_config(m_db, setting, 0, nullptr);
    sqlite3_db_config(m_db, SQLITE_DBCONFIG_DEFENSIVE, 1, nullptr);
}

void CppSQLite3DB::Close()
{
    sqlite3_close(std::exchange(m_db, nullptr));
}

// SQLite's own answer leaves out the disk: on one that was pulled out and is there again, the file has the same number.
bool CppSQLite3DB::HasMoved() const
{
    return file_at(sqlite3_db_filename(Checked(), nullptr)) != m_file;
}

bool CppSQLite3DB::IsDeleted() const
{
    namespace fs = std::filesystem;
    const std::string deleted = sqlite3_db_filename(Checked(), nullptr) + " (deleted)"s;
    std::error_code error;
    return std::ranges::any_of(fs::directory_iterator("/proc/self/fd", error), [&](const fs::directory_entry& open) {
        return fs::read_symlink(open.path(), error) == deleted;
    });
}

bool CppSQLite3DB::IsReadable()
{
    try {
        return Query("pragma quick_check(1);").FieldText(0) == "ok"sv;
    } catch (const CppSQLite3Exception&) {
        return false;
    }
}

bool CppSQLite3DB::HasTable(const char* name)
{
    CppSQLite3Statement search = Prepare("select count(*) from sqlite_master where type='table' and name=?");
    search.BindText(1, name);
    return decimal(search.Query().FieldText(0)) > 0;
}

int CppSQLite3DB::Execute(const char* sql)
{
    char* message = nullptr;
    const int result = sqlite3_exec(Checked(), sql, nullptr, nullptr, &message);
    expect_good(result, message);
    return sqlite3_changes(m_db);
}

sqlite3_stmt* CppSQLite3DB::PrepareRaw(const char* sql) const
{
    sqlite3_stmt* statement = nullptr;
    expect_good(sqlite3_prepare_v2(Checked(), sql, -1, &statement, nullptr), "");
    return statement;
}

CppSQLite3Query CppSQLite3DB::Query(const char* sql)
{
    sqlite3_stmt* const statement = PrepareRaw(sql);
    const int result = sqlite3_step(statement);
    if (result != SQLITE_ROW && result != SQLITE_DONE)
        fail(sqlite3_finalize(statement), m_db);
    return {m_db, statement, result == SQLITE_DONE, true};
}

int CppSQLite3DB::QueryInt(const char* sql)
{
    const CppSQLite3Query query = Query(sql);
    if (query.AtEnd() || query.FieldCount() < 1)
        fail("Invalid scalar query");
    const char* const text = query.FieldText(0);
    return text ? decimal(text) : 0;
}

CppSQLite3Table CppSQLite3DB::GetTable(const char* sql)
{
    char** results = nullptr;
    char* message = nullptr;
    int rows = 0, columns = 0;
    const int result = sqlite3_get_table(Checked(), sql, &results, &rows, &columns, &message);
    expect_good(result, message);
    return {results, rows, columns};
}

CppSQLite3Statement CppSQLite3DB::Prepare(const char* sql)
{
    return {m_db, PrepareRaw(sql)};
}

namespace Drafton
{

void CppSQLite3DBUnicode::Open(const std::wstring& path)
{
    CppSQLite3DB::Open(w_to_utf8(path).c_str());
}

} // namespace Drafton
