#pragma once

#include <cstdint>
#include <exception>
#include <span>
#include <string>
#include <sys/types.h>
#include <utility>

struct sqlite3;
struct sqlite3_stmt;

// SQLite as objects: whatever goes wrong there, or is asked of an object that cannot answer, is one exception. Columns
// count from 0, parameters from 1. All of it belongs to the UI thread.

class CppSQLite3Exception : public std::exception
{
public:
    static constexpr int own_error = 1000; // found here, not by SQLite

    CppSQLite3Exception(int code, const char* detail);

    int Code() const { return m_code; }
    const char* Message() const { return m_message.c_str(); } // "SQLITE_BUSY[5]: database is locked"
    const char* what() const noexcept override { return Message(); }
    static const char* CodeName(int code);

private:
    int m_code;
    std::string m_message;
};

// The first row of an answer. What it hands out lasts as long as it does.
class CppSQLite3Query
{
public:
    CppSQLite3Query(sqlite3* db, sqlite3_stmt* statement, bool at_end, bool owns_statement)
        : m_db(db), m_statement(statement), m_at_end(at_end), m_owns_statement(owns_statement)
    {
    }
    virtual ~CppSQLite3Query();
    CppSQLite3Query(const CppSQLite3Query&) = delete;
    CppSQLite3Query& operator=(const CppSQLite3Query&) = delete;

    bool AtEnd() const; // there is no row
    int FieldCount() const;
    int FieldIndex(const char* name) const;
    const char* FieldText(int index) const; // null: nothing is stored
    std::span<const uint8_t> FieldBlob(int index) const;
    std::span<const uint8_t> FieldBlob(const char* name) const { return FieldBlob(FieldIndex(name)); }
    void Finish();

private:
    sqlite3_stmt* Checked() const;

    sqlite3* const m_db;
    sqlite3_stmt* m_statement;
    const bool m_at_end;
    const bool m_owns_statement;
};

// To be bound and run as often as wanted.
class CppSQLite3Statement
{
public:
    CppSQLite3Statement() = default;
    CppSQLite3Statement(sqlite3* db, sqlite3_stmt* statement) : m_db(db), m_statement(statement) {}
    CppSQLite3Statement(CppSQLite3Statement&& other) noexcept { *this = std::move(other); }
    CppSQLite3Statement& operator=(CppSQLite3Statement&& other) noexcept;
    virtual ~CppSQLite3Statement();

    void BindText(int index, const char* text);
    void BindInt(int index, int value);
    void BindDouble(int index, double value);
    void BindBlob(int index, std::span<const uint8_t> bytes); // which stay until the statement is finished
    int Execute();                                            // how many rows it changed
    CppSQLite3Query Query();
    void Finish();

private:
    sqlite3_stmt* Checked() const;

    sqlite3* m_db = nullptr;
    sqlite3_stmt* m_statement = nullptr;
};

// A whole answer.
class CppSQLite3Table
{
public:
    CppSQLite3Table(char** results, int rows, int columns) : m_results(results), m_rows(rows), m_columns(columns) {}
    virtual ~CppSQLite3Table();
    CppSQLite3Table(const CppSQLite3Table&) = delete;
    CppSQLite3Table& operator=(const CppSQLite3Table&) = delete;

    int RowCount() const;
    void SelectRow(int row);

    // Of that row. A column goes by its number or its name.
    const char* FieldText(int index) const; // null: nothing is stored
    const char* FieldText(const char* name) const { return FieldText(FieldIndex(name)); }
    template <class Column>
    bool IsNull(Column column) const
    {
        return !FieldText(column);
    }
    int FieldInt(int index, int default_value) const;
    int FieldInt(const char* name, int default_value) const { return FieldInt(FieldIndex(name), default_value); }
    double FieldDouble(const char* name, double default_value) const;

private:
    int FieldIndex(const char* name) const;

    char** const m_results; // the names of the columns, then row after row
    const int m_rows;
    const int m_columns;
    int m_row = 0;
};

class CppSQLite3DB
{
public:
    CppSQLite3DB() = default;
    virtual ~CppSQLite3DB();
    CppSQLite3DB(const CppSQLite3DB&) = delete;
    CppSQLite3DB& operator=(const CppSQLite3DB&) = delete;

    void Open(const char* path); // made when it is missing
    void Close();
    bool IsOpen() const { return m_db != nullptr; }
    bool HasMoved() const;  // its path leads to another file now, or to none
    bool IsDeleted() const; // no path leads to its file
    bool IsOnDiskOf(const CppSQLite3DB& other) const { return m_file.first == other.m_file.first; }

    bool IsReadable(); // to its end
    bool HasTable(const char* name);
    int Execute(const char* sql); // how many rows it changed
    CppSQLite3Query Query(const char* sql);
    int QueryInt(const char* sql); // 0 for what is no number
    CppSQLite3Table GetTable(const char* sql);
    CppSQLite3Statement Prepare(const char* sql);

private:
    sqlite3* Checked() const;
    sqlite3_stmt* PrepareRaw(const char* sql) const;

    sqlite3* m_db = nullptr;
    std::pair<dev_t, ino_t> m_file; // its disk and its number there, as it was opened
    int m_busy_timeout = 60000;     // milliseconds that it waits for another program
};

namespace Drafton
{

class CppSQLite3DBUnicode : public CppSQLite3DB
{
public:
    void Open(const std::wstring& path);
};

} // namespace Drafton
