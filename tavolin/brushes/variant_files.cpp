#include "tavolin/brushes/variant_files.h"

#include "platform/toolbox/paths.h"
#include "platform/toolbox/replace_file.h"
#include "tavolin/brushes/variant_xml.h"
#include "tavolin/colour/current_colours.h"

#include <fstream>
#include <sstream>

namespace fs = std::filesystem;

namespace
{

bool read_definition(const fs::path& path, BrushVariant& variant)
{
    std::ifstream in(path);
    return in && read_brush_variant_xml(variant, in, to_wide(path.stem()));
}

} // namespace

bool write_brush_file(const fs::path& path, const std::string& bytes)
{
    FileReplacement file(path.string());
    file.Write({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
    return file.Finish();
}

BrushVariant with_current_colours(BrushVariant variant)
{
    if (variant.pen_control_flags & PenControlFlags::SaveColors) {
        variant.foreground_color = current_colors().main.chosen;
        variant.background_color = current_colors().additional.chosen;
    }
    return variant;
}

bool write_variant_definition(const BrushVariant& variant, const fs::path& path)
{
    std::ostringstream text;
    write_brush_variant_xml(text, with_current_colours(variant));
    return write_brush_file(path, text.str());
}

bool copy_variant_definition(const fs::path& from, const fs::path& to)
{
    std::ifstream in(from);
    std::ostringstream text;
    return in && text << in.rdbuf() && write_brush_file(to, text.str());
}

bool store_variant_definition(const std::string& text, const fs::path& to)
{
    std::istringstream in(text);
    BrushVariant variant;
    return read_brush_variant_xml(variant, in, to_wide(to.stem())) && write_brush_file(to, text);
}

bool read_variant_definition(const BrushName& brush, BrushVariant& variant)
{
    for (const fs::path& path :
         {custom_variant_xml(brush), variant_file(brush, VariantFile::Definition, BrushRoot::User)}) {
        if (is_there(path) && read_definition(path, variant))
            return true;
    }
    return read_definition(variant_file(brush, VariantFile::Definition, BrushRoot::Program), variant);
}

bool read_default_variant_definition(const BrushName& brush, BrushVariant& variant)
{
    const fs::path path = find_variant_file(brush, VariantFile::Definition);
    return !path.empty() && read_definition(path, variant);
}

bool read_replaced_variant_definition(const BrushName& brush, BrushVariant& variant)
{
    const fs::path shipped = variant_file(brush, VariantFile::Definition, BrushRoot::Program);
    return is_there(variant_file(brush, VariantFile::Definition, BrushRoot::User)) && is_there(shipped) &&
           read_definition(shipped, variant);
}

bool variant_definition_exists(const BrushName& brush)
{
    return !find_variant_file(brush, VariantFile::Definition).empty();
}

bool variant_is_changed(const BrushName& brush)
{
    return is_there(custom_variant_xml(brush));
}
