#include "tavolin/brushes/variant_script.h"

#include "tavolin/base/toolbox/resource_byte_order.h"
#include "tavolin/brushes/brush_images.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/brush_values.h"
#include "tavolin/brushes/captured_dab.h"
#include "tavolin/brushes/old_variants.h"
#include "tavolin/brushes/variant_differences.h"
#include "tavolin/brushes/variant_files.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/materials/carried_items.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/value_descriptors.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/library_kinds.h"

#include <algorithm>
#include <fstream>
#include <iterator>
#include <span>

namespace
{

constexpr uint16_t variant_opcode = 4, restore_opcode = 319;
constexpr LibraryItemCommand choosing_variant = {"variant", variant_opcode};

// --- variant "LIBRARY" "CATEGORY" "VARIANT"

ScriptRecordHeader variant_header(const BrushName& brush)
{
    return {variant_opcode, 0,
            8 + pstring_size(brush.library) + pstring_size(brush.category) + pstring_size(brush.variant)};
}

void put_variant_selection(ScriptSession& session, const BrushName& brush)
{
    session_put_header(session, variant_header(brush));
    for (const std::string* name : {&brush.library, &brush.category, &brush.variant})
        session_put_text(session, *name);
}

bool get_variant(ScriptSession& session, BrushName& brush)
{
    return session_get_text(session, brush.library) && session_get_text(session, brush.category) &&
           session_get_text(session, brush.variant);
}

bool describe_variant(ScriptSession& session)
{
    std::string name;
    for (const char* const part : {"library", "category", "variant"}) {
        const ScriptPosition position = session_tell(session);
        if (!session_get_text(session, name))
            return false;
        script_describe_bytes(part, position, session_tell(session) - position);
    }
    return true;
}

// Older scripts mean the brushes of their time, if they are still there.
std::string library_of(const BrushName& recorded, int16_t script_version)
{
    constexpr int16_t first_with_own_names = 7;
    if (script_version > 0 && script_version < first_with_own_names)
        for (const char* const older : {"Ver 6", "Ver 5", "Ver 4", "Old"})
            if (variant_definition_exists({older, recorded.category, recorded.variant}))
                return older;
    return find_library_folder(recorded.library);
}

// A script may name brushes as they are shown in the language of its painter.
std::string name_behind(const std::string& shown, const std::vector<BrushListItem>& items)
{
    const auto found = std::ranges::find(items, shown, &BrushListItem::label);
    return found == items.end() ? shown : found->name;
}

bool select_recorded(BrushName brush)
{
    if (variant_definition_exists(brush))
        return select_library_category_variant(brush, false); // a question follows
    if (brush.library != current_brush().library && !open_brush_library(brush.library, false))
        return false;
    brush.category = name_behind(brush.category, current_brush_categories());
    return select_brush_variant(brush.category) &&
           select_brush_variant(brush.category, name_behind(brush.variant, current_brush_variants()));
}

// A script may have brought one of that name.
std::string variant_in_library(const BrushName& brush)
{
    return name_in_library(choosing_variant, {brush.library + '/' + brush.category, brush.variant});
}

bool play_variant(const ScriptCall& call)
{
    BrushName brush;
    if (!get_variant(*call.session, brush))
        return false;
    for (std::string* const name : {&brush.category, &brush.variant})
        *name = brush_file_name(*name);
    const std::string recorded_library = brush.library;
    brush.library = library_of(brush, call.node ? call.node->script_version : int16_t(0));
    brush.variant = variant_in_library(brush);
    if (get_variant_swap().ToolVariant())
        new_tool(ToolKind::Brush); // what follows changes this brush, and not the tool's own
    const BrushName before = current_brush();
    if (!select_recorded(brush)) {
        select_library_category_variant(before, false);
        return std::ranges::count(list_brush_libraries(), brush.library) > 0
                   ? confirm_missing_library_item(LibraryKind::BrushVariant, brush.category + "/" + brush.variant)
                   : confirm_missing_library_item(LibraryKind::BrushLibrary, recorded_library);
    }
    if (call.node && call.node->mapping.active) {
        set_brush_radius(brush_radius() * float(call.node->mapping.scale_h / 65536.0));
        commit_brush_radius();
    }
    return true; // whether there is anything to clone from shows once it paints
}

bool variant_command(const ScriptCall& call)
{
    BrushName brush;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("variant", variant_command);
        register_script_opcode(variant_opcode, variant_command, ScriptNeeds::Nothing);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ReadName(brush.library) || !call.text->ReadName(brush.category) ||
            !call.text->ReadName(brush.variant) || !call.text->ExpectEnd())
            return false;
        put_variant_selection(*call.session, brush);
        return true;
    case ScriptMode::PrintText:
        return get_variant(*call.session, brush) &&
               script_print_line("variant " + script_quoted(brush.library) + ' ' + script_quoted(brush.category) + ' ' +
                                 script_quoted(brush.variant));
    case ScriptMode::PlayBack:
        return play_variant(call);
    case ScriptMode::Describe:
        return describe_variant(*call.session);
    }
    return false;
}

// --- variant_body "LIBRARY" "CATEGORY" "VARIANT" size N, and its bytes: a brush that others may lack
//
// The record of an older program; or the text of a definition, a 0 and the JPEG file that the brush paints with, if
// any. Or, after "variant", the image that was captured on that brush: a mark, height, width, and grey pixels.

constexpr BodyScriptCommand body_record = {"variant_body", 164, 3};
constexpr std::string_view definition_start = "<?xml", dab_start = "PPIC";

std::string bytes_of(const std::filesystem::path& path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// Empty: there is none.
ItemBody brush_body(const BrushName& brush, BrushRoot root)
{
    std::string body = bytes_of(variant_file(brush, VariantFile::Definition, root));
    if (!body.starts_with(definition_start))
        return {};
    const std::string dab = bytes_of(root == BrushRoot::User ? find_variant_file(brush, VariantFile::CapturedDab)
                                                             : variant_file(brush, VariantFile::CapturedDab, root));
    if (!dab.empty())
        body += '\0' + dab;
    return {body.begin(), body.end()};
}

std::optional<ItemBody> carried_brush(const BrushName& brush)
{
    const ItemBody own = brush_body(brush, BrushRoot::User), shipped = brush_body(brush, BrushRoot::Program);
    if (own.empty() && shipped.empty())
        return {};
    return own == shipped ? ItemBody() : own;
}

bool store_definition(const BrushName& brush, const std::string& body)
{
    const size_t end = std::min(body.find('\0'), body.size());
    const std::filesystem::path dab = variant_file(brush, VariantFile::CapturedDab, BrushRoot::User);
    if (end + 1 < body.size() && !write_brush_file(dab, body.substr(end + 1)))
        return false;
    if (store_variant_definition(body.substr(0, end), variant_file(brush, VariantFile::Definition, BrushRoot::User)))
        return true;
    std::error_code error;
    std::filesystem::remove(dab, error);
    return false;
}

bool store_old_record(const BrushName& brush, std::vector<uint8_t> record)
{
    swap_resource_bytes(ByteOrderChange::ToNative, 'QWVG', int32_t(record.size()), record.data());
    std::optional<BrushVariant> variant = convert_old_variant(record);
    if (!variant)
        return false;
    variant->variant_name = brush.variant;
    return write_variant_definition(*variant, variant_file(brush, VariantFile::Definition, BrushRoot::User));
}

// Nothing: the brush paints as its definition says.
std::vector<uint8_t> changed_dab_body(const BrushName& brush)
{
    const CapturedDab& dab = engine_state().captured_dab;
    BrushVariant shipped;
    const bool is_everybodys = !read_replaced_variant_definition(brush, shipped) &&
                               dab == read_captured_dab(find_variant_file(brush, VariantFile::CapturedDab));
    if (!captured_dab_in_use() || is_everybodys)
        return {};
    std::vector<uint8_t> body(dab_start.begin(), dab_start.end());
    for (const int side : {dab.height, dab.width}) {
        body.push_back(uint8_t(side >> 8));
        body.push_back(uint8_t(side));
    }
    body.insert(body.end(), dab.pixels.begin(), dab.pixels.end());
    return body;
}

void record_changed_dab(const BrushName& brush, ScriptSession* session)
{
    const ScriptBody body = {{brush.library, brush.category, brush.variant}, changed_dab_body(brush)};
    if (body.bytes.empty())
        return;
    session ? session_put_body(*session, body_record, body) : record_script_body(body_record, body);
}

bool play_changed_dab(const BrushName& brush, std::span<const uint8_t> bytes)
{
    constexpr size_t head = dab_start.size() + 4;
    if (bytes.size() < head)
        return false;
    const auto side = [&](size_t at) { return int16_t(bytes[at] << 8 | bytes[at + 1]); };
    CapturedDab dab = {{}, side(dab_start.size()), side(dab_start.size() + 2)};
    const std::span<const uint8_t> pixels = bytes.subspan(head);
    if (dab.height <= 0 || dab.width <= 0 || pixels.size() < size_t(dab.height) * size_t(dab.width))
        return false;
    dab.pixels.assign(pixels.begin(), pixels.begin() + dab.height * dab.width);
    if (brush == current_brush() && paint_with_dab(std::move(dab))) // another one, where the painter goes on without it
        record_changed_dab(brush, nullptr);
    return true;
}

bool add_brush(const BrushName& brush, const ItemBody& body)
{
    std::error_code error;
    std::filesystem::create_directories(category_folder(brush.library, brush.category, BrushRoot::User), error);
    const std::string text(body.begin(), body.end());
    BrushVariant variant;
    if (error ||
        !(text.starts_with(definition_start) ? store_definition(brush, text) : store_old_record(brush, body)) ||
        !read_default_variant_definition(brush, variant))
        return false;
    add_missing_category_icon(brush, variant); // or nobody could choose it
    return true;
}

bool take_brought_brush(const BrushName& brush, const ItemBody& body)
{
    const auto named = [&brush](const std::string& name) { return BrushName{brush.library, brush.category, name}; };
    const auto present = [&named](const std::string& name) {
        const ItemBody own = brush_body(named(name), BrushRoot::User);
        return own.empty() ? brush_body(named(name), BrushRoot::Program) : own;
    };
    return take_brought_item({choosing_variant, {brush.library + '/' + brush.category, brush.variant}, body},
                             {present, [&](const std::string& name) { return add_brush(named(name), body); }});
}

bool play_body(const ScriptBody& body)
{
    const BrushName brush = {find_library_folder(body.names[0]), brush_file_name(body.names[1]),
                             brush_file_name(body.names[2])};
    if (brush.library.empty() || brush.category.empty() || brush.variant.empty())
        return false;
    const std::string_view text(reinterpret_cast<const char*>(body.bytes.data()), body.bytes.size());
    if (text.starts_with(dab_start))
        return play_changed_dab({brush.library, brush.category, variant_in_library(brush)}, body.bytes);
    if (text.starts_with(definition_start))
        return take_brought_brush(brush, body.bytes);
    if (!text.empty()) // of an older program, which cannot be compared
        return variant_definition_exists(brush) || add_brush(brush, body.bytes);
    const ItemBody shipped = brush_body(brush, BrushRoot::Program);
    return shipped.empty() || take_brought_brush(brush, shipped);
}

bool body_command(const ScriptCall& call)
{
    return run_body_script_command(call, body_record, body_command, play_body);
}

bool restore_command(const ScriptCall& call)
{
    return run_bare_script_command(call, {"restore_current_variant", restore_opcode}, restore_command,
                                   [] { reload_current_variant(); });
}

const ScriptCommands commands = {variant_command, body_command, restore_command};

} // namespace

void record_current_variant(ScriptSession* session)
{
    const BrushName& brush = current_brush();
    if (brush.variant.empty() || (!session && !is_script_recording()))
        return;
    if (session) {
        put_variant_selection(*session, brush);
    } else {
        carry_script_body(body_record, {brush.library, brush.category, brush.variant},
                          [&brush] { return carried_brush(brush); });
        record_script_header(variant_header(brush));
        for (const std::string* name : {&brush.library, &brush.category, &brush.variant})
            record_script_text(*name);
    }
    record_changed_dab(brush, session);
    BrushVariant definition;
    if (read_default_variant_definition(brush, definition))
        record_variant_differences(current_variant(), definition, session);
    if (read_replaced_variant_definition(brush, definition)) // which others have
        record_variant_differences(current_variant(), definition, session);
}
