#pragma once

#include <pugixml.hpp>
#include <string>

namespace DataBinding
{

// Everything in the file, white space in values too. False when it is missing or damaged; what stands before the
// damage is in the document.
bool read_xml_document(const std::string& path, pugi::xml_document& document);

// For a damaged file that is about to be replaced: it stays under a second name.
void keep_damaged_file(const std::string& path);

// Beside the file, then a rename.
bool write_xml_document(const std::string& path, const pugi::xml_document& document);

} // namespace DataBinding
