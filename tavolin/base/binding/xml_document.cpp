#include "tavolin/base/binding/xml_document.h"

#include "platform/toolbox/replace_file.h"

#include <filesystem>

namespace DataBinding
{
namespace
{

struct FileWriter : pugi::xml_writer {
    explicit FileWriter(const std::string& path) : file(path) {}
    void write(const void* data, size_t size) override { file.Write({static_cast<const uint8_t*>(data), size}); }

    FileReplacement file;
};

} // namespace

bool read_xml_document(const std::string& path, pugi::xml_document& document)
{
    constexpr unsigned kEverything = (pugi::parse_full | pugi::parse_ws_pcdata_single) & ~pugi::parse_eol;
    return bool(document.load_file(path.c_str(), kEverything));
}

// The first name stays until the new file takes its place, which may fail.
void keep_damaged_file(const std::string& path)
{
    const std::string aside = path + ".damaged";
    std::error_code error;
    std::filesystem::remove(aside, error);
    std::filesystem::create_hard_link(std::filesystem::canonical(path, error), aside, error);
    if (error)
        std::filesystem::rename(path, aside, error);
}

bool write_xml_document(const std::string& path, const pugi::xml_document& document)
{
    FileWriter writer(path);
    document.save(writer);
    return writer.file.Finish();
}

} // namespace DataBinding
