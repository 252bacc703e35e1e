#include "tavolin/brushes/brush_folders.h"

#include "nxcore/strings/characters.h"
#include "nxcore/strings/wide_string.h"
#include "platform/drawing/bitmap_size.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/replace_file.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/texts/xml_tree.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/code_page.h"
#include "tavolin/brushes/library_names.h"

namespace fs = std::filesystem;

namespace
{

constexpr size_t longest_variant_name = 127; // category data holds two letters for each byte
constexpr char custom_prefix[] = "c_";
constexpr char category_data_name[] = "CategoryData.xml";

const char* extension_of(VariantFile file)
{
    switch (file) {
    case VariantFile::Definition:
        return ".xml";
    case VariantFile::DabPreview:
        return ".nib";
    case VariantFile::StrokePreview:
        return ".stk";
    case VariantFile::CapturedDab:
        return ".jpg";
    }
    return "";
}

fs::path custom_file(const BrushName& brush, VariantFile file)
{
    return category_folder(brush.library, brush.category, BrushRoot::User) /
           (custom_prefix + brush.variant + extension_of(file));
}

std::vector<fs::path> entries_of(const fs::path& folder)
{
    std::vector<fs::path> entries;
    std::error_code error;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder, error))
        entries.push_back(entry.path());
    std::sort(entries.begin(), entries.end());
    return entries;
}

bool is_folder(const fs::path& path)
{
    std::error_code error;
    return fs::is_directory(path, error) && !path.filename().string().starts_with('.');
}

bool is_definition(const fs::path& path)
{
    const std::string name = path.filename().string();
    return path.extension() == ".xml" && !name.starts_with(custom_prefix) && !name.starts_with('.') &&
           name != category_data_name && !is_folder(path);
}

// Lists of categories have room for icons of one size. Those of another are left out, with a message for each file.
bool is_category_icon(const fs::path& file)
{
    constexpr int side = 30;
    constexpr int16_t wrong_size = 630;
    static std::map<fs::path, std::pair<fs::file_time_type, bool>> known;
    std::error_code error;
    const fs::file_time_type written = fs::last_write_time(file, error);
    if (error)
        return false;
    const auto found = known.find(file);
    if (found != known.end() && found->second.first == written)
        return found->second.second;
    const std::vector<uint8_t> bytes = read_bitmap_file(to_wide(file));
    const std::unique_ptr<NativeBitmap> icon = decode_bitmap(bytes, most_icon_pixels);
    const bool fits = icon && icon->Width() == side && icon->Height() == side;
    known[file] = {written, fits};
    if (!fits && (icon || encoded_pixel_count(bytes) > most_icon_pixels))
        show_alert_message(wrong_size);
    return fits;
}

void add_new(std::vector<std::string>& names, const std::string& name)
{
    if (std::find(names.begin(), names.end(), name) == names.end())
        names.push_back(name);
}

void replace_separators(std::string& name)
{
    std::replace_if(
        name.begin(), name.end(), [](char c) { return c == '/' || c == '\\' || c == 0; }, '-');
}

bool can_be_listed(const std::string& name)
{
    return !name.empty() && !name.starts_with('.');
}

// Each byte as two letters, "a" to "p": names survive any parser.
std::string letter_pairs(const std::string& name)
{
    std::string letters;
    for (const char character : to_code_page_or_utf8(name)) {
        letters += char('a' + (uint8_t(character) >> 4));
        letters += char('a' + (uint8_t(character) & 15));
    }
    return letters;
}

std::string from_letter_pairs(const std::string& letters)
{
    std::string bytes;
    for (size_t i = 0; i + 1 < letters.size(); i += 2)
        bytes += char((letters[i] - 'a') * 16 + (letters[i + 1] - 'a'));
    return code_page_or_utf8(bytes);
}

} // namespace

fs::path brushes_folder(BrushRoot root)
{
    const FolderKind kind = root == BrushRoot::Program ? FolderKind::Shipped : FolderKind::User;
    return to_path(GetContentsManager().GetFolderPath(kind) +
                   ContentsManager::GetContentName(ContentName::BrushesFolder));
}

fs::path library_folder(const std::string& library, BrushRoot root)
{
    return brushes_folder(root) / library;
}

fs::path category_folder(const std::string& library, const std::string& category, BrushRoot root)
{
    return library_folder(library, root) / category;
}

fs::path category_icon_file(const std::string& library, const std::string& category, BrushRoot root)
{
    return library_folder(library, root) / (category + ".jpg");
}

fs::path variant_file(const BrushName& brush, VariantFile file, BrushRoot root)
{
    return category_folder(brush.library, brush.category, root) / (brush.variant + extension_of(file));
}

fs::path custom_variant_xml(const BrushName& brush)
{
    return custom_file(brush, VariantFile::Definition);
}

fs::path custom_captured_dab(const BrushName& brush)
{
    return custom_file(brush, VariantFile::CapturedDab);
}

bool is_there(const fs::path& path)
{
    std::error_code error;
    return fs::exists(path, error);
}

fs::path find_variant_file(const BrushName& brush, VariantFile file)
{
    for (const BrushRoot root : {BrushRoot::User, BrushRoot::Program}) {
        const fs::path path = variant_file(brush, file, root);
        if (is_there(path))
            return path;
    }
    return {};
}

std::string library_folder_name(std::string library)
{
    replace_separators(library);
    if (!can_be_listed(library))
        return {};
    const size_t dot = library.rfind('.');
    if (dot != std::string::npos)
        library.replace(dot, std::string::npos, " Brushes");
    return std::string(cut_to_bytes(library, longest_library_name));
}

std::string find_library_folder(const std::string& library)
{
    std::string name = library;
    replace_separators(name);
    if (can_be_listed(name) && name.size() <= longest_library_name &&
        (is_folder(library_folder(name, BrushRoot::User)) || is_folder(library_folder(name, BrushRoot::Program))))
        return name;
    return library_folder_name(std::move(name));
}

std::string brush_file_name(std::string name)
{
    replace_separators(name);
    const bool taken = name.starts_with(custom_prefix) || name == "CategoryData";
    return !can_be_listed(name) || taken || name.size() > longest_variant_name ? std::string() : name;
}

std::vector<std::string> list_brush_libraries()
{
    std::vector<std::string> names;
    for (const BrushRoot root : {BrushRoot::User, BrushRoot::Program}) {
        for (const fs::path& entry : entries_of(brushes_folder(root))) {
            if (is_folder(entry) && entry.filename().string().size() <= longest_library_name)
                add_new(names, entry.filename().string());
        }
    }
    return names;
}

std::vector<std::string> list_brush_categories(const std::string& library)
{
    std::vector<std::string> names;
    for (const BrushRoot root : {BrushRoot::User, BrushRoot::Program}) {
        for (const fs::path& entry : entries_of(library_folder(library, root))) {
            const std::string name = entry.filename().string();
            if (is_folder(entry) && is_category_icon(category_icon_file(library, name, root)))
                add_new(names, name);
        }
    }
    std::sort(names.begin(), names.end());
    return names;
}

std::vector<std::string> list_brush_variants(const std::string& library, const std::string& category)
{
    std::vector<std::string> names;
    for (const BrushRoot root : {BrushRoot::User, BrushRoot::Program}) {
        for (const fs::path& entry : entries_of(category_folder(library, category, root))) {
            if (is_definition(entry))
                add_new(names, entry.stem().string());
        }
    }
    std::sort(names.begin(), names.end());
    return names;
}

bool category_has_variants(const fs::path& folder)
{
    const std::vector<fs::path> entries = entries_of(folder);
    return std::any_of(entries.begin(), entries.end(), is_definition);
}

bool mirror_category_folders(const std::string& library)
{
    bool all_made = true;
    for (const fs::path& entry : entries_of(library_folder(library, BrushRoot::Program))) {
        std::error_code error;
        if (is_folder(entry))
            fs::create_directories(category_folder(library, entry.filename().string(), BrushRoot::User), error);
        all_made &= !error;
    }
    return all_made;
}

void restore_category_files(const fs::path& folder, bool previews)
{
    for (const fs::path& entry : entries_of(folder)) {
        const bool changed_copy = (entry.extension() == ".xml" || entry.extension() == ".jpg") &&
                                  entry.filename().string().starts_with(custom_prefix);
        const bool preview = entry.extension() == ".nib" || entry.extension() == ".stk";
        std::error_code error;
        if (!is_folder(entry) && (changed_copy || (previews && preview)))
            fs::remove(entry, error);
    }
}

bool write_category_data(const std::string& library, const std::string& category, const std::string& variant)
{
    return write_category_data(category_folder(library, category, BrushRoot::User), variant);
}

bool write_category_data(const fs::path& category, const std::string& variant)
{
    const std::string text = "<?xml version=\"1.0\"?>\n"
                             "<!-- Daubery 9 Brush Category Data -->\n"
                             "<daubery-brush-category-data>\n"
                             "\t<status-parameters\n"
                             "\t\tcurrent-variant=\"" +
                             letter_pairs(variant) +
                             "\">\n"
                             "\t</status-parameters>\n"
                             "</daubery-brush-category-data>\n";
    FileReplacement file((category / category_data_name).string());
    file.Write({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    return file.Finish();
}

std::string read_category_data(const std::string& library, const std::string& category)
{
    for (const BrushRoot root : {BrushRoot::User, BrushRoot::Program}) {
        XmlTreeReader reader;
        if (!reader.Load((category_folder(library, category, root) / category_data_name).string()) || !reader.Root() ||
            reader.Root()->name != "daubery-brush-category-data")
            continue;
        if (const XmlElement* const status = reader.Root()->FirstChildNamed("status-parameters"))
            return from_letter_pairs(status->Attribute("current-variant"));
    }
    return {};
}
