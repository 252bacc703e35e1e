#include "tavolin/base/binding/xml_document.h"

#include "platform/toolbox/replace_file.h"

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

bool write_xml_document(const std::string& path, const pugi::xml_document& document)
{
    FileWriter writer(path);
    document.save(writer);
    return writer.file.Finish();
}

} // namespace DataBinding
