#include "tavolin/brushes/variant_xml.h"

#include "bristlon/host/brush_kinds.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/texts/xml_place.h"
#include "tavolin/brushes/brush_file_messages.h"
#include "tavolin/brushes/variant_fields.h"

#include <istream>
#include <ostream>

namespace
{

constexpr char root_name[] = "daubery-brush-definition";

std::string escaped(const std::string& text)
{
    std::string result;
    const std::wstring characters = utf8_to_wide(text);
    for (const wchar_t character : characters) {
        const bool plain = character >= 32 && character < 127 && character != L'"' && character != L'&' &&
                           character != L'<' && character != L'>';
        result += plain ? std::string(1, char(character)) : "&#" + std::to_string(uint32_t(character)) + ";";
    }
    return result;
}

// Blocks of plug-ins that the variant does not use.
BrushVariant without_unused_plugins(BrushVariant variant)
{
    const bool classic = is_classic_dab(variant.dab_type);
    if (!classic || !(variant.pen_control_flags & PenControlFlags::PluginFloater)) {
        variant.pf_identifier.clear();
        variant.pf_res_type = 0;
        variant.pf_private_data = {};
    }
    if (!classic || !(variant.pen_control_flags & PenControlFlags::PluginBrush)) {
        variant.identifier.clear();
        variant.res_type = 0;
        variant.private_data = {};
    }
    return variant;
}

void show_xml_error(VariantXmlError error, XML_Parser parser, const std::wstring& source)
{
    constexpr int16_t variant_messages = 502;
    const XmlPlace at = xml_place(parser);
    const BrushFilePlace place = {source, int(at.line), int(at.column)};
    show_brush_file_error(place, variant_messages, int16_t(error), int(XML_GetErrorCode(parser)));
}

} // namespace

void write_brush_variant_xml(std::ostream& out, const BrushVariant& original, bool inside_another)
{
    const BrushVariant variant = without_unused_plugins(original);
    if (!inside_another)
        out << "<?xml version=\"1.0\"?>\n";
    out << "<!-- Daubery 10 Brush Definition -->\n<" << root_name << ">\n";
    for (size_t section = 0; section < variant_section_names().size(); ++section) {
        std::string attributes;
        for (const VariantField& field : variant_fields()) {
            if (field.section == int(section) && field.write)
                attributes += std::string("\n\t\t") + field.name + "=\"" + escaped(field.write(variant)) + "\"";
        }
        const char* const name = variant_section_names()[section];
        if (!attributes.empty())
            out << "\t<" << name << attributes << ">\n\t</" << name << ">\n";
    }
    out << "</" << root_name << ">\n";
}

void take_variant_changes(BrushVariant& variant, const BrushVariant& before, const BrushVariant& now)
{
    for (const VariantField& field : variant_fields()) {
        if (!field.write)
            continue;
        const std::string value = field.write(now);
        if (value != field.write(before))
            field.read(variant, value);
    }
}

void BrushVariantXmlReader::Fail(VariantXmlError what)
{
    if (m_error == VariantXmlError::None)
        m_error = what;
}

void BrushVariantXmlReader::StartElement(const char* name, const char* const* attributes)
{
    const auto& sections = variant_section_names();
    if (m_skipped > 0 || m_depth == 2) {
        ++m_skipped;
        return;
    }
    if (m_depth == 0) {
        if (std::string_view(name) == root_name)
            m_depth = 1;
        else
            ++m_skipped;
        return;
    }
    const auto found = std::find(sections.begin(), sections.end(), std::string_view(name));
    if (found == sections.end()) {
        ++m_skipped;
        return;
    }
    m_depth = 2;
    m_section_seen = true;
    for (; *attributes; attributes += 2)
        ReadAttribute(int(found - sections.begin()), attributes[0], attributes[1]);
}

void BrushVariantXmlReader::EndElement()
{
    if (m_skipped > 0)
        --m_skipped;
    else
        --m_depth;
}

void BrushVariantXmlReader::ReadAttribute(int section, const std::string& name, const std::string& value)
{
    constexpr int last_numbered_section = 10;
    const std::vector<VariantField>& fields = variant_fields();
    const auto field = std::find_if(fields.begin(), fields.end(),
                                    [&](const auto& other) { return other.section == section && name == other.name; });
    if (field == fields.end()) {
        Fail(VariantXmlError(int(VariantXmlError::UnknownAttribute) + std::min(section, last_numbered_section)));
        return;
    }
    m_seen.set(size_t(field - fields.begin()));
    const VariantXmlError result = field->read(m_variant, value);
    if (result != VariantXmlError::None)
        Fail(result);
}

bool BrushVariantXmlReader::FillMissing()
{
    const std::vector<VariantField>& fields = variant_fields();
    for (size_t i = 0; i < fields.size(); ++i) {
        if (m_seen[i])
            continue;
        if (!fields[i].set_missing)
            return false;
        fields[i].set_missing(m_variant);
    }
    return true;
}

bool BrushVariantXmlReader::Finish(BrushVariant& result)
{
    constexpr int first_version_with_bearing = 8;
    if (!m_section_seen)
        Fail(VariantXmlError::NoSection);
    if (m_error != VariantXmlError::None)
        return false;
    if (!FillMissing()) {
        Fail(VariantXmlError::AttributeMissing);
        return false;
    }
    // Flat brushes used to follow the pen's bearing without saying so.
    if (m_variant.version_number < first_version_with_bearing && is_flat_dab(m_variant.dab_type) &&
        m_variant.angle_animator == ExpressionSource::None)
        m_variant.angle_animator = ExpressionSource::Bearing;
    result = m_variant;
    return true;
}

bool read_brush_variant_xml(BrushVariant& variant, std::istream& in, const std::wstring& source)
{
    // Definitions do not name their encoding, which has always been this one.
    const std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> parser(XML_ParserCreate("ISO-8859-1"),
                                                                              XML_ParserFree);
    BrushVariantXmlReader reader;
    XML_SetUserData(parser.get(), &reader);
    XML_SetElementHandler(
        parser.get(),
        [](void* data, const char* name, const char** attributes) {
            static_cast<BrushVariantXmlReader*>(data)->StartElement(name, attributes);
        },
        [](void* data, const char*) { static_cast<BrushVariantXmlReader*>(data)->EndElement(); });

    char block[4096];
    do {
        in.read(block, sizeof block);
        if (XML_Parse(parser.get(), block, int(in.gcount()), !in) == XML_STATUS_ERROR) {
            show_xml_error(VariantXmlError::NotWellFormed, parser.get(), source);
            return false;
        }
    } while (in);
    if (reader.Finish(variant))
        return true;
    show_xml_error(reader.Error(), parser.get(), source);
    return false;
}
