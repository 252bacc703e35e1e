#include "tavolin/brushes/variant_files.h"

#include "platform/toolbox/memory.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/replace_file.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/content/digest.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tavolin/brushes/variant_xml.h"
#include "tavolin/colour/current_colours.h"

#include <fstream>
#include <sstream>

namespace fs = std::filesystem;

namespace
{

// Digests of the user's definitions, by their path below the brushes folder.
class DefinitionDigests : ResFileScope
{
public:
    DefinitionDigests() : ResFileScope(main_resource_file()) {}

    static bool AreKept() { return main_resource_file() != -1 && feature_enabled("Hashing"); }

    void Store(const fs::path& file, const Fingerprint& digest)
    {
        const std::vector<uint8_t> name = NameOf(file);
        delete_resource(Get1NamedResource(type, name.data()));
        const Handle record = NewHandle(int64_t(digest.size()));
        std::copy(digest.begin(), digest.end(), *record);
        AddResource(record, type, Unique1ID(type), name.data());
        UpdateResFile(CurResFile());
    }

    bool Matches(const fs::path& file)
    {
        const Handle record = Get1NamedResource(type, NameOf(file).data());
        const std::optional<Fingerprint> digest = FileFingerprint::OfPath(to_wide(file));
        return record && *record && digest && GetHandleSize(record) == int64_t(digest->size()) &&
               std::equal(digest->begin(), digest->end(), *record);
    }

private:
    static constexpr OSType type = 'PKEY';

    // The end of a path tells files apart where the whole is too long for a name.
    static std::vector<uint8_t> NameOf(const fs::path& file)
    {
        std::string key = file.lexically_relative(brushes_folder(BrushRoot::User)).string();
        if (key.size() > 255)
            key.erase(0, key.size() - 255);
        std::vector<uint8_t> name(key.size() + 1);
        name[0] = uint8_t(key.size());
        std::copy(key.begin(), key.end(), name.begin() + 1);
        return name;
    }
};

bool is_as_written(const fs::path& file)
{
    return !DefinitionDigests::AreKept() || DefinitionDigests().Matches(file);
}

bool read_definition(const fs::path& path, BrushVariant& variant)
{
    std::ifstream in(path);
    return in && read_brush_variant_xml(variant, in, to_wide(path.stem()));
}

bool write_definition(const fs::path& path, const std::string& bytes)
{
    FileReplacement file(path.string());
    file.Write({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
    if (!file.Finish())
        return false;
    if (DefinitionDigests::AreKept())
        DefinitionDigests().Store(path, FileFingerprint::OfMemory(bytes.data(), bytes.size()));
    return true;
}

bool is_there(const fs::path& path)
{
    std::error_code error;
    return fs::exists(path, error);
}

} // namespace

BrushVariant with_current_colours(BrushVariant variant)
{
    if (variant.pen_control_flags & PenControlFlags::SaveColors) {
        variant.foreground_color = current_colors().main.rgb;
        variant.background_color = current_colors().additional.rgb;
    }
    return variant;
}

bool write_variant_definition(const BrushVariant& variant, const fs::path& path)
{
    std::ostringstream text;
    write_brush_variant_xml(text, with_current_colours(variant));
    return write_definition(path, text.str());
}

bool copy_variant_definition(const fs::path& from, const fs::path& to)
{
    std::ifstream in(from);
    std::ostringstream text;
    return in && text << in.rdbuf() && write_definition(to, text.str());
}

bool read_variant_definition(const BrushName& brush, BrushVariant& variant)
{
    const fs::path shipped = variant_file(brush, VariantFile::Definition, BrushRoot::Program);
    const bool is_shipped = is_there(shipped);
    for (const fs::path& path :
         {custom_variant_xml(brush), variant_file(brush, VariantFile::Definition, BrushRoot::User)}) {
        if (is_there(path) && (!is_shipped || is_as_written(path)) && read_definition(path, variant))
            return true;
    }
    return is_shipped && read_definition(shipped, variant);
}

bool read_default_variant_definition(const BrushName& brush, BrushVariant& variant)
{
    const fs::path path = find_variant_file(brush, VariantFile::Definition);
    return !path.empty() && read_definition(path, variant);
}

bool variant_definition_exists(const BrushName& brush)
{
    return !find_variant_file(brush, VariantFile::Definition).empty();
}

bool variant_is_changed(const BrushName& brush)
{
    return is_there(custom_variant_xml(brush));
}
