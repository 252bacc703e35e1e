#include "tavolin/base/binding/preset_file.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/base/binding/xml_document.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/content/damaged_contents.h"

#include <filesystem>

namespace DataBinding
{

namespace
{

constexpr char root_name[] = "preset-control";
constexpr char id_name[] = "ID";
constexpr char preset_name[] = "preset";
constexpr char value_name[] = "datasource";
constexpr char name_name[] = "name";

} // namespace

// Names are compared, never made part of a path: they may hold any character.
struct PresetFile::Document {
    pugi::xml_node Find(const std::wstring& preset) const
    {
        return xml.child(root_name).find_child_by_attribute(preset_name, name_name, w_to_utf8(preset).c_str());
    }
    static pugi::xml_node FindOrAdd(pugi::xml_node parent, const char* element, const std::string& name)
    {
        if (const pugi::xml_node found = parent.find_child_by_attribute(element, name_name, name.c_str()))
            return found;
        pugi::xml_node added = parent.append_child(element);
        added.append_attribute(name_name).set_value(name.c_str());
        return added;
    }

    pugi::xml_document xml;
};

PresetFile& PresetFile::ForGroup(const std::string& group)
{
    static std::map<std::string, std::unique_ptr<PresetFile>> files;
    const std::wstring folder = ContentsManager::GetContentName(ContentName::PresetFolder) + L'/';
    const std::wstring name = folder + utf8_to_w(group) + L".xml";
    const std::string path = w_to_utf8(GetContentsManager().GetFolderPath(FolderKind::User) + name);
    std::unique_ptr<PresetFile>& file = files[path];
    if (!file)
        file = std::make_unique<PresetFile>(path, w_to_utf8(find_shipped_file(name)), group);
    return *file;
}

PresetFile::PresetFile(const std::string& path, const std::string& shipped_path, const std::string& group)
    : m_path(path), m_document(std::make_unique<Document>())
{
    pugi::xml_document& xml = m_document->xml;
    std::error_code error;
    bool damaged = false;
    if (std::filesystem::exists(path, error))
        damaged = !read_xml_document(path, xml);
    else if (!shipped_path.empty())
        read_xml_document(shipped_path, xml);
    if (damaged)
        keep_damaged_content(path);
    pugi::xml_node root = xml.child(root_name);
    if (!root)
        root = xml.append_child(root_name);
    if (damaged)
        root.remove_child(root.last_child()); // where the damage begins may be half a preset
    if (!root.attribute(id_name))
        root.append_attribute(id_name).set_value(group.c_str());
    m_control_id = root.attribute(id_name).value();
}

PresetFile::~PresetFile() = default;

bool PresetFile::Write()
{
    std::error_code error;
    std::filesystem::create_directories(std::filesystem::path(m_path).parent_path(), error);
    return write_xml_document(m_path, m_document->xml);
}

std::vector<std::wstring> PresetFile::GetPresetNames() const
{
    std::vector<std::wstring> names;
    for (const pugi::xml_node preset : m_document->xml.child(root_name).children(preset_name))
        names.push_back(utf8_to_w(preset.attribute(name_name).value()));
    return names;
}

std::optional<PresetFile::Values> PresetFile::ReadPreset(const std::wstring& name) const
{
    const pugi::xml_node preset = m_document->Find(name);
    if (!preset)
        return std::nullopt;
    Values values;
    for (const pugi::xml_node value : preset.children(value_name))
        values[value.attribute(name_name).value()] = utf8_to_w(value.child_value());
    return values;
}

bool PresetFile::StorePreset(const std::wstring& name, const Values& values)
{
    const pugi::xml_node preset = Document::FindOrAdd(m_document->xml.child(root_name), preset_name, w_to_utf8(name));
    for (const auto& [source, text] : values) {
        pugi::xml_node value = Document::FindOrAdd(preset, value_name, source);
        value.remove_children();
        value.append_child(pugi::node_pcdata).set_value(w_to_utf8(text).c_str());
    }
    return Write();
}

bool PresetFile::RemovePreset(const std::wstring& name)
{
    return m_document->xml.child(root_name).remove_child(m_document->Find(name)) && Write();
}

} // namespace DataBinding
