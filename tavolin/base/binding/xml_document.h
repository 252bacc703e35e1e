#pragma once

#include <pugixml.hpp>
#include <string>

namespace DataBinding
{

// Everything in the file, white space in values too. False when it is missing or damaged; what stands before the
// damage is in the document.
bool read_xml_document(const std::string& path, pugi::xml_document& document);

// Beside the file, then a rename.
bool write_xml_document(const std::string& path, const pugi::xml_document& document);

} // namespace DataBinding
