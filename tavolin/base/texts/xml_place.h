#pragma once

#include <cstdint>
#include <expat.h>

struct XmlPlace {
    uint64_t line, column;
};

// Where a parser stands in its text. The functions that tell it have other names since 2.9.
inline XmlPlace xml_place(XML_Parser parser)
{
#if XML_MAJOR_VERSION > 2 || XML_MINOR_VERSION >= 9
    return {XML_GetCurrentLineNumber64(parser), XML_GetCurrentColumnNumber64(parser)};
#else
    return {XML_GetCurrentLineNumber(parser), XML_GetCurrentColumnNumber(parser)};
#endif
}
