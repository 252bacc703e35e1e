#include "tavolin/base/binding/xml_document.h"

#include "platform/toolbox/replace_file.h"

#include <fstream>
#include <iterator>
#include <sstream>
#include <string>

namespace DataBinding
{
namespace
{

std::string content_of(const std::string& path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

} // namespace

bool read_xml_document(const std::string& path, pugi::xml_document& document)
{
    constexpr unsigned kEverything = (pugi::parse_full | pugi::parse_ws_pcdata_single) & ~pugi::parse_eol;
    return bool(document.load_file(path.c_str(), kEverything));
}

bool write_xml_document(const std::string& path, const pugi::xml_document& document)
{
    std::ostringstream text;
    document.save(text);
    const std::string bytes = text.str();
    if (bytes == content_of(path)) // settings are kept often, and seldom differ
        return true;
    FileReplacement file(path);
    file.Write({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
    return file.Finish();
}

} // namespace DataBinding
