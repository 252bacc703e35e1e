#include "ostro/exchange/schema_check.h"

#include "ostro/util/utilities.h"
#include "platform/toolbox/paths.h"

#include <cstdarg>
#include <cstdio>
#include <libxml/parser.h>
#include <libxml/xmlschemas.h>
#include <memory>

namespace
{

void keep_first_error(void* data, const char* format, ...)
{
    std::string& text = *static_cast<std::string*>(data);
    if (!text.empty())
        return;
    char line[1000];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(line, sizeof line, format, arguments);
    va_end(arguments);
    text = line;
}

template <class Type, class Free>
auto owned(Type* pointer, Free free)
{
    return std::unique_ptr<Type, Free>(pointer, free);
}

} // namespace

bool IsSchemaValidationEnabled(const std::wstring& product_key)
{
    return ReadString(HKEY_LOCAL_MACHINE, product_key, L"ValidateSchema").starts_with(L"Enabled");
}

std::wstring GetSchemaLocation(const std::wstring& product_key, SchemaKind kind, const std::wstring& data_folder)
{
    const bool response = kind == SchemaKind::response;
    const std::wstring location =
        ReadString(HKEY_LOCAL_MACHINE, product_key, response ? L"SchemaLocation" : L"WorkflowSchemaLocation");
    return location.empty() ? data_folder + (response ? L"messageserverresponsev3.xsd" : L"workflowdef.xsd") : location;
}

bool IsVersion3Response(const std::string& file)
{
    pugi::xml_document document;
    if (!LoadXmlFile(document, to_wide(file)))
        return false;
    const pugi::xml_node multipart = document.child("multipart");
    const pugi::xml_node messages = multipart.find_child_by_attribute("response", "type", "messages");
    const pugi::xml_node preload = multipart.find_child_by_attribute("response", "type", "preload_messages");
    return GetAttributeText(messages.attribute("version") ? messages : preload, "version") == "3";
}

MsgResult ValidateXml(const std::string& file, const std::wstring& schema_file)
{
    std::string error;
    const std::string location = wide_to_utf8(schema_file);
    const auto schema_parser =
        owned(FileExists(schema_file) ? xmlSchemaNewParserCtxt(location.c_str()) : nullptr, xmlSchemaFreeParserCtxt);
    if (schema_parser) {
        xmlSetExternalEntityLoader(xmlNoNetExternalEntityLoader);
        xmlSchemaSetParserErrors(schema_parser.get(), keep_first_error, keep_first_error, &error);
    }
    const auto schema = owned(schema_parser ? xmlSchemaParse(schema_parser.get()) : nullptr, xmlSchemaFree);
    if (!schema)
        return {MsgResult::invalid_xml, L"could not add schema file to XMLSchemaCache60"};
    const auto document = owned(
        xmlReadFile(file.c_str(), nullptr, XML_PARSE_NONET | XML_PARSE_NOERROR | XML_PARSE_NOWARNING), xmlFreeDoc);
    const auto check = owned(xmlSchemaNewValidCtxt(schema.get()), xmlSchemaFreeValidCtxt);
    if (!document || !check)
        return {MsgResult::invalid_xml, L"Error code:  1 \nReason: the file is no XML"};
    xmlSchemaSetValidErrors(check.get(), keep_first_error, keep_first_error, &error);
    if (const int code = xmlSchemaValidateDoc(check.get(), document.get()))
        return {MsgResult::invalid_xml,
                L"Error code:  " + std::to_wstring(code) + L" \nReason: " + utf8_to_wide(error)};
    return {};
}
