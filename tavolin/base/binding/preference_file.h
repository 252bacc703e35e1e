#pragma once

#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

namespace DataBinding
{

// One file of named values, held in memory:
//
//     <preferences><datasource name="NAME">VALUE</datasource> ... </preferences>
//
// Lists have a "listElement" for each item. Whatever else stands in the file stays there, and so does what other
// programs write meanwhile, but for the values that this one changes.
class DataSourceSerializer
{
public:
    // The file of a path; an empty one means the user's own, "UserPrefs.xml". It is read when it is first asked for.
    static DataSourceSerializer& ForFile(const std::wstring& path);

    // Writes every file beside itself and renames it. A file that could not be read at first is kept under another
    // name. False when one could not be written.
    static bool WriteAll();
    static void DestroyAll(); // writes them first

    explicit DataSourceSerializer(const std::wstring& path);
    ~DataSourceSerializer();
    DataSourceSerializer(const DataSourceSerializer&) = delete;
    DataSourceSerializer& operator=(const DataSourceSerializer&) = delete;

    std::optional<std::wstring> ReadText(const std::string& name) const; // empty texts count as found
    std::optional<std::vector<std::wstring>> ReadList(const std::string& name) const;
    void WriteText(const std::string& name, const std::wstring& text);
    void WriteList(const std::string& name, const std::vector<std::wstring>& items);
    bool Write();

private:
    struct Document;

    std::string m_path;
    std::unique_ptr<Document> m_document;
    std::set<std::string> m_changed; // names of values that the file does not have yet
};

} // namespace DataBinding
