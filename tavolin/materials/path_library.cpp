#include "tavolin/materials/path_library.h"

#include "platform/drawing/bitmap.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/dialogs/name_entry.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/selection.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/materials/library_icons.h"
#include "tavolin/materials/path_library_script.h"
#include "tavolin/materials/resource_library.h"
#include "tavolin/shapes/frisket_block.h"
#include "tavolin/shapes/frisket_picking.h"
#include "tavolin/shapes/mask_tracing.h"
#include "tavolin/shapes/polygon_coverage.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/command_scope.h"
#include "tavolin/upcalls/library_kinds.h"
#include "tavolin/upcalls/selections.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <set>

namespace
{

constexpr OSType path_type = 'QWKT', icon_type = 'QWPI'; // an icon has the id and the name of its path
constexpr int16_t place_step = 233;
constexpr uint32_t block_mark = uint32_t('Q') << 24 | uint32_t('W') << 16 | uint32_t('K') << 8 | 'T';

enum LibraryMessage : int16_t { kUntitled = 6 };

struct Paths {
    ResourceLibrary library{LibraryKind::Selections, ContentName::SelectionsLibrary, "UserLibraries/sel_port_file"};
    std::string last; // that was placed
};

Paths& paths()
{
    static Paths all;
    return all;
}

struct InPathLibrary : ResFileScope {
    explicit InPathLibrary(int16_t file = path_library_file()) : ResFileScope(file) {}
};

std::vector<uint32_t> words_of(Handle record)
{
    std::vector<uint32_t> words(size_t(GetHandleSize(record)) / 4);
    if (!words.empty())
        std::memcpy(words.data(), *record, words.size() * 4);
    return words;
}

TNxRect bounds_of(const frisket_list& list)
{
    TNxRect bounds;
    bounds.SetInvalid();
    for (const frisket& path : list_members<frisket>(list))
        bounds = {std::min(bounds.left, path.bounds.left), std::min(bounds.top, path.bounds.top),
                  std::max(bounds.right, path.bounds.right), std::max(bounds.bottom, path.bounds.bottom)};
    return bounds;
}

// --- Icons

void add_icon(int16_t id, const std::string& name)
{
    frisket_list list;
    if (!load_library_path(name, list))
        return;
    auto pixels = draw_path_icon(list, false);
    for (uint32_t& pixel : pixels)
        pixel = pixel ? 0xFFFFFFFF : 0;
    add_library_icon(icon_type, id, name, path_icon_side, pixels);
}

void remove_icons(const std::set<int16_t>& kept)
{
    for (int16_t i = CountResources(icon_type); i > 0; --i) {
        const Handle icon = Get1IndResource(icon_type, i);
        int16_t id = 0;
        GetResInfo(icon, &id, nullptr, nullptr);
        if (!kept.contains(id))
            delete_resource(icon);
    }
}

// Every path has an icon of its own name, and no icon is left over.
void renew_icons()
{
    const InPathLibrary library;
    std::set<int16_t> ids;
    for (int16_t i = 1; i <= CountResources(path_type); ++i) {
        int16_t id = 0;
        uint8_t name[256] = {}, icon_name[256] = {};
        GetResInfo(Get1IndResource(path_type, i), &id, nullptr, name);
        ids.insert(id);
        const Handle icon = Get1Resource(icon_type, id);
        if (icon)
            GetResInfo(icon, nullptr, nullptr, icon_name);
        if (icon && pstring_to_string(name) == pstring_to_string(icon_name))
            continue;
        if (icon)
            delete_resource(icon);
        add_icon(id, pstring_to_string(name));
    }
    remove_icons(ids);
}

bool store_path(const std::vector<uint32_t>& words, const std::string& name)
{
    const int64_t size = int64_t(words.size()) * 4;
    const Handle record = NewHandle(size);
    if (!record)
        return false;
    std::memcpy(*record, words.data(), size_t(size));
    const PascalName text(name);
    const Handle before = Get1NamedResource(path_type, text.text);
    int16_t id = 1024; // smaller ones are for shipped libraries
    while (Get1Resource(path_type, id))
        ++id;
    AddResource(record, path_type, id, text.text);
    if (ResError() != 0) {
        DisposeHandle(record);
        return false;
    }
    delete_resource(before);
    return true;
}

bool show_library(bool is_open)
{
    if (is_open) {
        renew_icons();
        RedrawObjects(objects::selection_list, false);
    }
    return is_open;
}

std::string proposed_name(const canvas& document)
{
    std::string name;
    for_each_picked_item(document.friskets, [&](const frisket& path) {
        if (name.empty())
            name = std::string(path.name);
    });
    if (!name.empty())
        return name;
    std::wstring untitled;
    get_ind_string_w(untitled, 1, kUntitled);
    return wide_to_utf8(untitled);
}

} // namespace

// Older libraries hold nothing but the points of one polygon.
bool read_library_path(const std::vector<uint32_t>& words, const std::string& name, frisket_list& list)
{
    if (!words.empty() && words[0] == block_mark)
        return read_frisket_block(list, words, true, TNxStringUTF8(name));
    if (words.size() < 8)
        return false;
    auto* const path = new frisket;
    path->opacity = 0xFFFF;
    path->flags = frisket_flag::active | frisket_flag::picked;
    path->name = TNxStringUTF8(name);
    for (size_t i = 0; i + 1 < words.size(); i += 2)
        path->points.push_back({int32_t(words[i]), int32_t(words[i + 1])});
    frisket_compute_bounds(*path);
    list_append(&list, path);
    return true;
}

int16_t path_library_file()
{
    return paths().library.File();
}

std::string path_library_name()
{
    return paths().library.Name();
}

bool open_last_path_library()
{
    return show_library(paths().library.OpenLast());
}

bool open_path_library_command()
{
    const std::optional<std::wstring> path = open_library_dialog(LibraryKind::Selections);
    return path && open_path_library(*path);
}

bool open_path_library(const std::wstring& path)
{
    if (!show_library(paths().library.Open(path)))
        return false;
    record_path_library_change();
    return true;
}

bool use_path_library(const std::string& name)
{
    return show_library(paths().library.OpenNamed(name));
}

std::vector<std::string> library_path_names()
{
    std::vector<std::string> names;
    if (path_library_file() == -1)
        return names;
    RenewResFile(path_library_file());
    const InPathLibrary library;
    for (int16_t i = 1; i <= CountResources(path_type); ++i) {
        uint8_t name[256] = {};
        GetResInfo(Get1IndResource(path_type, i), nullptr, nullptr, name);
        names.push_back(pstring_to_string(name));
    }
    return names;
}

std::vector<uint32_t> library_path_record(const std::string& name)
{
    if (path_library_file() == -1)
        return {};
    const InPathLibrary library;
    const Handle record = Get1NamedResource(path_type, PascalName(name).text);
    return record && *record ? words_of(record) : std::vector<uint32_t>();
}

bool add_library_path(const std::string& name, const std::vector<uint32_t>& record)
{
    if (path_library_file() == -1)
        return false;
    RenewResFile(path_library_file());
    const InPathLibrary library;
    if (store_path(record, name))
        return path_library_changed();
    show_alert_message(message_library_is_full);
    return false;
}

bool path_library_changed()
{
    renew_icons();
    const bool written = save_resource_file(path_library_file());
    RedrawObjects(objects::selection_list, false);
    paths().library.ItemsChanged();
    if (!written)
        tell_unsaved_library(paths().library.Path());
    return written;
}

bool load_library_path(const std::string& name, frisket_list& list)
{
    return read_library_path(library_path_record(name), name, list);
}

void library_path_renamed(const std::string& before, const std::string& now)
{
    if (paths().last == before)
        paths().last = now;
}

const std::string& last_library_path()
{
    return paths().last;
}

bool place_library_path(canvas* document, const std::string& name, TNxPoint offset, const RectMapping& mapping)
{
    frisket_list list;
    if (!load_library_path(name, list) || list_is_empty(&list))
        return false;
    DocumentChange change(*document);
    prepare_undo_selection(document, place_step);
    forget_selection(document);
    frisket_list_copy(document->friskets, list);
    frisket_list_set_flag(document->friskets, frisket_flag::active | frisket_flag::picked, true);
    offset_selected_friskets(document->friskets, offset.x, offset.y);
    for (frisket& path : list_members<frisket>(document->friskets))
        rect_mapping_map_path(mapping, path);
    show_path_selection(document);
    change.IsDrawn();
    change.Finish();
    paths().last = name;
    if (mapping.active) {
        record_current_frisket_selection(*document, true);
    } else {
        record_path_body(name); // other libraries may lack it
        record_place_path(name, offset);
    }
    RedrawObjects(objects::selection_list, false);
    return true;
}

void choose_library_path(const std::string& name)
{
    canvas* const document = current_document();
    frisket_list list;
    const AgreedCommand agreed; // a transform that was begun has the selection from before
    if (!document || !agreed || !load_library_path(name, list))
        return;
    const TNxRect bounds = bounds_of(list);
    const TNxPoint middle = document->view_state.view_centre;
    const auto whole_pixels = [](int64_t value) { return int32_t((value + 0x8000) & ~int64_t(0xFFFF)); };
    place_library_path(document, name,
                       {whole_pixels(middle.x - (int64_t(bounds.left) + bounds.right) / 2),
                        whole_pixels(middle.y - (int64_t(bounds.top) + bounds.bottom) / 2)});
}

void collect_paths_to_keep(const canvas& document, frisket_list& paths)
{
    if (!picture_has_selection(&document))
        return;
    if (any_selection_path_on(&document)) {
        for_each_picked_item(document.friskets,
                             [&paths](const frisket& path) { list_append(&paths, frisket_clone(path)); });
        return;
    }
    frisket* const outline = trace_selection_to_friskets(document);
    if (!outline)
        return;
    list_append(&paths, outline);
    frisket_list_set_flag(paths, frisket_flag::active | frisket_flag::picked, true);
}

void save_paths_to_library()
{
    const canvas* const document = current_document();
    frisket_list paths;
    if (document)
        collect_paths_to_keep(*document, paths);
    if (list_is_empty(&paths)) {
        message_box_by_key("Nothing Selected");
        return;
    }
    const auto is_taken = [](const std::string& name) { return std::ranges::count(library_path_names(), name) > 0; };
    const std::optional<std::string> name = ask_item_name(proposed_name(*document), is_taken, "Replace Selection");
    if (!name)
        return;
    for_each_picked_item(document->friskets, [&, named = false](frisket& path) mutable {
        if (!std::exchange(named, true))
            path.name = TNxStringUTF8(*name);
    });
    static_cast<frisket*>(paths.next)->name = TNxStringUTF8(*name);
    add_library_path(*name, build_frisket_block(paths, frisket_flag::picked));
}

std::vector<uint32_t> draw_path_icon(const frisket_list& list, bool smooth)
{
    constexpr int side = path_icon_side, margin = 2;
    std::vector<uint32_t> pixels(side * side, 0xFFFFFF);
    const TNxRect bounds = bounds_of(list);
    const double width = double(bounds.right) - bounds.left, height = double(bounds.bottom) - bounds.top;
    const double scale = (side - 2 * margin) * 65536.0 / std::max({width, height, 1.0});
    const double left = (side * 65536 - width * scale) / 2, top = (side * 65536 - height * scale) / 2;
    for (const frisket& path : list_members<frisket>(list)) {
        const OwnedFrisket small(frisket_clone(path));
        frisket_apply_points(*small, [&](TNxPoint& point) {
            point = {int32_t(left + (double(point.x) - bounds.left) * scale),
                     int32_t(top + (double(point.y) - bounds.top) * scale)};
        });
        const bool inverted = path.flags & frisket_flag::inverted;
        cover_pixels(*small, {0, 0, side, side}, [&](int row, int first, std::span<const uint16_t> samples) {
            for (size_t i = 0; i < samples.size(); ++i) {
                uint32_t& pixel = pixels[size_t(row * side + first) + i];
                const int covered = smooth ? samples[i] : samples[i] > samples_of_pixel / 2 ? samples_of_pixel : 0;
                const int grey = int(pixel & 0xFF), end = inverted ? 255 : 0;
                pixel = uint32_t(grey + (end - grey) * covered / samples_of_pixel) * 0x010101;
            }
        });
    }
    return pixels;
}

std::shared_ptr<const NativeBitmap> path_picture(const frisket_list& list)
{
    auto picture = std::make_shared<NativeBitmap>(path_icon_side, path_icon_side);
    std::ranges::transform(draw_path_icon(list, true), picture->Row(0),
                           [](uint32_t pixel) { return pixel | 0xFF000000; });
    return picture;
}
