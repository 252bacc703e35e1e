#include "tavolin/base/binding/preference_file.h"

#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/file_names.h"
#include "tavolin/base/binding/preference_values.h"
#include "tavolin/base/binding/xml_document.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/content/damaged_contents.h"

#include <filesystem>
#include <map>

namespace DataBinding
{
namespace
{

constexpr char kRoot[] = "preferences";
constexpr char kValue[] = "datasource";
constexpr char kName[] = "name";
constexpr char kItem[] = "listElement";

using Files = std::map<std::wstring, std::unique_ptr<DataSourceSerializer>>;

Files& open_files()
{
    static Files files;
    return files;
}

std::wstring user_preference_path()
{
    const ContentsManager& contents = GetContentsManager();
    return contents.GetFolderPath(FolderKind::User) + ContentsManager::GetContentName(ContentName::PreferenceFile);
}

} // namespace

struct DataSourceSerializer::Document {
    // Names are compared, never made part of a path: they may hold any character.
    pugi::xml_node Find(const std::string& name) const
    {
        return xml.child(kRoot).find_child_by_attribute(kValue, kName, name.c_str());
    }
    pugi::xml_node FindOrAdd(const std::string& name)
    {
        if (const pugi::xml_node found = Find(name))
            return found;
        pugi::xml_node root = xml.child(kRoot);
        if (!root)
            root = xml.append_child(kRoot);
        pugi::xml_node added = root.append_child(kValue);
        added.append_attribute(kName).set_value(name.c_str());
        return added;
    }
    void Replace(const pugi::xml_node& value)
    {
        pugi::xml_node former = FindOrAdd(value.attribute(kName).value());
        former.parent().insert_copy_before(value, former);
        former.parent().remove_child(former);
    }

    pugi::xml_document xml;
};

DataSourceSerializer& DataSourceSerializer::ForFile(const std::wstring& path)
{
    const std::wstring resolved = path.empty() ? user_preference_path() : path;
    std::unique_ptr<DataSourceSerializer>& file = open_files()[resolved];
    if (!file)
        file = std::make_unique<DataSourceSerializer>(resolved);
    return *file;
}

bool DataSourceSerializer::WriteAll()
{
    bool good = true;
    for (const auto& [path, file] : open_files())
        good = file->Write() && good;
    return good;
}

void DataSourceSerializer::DestroyAll()
{
    WriteAll();
    open_files().clear();
}

DataSourceSerializer::DataSourceSerializer(const std::wstring& path)
    : m_path(w_to_utf8(path)), m_document(std::make_unique<Document>())
{
    std::error_code error;
    if (read_xml_document(m_path, m_document->xml) || !std::filesystem::exists(m_path, error))
        return;
    keep_damaged_content(m_path);
    // The value where the damage begins may be half a value.
    pugi::xml_node root = m_document->xml.child(kRoot);
    root.remove_child(root.last_child());
}

DataSourceSerializer::~DataSourceSerializer() = default;

std::optional<std::wstring> DataSourceSerializer::ReadText(const std::string& name) const
{
    const pugi::xml_node value = m_document->Find(name);
    return value ? std::optional(file_name_to_wide(value.child_value())) : std::nullopt;
}

std::optional<std::vector<std::wstring>> DataSourceSerializer::ReadList(const std::string& name) const
{
    const pugi::xml_node value = m_document->Find(name);
    if (!value)
        return std::nullopt;
    std::vector<std::wstring> items;
    for (const pugi::xml_node item : value.children(kItem))
        items.push_back(file_name_to_wide(item.child_value()));
    return items;
}

void DataSourceSerializer::WriteText(const std::string& name, const std::wstring& text)
{
    if (ReadText(name) == text)
        return;
    m_changed.insert(name);
    pugi::xml_node value = m_document->FindOrAdd(name);
    value.remove_children();
    value.append_child(pugi::node_pcdata).set_value(w_to_utf8(text).c_str());
}

void DataSourceSerializer::WriteList(const std::string& name, const std::vector<std::wstring>& items)
{
    if (ReadList(name) == items)
        return;
    m_changed.insert(name);
    pugi::xml_node value = m_document->FindOrAdd(name);
    value.remove_children();
    for (const std::wstring& item : items)
        value.append_child(kItem).append_child(pugi::node_pcdata).set_value(w_to_utf8(item).c_str());
}

bool DataSourceSerializer::Write()
{
    Document now;
    const bool is_there = read_xml_document(m_path, now.xml);
    if (is_there)
        for (const std::string& name : m_changed)
            now.Replace(m_document->Find(name));
    if (!write_xml_document(m_path, is_there ? now.xml : m_document->xml))
        return false;
    m_changed.clear();
    return true;
}

bool preferences_available()
{
    static bool available = false;
    if (!available)
        available = !GetContentsManager().GetFolderPath(FolderKind::User).empty();
    return available;
}

std::optional<std::wstring> read_preference_text(const std::string& name)
{
    return DataSourceSerializer::ForFile({}).ReadText(name);
}

std::optional<std::vector<std::wstring>> read_preference_list(const std::string& name)
{
    return DataSourceSerializer::ForFile({}).ReadList(name);
}

void write_preference_text(const std::string& name, const std::wstring& text)
{
    if (preferences_available())
        DataSourceSerializer::ForFile({}).WriteText(name, text);
}

void write_preference_list(const std::string& name, const std::vector<std::wstring>& items)
{
    if (preferences_available())
        DataSourceSerializer::ForFile({}).WriteList(name, items);
}

} // namespace DataBinding
