#include "tavolin/brushes/old_libraries.h"

#include "nxcore/strings/characters.h"
#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/resources.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/files/file_dialogs.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tavolin/brushes/brush_images.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/library_names.h"
#include "tavolin/brushes/old_variants.h"
#include "tavolin/brushes/variant_files.h"

#include <algorithm>

namespace fs = std::filesystem;

namespace
{

constexpr int category_icon_side = 30;
constexpr OSType variant_type = 'QWVG', changed_variant_type = 'BCVG', dab_type = 'PPIC', icon_type = 'QWBI';

struct NamedRecord {
    int16_t id;
    std::string name;
    std::vector<uint8_t> bytes;
};

// Of the current resource file.
std::vector<NamedRecord> records_of(OSType type)
{
    std::vector<NamedRecord> records;
    for (int16_t i = 1; i <= CountResources(type); ++i) {
        const Handle record = Get1IndResource(type, i);
        if (!record || !*record)
            continue;
        uint8_t name[256] = {0};
        NamedRecord& read = records.emplace_back();
        GetResInfo(record, &read.id, nullptr, name);
        read.name = wide_to_utf8(pascal_to_wide(name));
        read.bytes.assign(*record, *record + GetHandleSize(record));
        ReleaseResource(record);
    }
    return records;
}

const NamedRecord* with_id(const std::vector<NamedRecord>& records, int16_t id)
{
    const auto found = std::ranges::find(records, id, &NamedRecord::id);
    return found == records.end() ? nullptr : &*found;
}

// As names of files; they may be longer than brushes have them.
std::string cleaned(const std::string& name)
{
    constexpr size_t longest = 55;
    const std::wstring wide = utf8_to_w(name).substr(0, longest);
    return brush_file_name(w_to_utf8(wide));
}

std::string free_library_name(const std::wstring& path)
{
    std::string wanted = library_folder_name(to_path(path).filename().string());
    if (wanted.empty()) // a hidden file
        wanted = wide_to_utf8(ContentsManager::GetContentName(ContentName::BrushesFolder));
    std::string name = wanted;
    std::error_code error;
    for (int number = 1; fs::exists(library_folder(name, BrushRoot::User), error); ++number) {
        const std::string ending = " " + std::to_string(number);
        name = std::string(cut_to_bytes(wanted, longest_library_name - ending.size())) + ending;
    }
    return name;
}

// Its size and 16 bytes, then grey values.
BrushImage dab_of(std::span<const uint8_t> record)
{
    constexpr size_t head = 20;
    if (record.size() < head)
        return {};
    BrushImage image = {get_native<int16_t>(record, 2), get_native<int16_t>(record, 0), {}};
    if (image.width <= 0 || image.height <= 0 || size_t(image.width) * size_t(image.height) > record.size() - head)
        return {};
    for (const uint8_t grey : record.subspan(head, size_t(image.width) * size_t(image.height)))
        image.pixels.push_back(grey * 0x010101u);
    return image;
}

// Its bounds, then colours.
BrushImage icon_of(std::span<const uint8_t> record)
{
    constexpr size_t head = 8;
    if (record.size() < head)
        return {};
    const auto side = [&](size_t from, size_t to) {
        return get_native<int16_t>(record, to) - get_native<int16_t>(record, from);
    };
    BrushImage image = {side(2, 6), side(0, 4), {}};
    if (image.width != category_icon_side || image.height != category_icon_side ||
        record.size() - head < 4 * size_t(category_icon_side * category_icon_side))
        return {};
    for (size_t i = 0; i < size_t(image.width) * size_t(image.height); ++i)
        image.pixels.push_back(get_native<uint32_t>(record, head + i * 4) & 0xFFFFFF);
    return image;
}

struct OldLibrary {
    std::vector<NamedRecord> variants, changes, dabs, icons;
};

std::optional<OldLibrary> read_library(const std::wstring& path)
{
    const bool is_in_use = ResourceFileAlreadyOpenW(path) != -1; // as a library of another kind
    const int16_t file = open_res_file_once(path, false);
    if (file == -1)
        return {};
    OldLibrary library;
    {
        const ResFileScope current(file);
        library = {records_of(variant_type), records_of(changed_variant_type), records_of(dab_type),
                   records_of(icon_type)};
    }
    if (!is_in_use)
        CloseResFile(file);
    return library;
}

void write_icon(const OldLibrary& old, const BrushName& brush, const BrushVariant& variant)
{
    const fs::path file = category_icon_file(brush.library, brush.category, BrushRoot::User);
    std::error_code error;
    if (fs::exists(file, error))
        return;
    const auto own =
        std::ranges::find_if(old.icons, [&](const NamedRecord& icon) { return cleaned(icon.name) == brush.category; });
    const BrushImage image = own == old.icons.end() ? BrushImage() : icon_of(own->bytes);
    if (image.pixels.empty() || !write_jpeg_file(file, image))
        add_missing_category_icon(brush, variant);
}

enum class Imported { Whole, NoBrush, NoRoom };

Imported write_variant(const OldLibrary& old, const std::string& library, const NamedRecord& record)
{
    const std::optional<BrushVariant> variant = convert_old_variant(record.bytes);
    BrushName brush = {library, cleaned(record.name), cleaned(old_variant_name(record.bytes))};
    if (!variant || brush.category.empty() || brush.variant.empty())
        return Imported::NoBrush;
    std::error_code error;
    const std::string name = brush.variant; // files may not be called as differently as brushes were
    for (int number = 2; fs::exists(variant_file(brush, VariantFile::Definition, BrushRoot::User), error); ++number)
        brush.variant = name + ' ' + std::to_string(number);
    fs::create_directories(category_folder(library, brush.category, BrushRoot::User), error);
    bool written = write_variant_definition(*variant, variant_file(brush, VariantFile::Definition, BrushRoot::User));
    if (const NamedRecord* const changed = with_id(old.changes, record.id))
        if (const std::optional<BrushVariant> own = convert_old_variant(changed->bytes))
            written = written && write_variant_definition(*own, custom_variant_xml(brush));
    if (const NamedRecord* const dab = with_id(old.dabs, record.id))
        if (const BrushImage image = dab_of(dab->bytes); !image.pixels.empty())
            written = written && write_jpeg_file(variant_file(brush, VariantFile::CapturedDab, BrushRoot::User), image,
                                                 PictureQuality::ToPaintWith);
    if (!written)
        return Imported::NoRoom;
    if (old_variant_was_current(record.bytes))
        write_category_data(library, brush.category, brush.variant);
    write_icon(old, brush, *variant);
    return Imported::Whole;
}

// All of them, or the painter might give up the file for a part of its brushes.
Imported write_library(const OldLibrary& old, const std::string& library)
{
    Imported all = Imported::NoBrush;
    for (const NamedRecord& record : old.variants) {
        const Imported result = write_variant(old, library, record);
        if (result == Imported::NoRoom) {
            std::error_code error;
            fs::remove_all(library_folder(library, BrushRoot::User), error);
            return result;
        }
        all = result == Imported::Whole ? result : all;
    }
    return all;
}

} // namespace

std::optional<std::string> import_legacy_brush_library(const std::wstring& path)
{
    const std::optional<OldLibrary> old = read_library(path);
    const std::string library = free_library_name(path);
    const Imported result = old ? write_library(*old, library) : Imported::NoBrush;
    if (result == Imported::Whole)
        return library;
    message_box_by_key(result == Imported::NoRoom ? "Brush Not Saved" : "Brushes Not Imported");
    return {};
}

namespace
{

void select_first_brush(const std::string& library)
{
    const std::vector<std::string> categories = list_brush_categories(library);
    select_library_category_variant({library, categories.empty() ? "" : categories.front(), {}}, true);
}

} // namespace

std::optional<std::string> ask_for_old_brush_library()
{
    constexpr int16_t interface_texts = 400, import_title = 137;
    FileChoice choice;
    choice.types = {any_file_type}; // many have no extension
    get_ind_string_w(choice.title, interface_texts, import_title);
    if (!choose_file_to_open(choice, dialog_location("BrushLibrary")))
        return {};
    return import_legacy_brush_library(choice.folder + choice.name);
}

void import_library_command()
{
    if (const std::optional<std::string> library = ask_for_old_brush_library())
        select_first_brush(*library);
}

bool open_old_brush_library(const std::wstring& path)
{
    const std::optional<std::string> library = import_legacy_brush_library(path);
    if (library)
        select_first_brush(*library);
    return library.has_value();
}
