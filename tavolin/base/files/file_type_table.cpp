#include "tavolin/base/files/file_type_table.h"

#include "tavolin/base/content/features.h"

#include <algorithm>

namespace
{

constexpr OSType code(const char (&text)[5])
{
    return OSType(uint8_t(text[0])) << 24 | OSType(uint8_t(text[1])) << 16 | OSType(uint8_t(text[2])) << 8 |
           uint8_t(text[3]);
}

constexpr FileTypeEntry rows[] = {
    {code("RIFF"), L"RIF", L"RIFF"},       {code("TIFF"), L"TIF", L"TIFF"},    {code("PNGf"), L"PNG", L""},
    {code("PCX "), L"PCX", L""},           {code("BMP "), L"BMP", L""},        {code("TPIC"), L"TGA", L""},
    {code("GIFf"), L"GIF", L""},           {code("QWPB"), L"BRS", L""},        {code("QWPF"), L"FRS", L"selections"},
    {code("QWPP"), L"PAP", L"papers"},     {code("EPSF"), L"EPS", L"EPSF"},    {code("QWSE"), L"SSK", L""},
    {code("LWFN"), L"PFB", L""},           {code("QWST"), L"SET", L""},        {code("QWBL"), L"BLK", L"looks"},
    {code("TEXT"), L"TXT", L""},           {code("EPSI"), L"EPI", L""},        {code("8BAM"), L"8BA", L""},
    {code("8BEM"), L"8BE", L""},           {code("8BFM"), L"8BF", L""},        {code("8BPI"), L"8BP", L""},
    {code("8EFF"), L"EFF", L""},           {code("8BPS"), L"PSD", L""},        {code("PICD"), L"POR", L"portfolio"},
    {code("PCST"), L"PCS", L"colors"},     {code("QWFS"), L"FRM", L""},        {code("QWGZ"), L"GRD", L"gradients"},
    {code("QWWZ"), L"WEV", L"weaves"},     {code("QWLZ"), L"LIT", L""},        {code("QWIZ"), L"IFC", L""},
    {code("AVI "), L"AVI", L""},           {code("JPEG"), L"JPG", L"JPEG"},    {code("Q4SD"), L"SSD", L"scripts"},
    {code("PYRA"), L"PYR", L""},           {code("ARTF"), L"ART", L""},        {code("PATL"), L"PTL", L"patterns"},
    {code("NOZL"), L"NZL", L"nozzles"},    {code("rsrc"), L"RSR", L""},        {code("ART5"), L"AI", L""},
    {code("ARPI"), L"ARP", L""},           {code("PALF"), L"PAL", L""},        {code("HTML"), L"HTM", L"HTML"},
    {code("MooV"), L"MOV", L""},           {code("prof"), L"ICC", L""},        {code("prf2"), L"ICP", L""},
    {code("prf3"), L"ICM", L""},           {code("prf4"), L"CC", L""},         {code("MSWT"), L"MSW", L""},
    {code("SCRT"), L"MXS", L""},           {code("PPRE"), L"PRE", L"presets"}, {code("DIVO"), L"PKS", L""},
    {code("ZEM "), L"ZEMIMAGE", L""},      {code("PWS "), L"PWS", L""},        {code("PICT"), L"PCT", L""},
    {code("SKTP"), L"SKTP", L"sketchpad"}, {code("MDKS"), L"DKS", L""},
};

struct DocumentType {
    file_type_id id;
    OSType code;
    const char* feature;
    const char* extension;
    bool offered; // by the file dialogs
};

constexpr DocumentType documents[] = {
    {file_type_id::riff, code("RIFF"), "ft_RIFF", ".rif", true},
    {file_type_id::tiff, code("TIFF"), "ft_TIFF", ".tif", true},
    {file_type_id::png, code("PNGf"), "ft_PNG", ".png", true},
    {file_type_id::photoshop, code("8BPS"), "ft_PhotoShop", ".psd", true},
    {file_type_id::bmp, code("BMP "), "ft_BMP", ".bmp", true},
    {file_type_id::pcx, code("PCX "), "ft_PCX", ".pcx", true},
    {file_type_id::targa, code("TPIC"), "ft_Targa", ".tga", true},
    {file_type_id::gif, code("GIFf"), "ft_GIF", ".gif", true},
    {file_type_id::jpeg, code("JPEG"), "ft_JPEG", ".jpg", true},
    {file_type_id::eps, code("EPSF"), "ft_EPS", ".eps", true},
    {file_type_id::pict, code("PICT"), "ft_PICT", ".pct", false},
    {file_type_id::zem, code("ZEM "), "ft_ZEM", ".zem", false},
};

const DocumentType* find_document_type(file_type_id format)
{
    const auto* found = std::ranges::find(documents, format, &DocumentType::id);
    return found == std::end(documents) ? nullptr : found;
}

// What follows the last dot of the last part of a path. A dot at either end of the name does not count.
TNxStringUTF8 extension_of(const TNxStringUTF8& path)
{
    const std::wstring name = path.GetFileNameFromPathName();
    const size_t dot = name.rfind(L'.');
    if (name.size() <= 2 || dot == std::wstring::npos || dot == 0 || dot + 1 == name.size())
        return {};
    return name.substr(dot + 1);
}

} // namespace

std::span<const FileTypeEntry> file_type_table()
{
    return rows;
}

OSType type_of_file_name(const TNxStringUTF8& name)
{
    const TNxStringUTF8 extension = extension_of(name);
    if (extension.Length() == 0)
        return 0;
    for (const FileTypeEntry& row : rows)
        if (extension.IsEqualNotCaseSensitive(row.extension) || extension.IsEqualNotCaseSensitive(row.second))
            return row.code;
    return 0;
}

bool set_type_from_extension(const TNxStringUTF8& name, OSType& type)
{
    if (std::ranges::find(rows, type, &FileTypeEntry::code) != std::end(rows))
        return false;
    const OSType told = type_of_file_name(name);
    if (told)
        type = told;
    return told;
}

file_type_id file_format_from_ostype(OSType type)
{
    const auto* found = std::ranges::find(documents, type, &DocumentType::code);
    return found == std::end(documents) ? file_type_id::unknown : found->id;
}

OSType ostype_of_file_format(file_type_id format)
{
    const DocumentType* type = find_document_type(format);
    return type ? type->code : 0;
}

const char* file_format_extension(file_type_id format)
{
    const DocumentType* type = find_document_type(format);
    return type ? type->extension : "";
}

bool file_type_enabled(file_type_id format)
{
    const DocumentType* type = find_document_type(format);
    return type && feature_enabled(type->feature);
}

std::vector<EnabledFileType> enabled_file_types()
{
    std::vector<EnabledFileType> enabled;
    for (const DocumentType& type : documents)
        if (type.offered && feature_enabled(type.feature))
            enabled.push_back({type.code, type.id});
    return enabled;
}
