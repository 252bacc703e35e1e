#include "tavolin/materials/pattern_capture.h"

#include "bristlon/shared/pixels.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/port_graphics.h"
#include "platform/toolbox/text.h"
#include "riplib/picture_database.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/dialog_slider.h"
#include "tavolin/base/dialogs/mouse_waits.h"
#include "tavolin/base/dialogs/name_entry.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/document_run.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/pixels/resampling.h"
#include "tavolin/document/rects.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/layers/operation_target.h"
#include "tavolin/layers/plugin_layers.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/materials/current_pattern.h"
#include "tavolin/materials/item_bodies.h"
#include "tavolin/materials/library_items.h"
#include "tavolin/materials/material_libraries.h"
#include "tavolin/materials/pattern_tile.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/value_descriptors.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdio>

namespace
{

constexpr Fixed one = 0x10000;
constexpr int16_t messages = 1, untitled = 6;

struct PatternSettings {
    WrapKind kind = WrapKind::Plain;
    Fixed offset = 0; // part of a tile
    std::string name;
};

std::string default_name()
{
    return indexed_text(messages, untitled);
}

AttrLibrary* library_for_patterns()
{
    AttrLibrary* const library = material_libraries(MaterialKind::Patterns).user.get();
    if (library && library->IsReadOnly()) {
        show_alert_message(message_library_is_read_only);
        return nullptr;
    }
    return library;
}

constexpr char replace_question[] = "Replace Pattern";

bool has_pattern(const std::string& name)
{
    const AttrLibrary* const library = material_libraries(MaterialKind::Patterns).user.get();
    return library && library_item_exists(*library, name);
}

// What is selected, of the current layer or of all that is seen.
OwnedCruiser<layer> capture_tile(canvas& document)
{
    picture* const source = committed_picture(document);
    if (!source)
        return nullptr;
    const OperationTarget found = get_operation_target(&document);
    const Rect area = found.layer_target ? document.op_rect_layer : document.op_rect;
    if (is_empty_rect(area))
        return nullptr;
    const int width = rect_width(area);
    OwnedCruiser<layer> tile(new_layer(rect_height(area), width, clear_pixel));
    if (!tile) {
        show_alert_message(message_nothing_changed);
        return nullptr;
    }
    tile->bounds = tile->Whole();
    std::vector<uint32_t> row(static_cast<size_t>(width));
    for (int v = area.top; v < area.bottom; ++v) {
        if (source->is_canvas) {
            composite_row(&document, v, area.left, width, row.data());
            std::ranges::for_each(row, [](uint32_t& pixel) { pixel &= 0xFFFFFF; });
        } else {
            read_layer_row(source, v, area.left, width, row.data());
            if (source->layer_mask && source->layer_mask->mask_enabled)
                weaken_by_mask(*source, {v + source->origin_v, area.left + source->origin_h, width}, row.data());
        }
        tile->pixels->pb_put(v - area.top, 0, width, row.data());
    }
    return tile;
}

PatternTile reduced(const picture& tile, int side)
{
    const int longer = std::max(tile.width, tile.height);
    const auto scaled = [&](int length) { return std::max((length * side + longer / 2) / longer, 1); };
    PatternTile small;
    small.width = scaled(tile.width);
    small.height = scaled(tile.height);
    database_row_cursor source = {.database = tile.pixels, .height = tile.height, .width = tile.width};
    resample_rows(
        {tile.height, tile.width, small.height, small.width}, [&](uint32_t* row) { read_database_row(source, row); },
        [&](const uint32_t* row) {
            small.pixels.insert(small.pixels.end(), row, row + small.width);
            return true;
        });
    small.pixels.resize(size_t(small.width * small.height));
    return small;
}

// --- The dialog

class CaptureDialog : public CDialogHandler
{
public:
    CaptureDialog(const picture& tile, PatternSettings& settings)
        : CDialogHandler({.dialog = 39}), m_settings(settings), m_tile(reduced(tile, tile_side))
    {
        if (!IsOpen())
            return;
        InstallUserItem(kPreview);
        SetItemText(kName, PascalName(settings.name).text);
        SelectDialogItemText(Dialog(), kName, 0, 32767);
        constexpr int16_t slider_titles = 2, offset = 101;
        m_offset =
            std::make_unique<DialogSlider>(Dialog(), kOffset, DialogSlider::Range{0, one, one / 100}, m_settings.offset,
                                           slider_text_percent, indexed_text(slider_titles, offset));
        // What it shows: a part of a percent adds up from tile to tile.
        m_offset->filter = [](Fixed, Fixed wanted) { return Fixed(std::lround(wanted * 100.0 / one) * one / 100); };
        m_offset->changed = [this] { ShowTiles(); };
        ShowKind();
    }

private:
    static constexpr int tile_side = 48;
    enum Item : int16_t { kPreview = 3, kPlain = 4, kShiftedRows = 5, kShiftedColumns = 6, kOffset = 7, kName = 8 };

    void ShowKind()
    {
        for (const int16_t item : {kPlain, kShiftedRows, kShiftedColumns})
            SetControlValue(item, item - kPlain + 1 == int16_t(m_settings.kind));
        m_offset->Enable(m_settings.kind != WrapKind::Plain);
    }

    void ShowTiles()
    {
        const int length = m_settings.kind == WrapKind::ShiftedRows ? m_tile.width : m_tile.height;
        m_tile.kind = m_settings.kind;
        m_tile.shift = (length * m_settings.offset + one / 2) >> 16;
        Rect place = {};
        GetDialogItem(Dialog(), kPreview, nullptr, nullptr, &place);
        NativeBitmap picture(rect_width(place), rect_height(place));
        for (int v = 0; v < picture.Height(); ++v) {
            uint32_t* const row = picture.Row(v);
            m_tile.GetRun(v - m_scrolled.v, -m_scrolled.h, picture.Width(), row);
            std::for_each_n(row, picture.Width(), [](uint32_t& pixel) { pixel = opaque_over_white(pixel); });
        }
        PortGraphics graphics(*Dialog());
        graphics.DrawBitmap(picture, float(place.left), float(place.top));
        graphics.FrameRect({place.left, place.top, place.right, place.bottom}, theme::border);
    }

    static uint32_t opaque_over_white(uint32_t pixel)
    {
        const OverWhite seen = split_pixel_over_white(pixel);
        return pack_pixel(255, seen.red, seen.green, seen.blue);
    }

    void DrawItem(int16_t) override { ShowTiles(); }

    Request ItemHit(int16_t item, const EventRecord& event) override
    {
        Point place = event.where;
        GlobalToLocal(&place);
        if (item == kPreview)
            DragTiles(place);
        if (item == kOffset)
            m_offset->TrackClick(place);
        if (item >= kPlain && item <= kShiftedColumns) {
            m_settings.kind = WrapKind(item - kPlain + 1);
            ShowKind();
            ShowTiles();
        }
        return Request::GoOn;
    }

    void DragTiles(Point place)
    {
        Point before = place;
        while (wait_click_or_drag(place) == MouseWait::Moved) {
            m_scrolled = {to_short(m_scrolled.v + place.v - before.v), to_short(m_scrolled.h + place.h - before.h)};
            before = place;
            ShowTiles();
        }
    }

    bool Accept() override
    {
        uint8_t name[256];
        GetItemText(kName, name);
        m_settings.name = entered_name(name);
        return !m_settings.name.empty() && check_name_length(utf8_to_wide(m_settings.name)) &&
               (!has_pattern(m_settings.name) || message_box_by_key(replace_question, MessageBoxType::NoYes) == 2);
    }

    PatternSettings& m_settings;
    PatternTile m_tile;
    Point m_scrolled = {};
    std::unique_ptr<DialogSlider> m_offset;
};

// --- Scripts

constexpr uint16_t capture_opcode = 128;

ScriptRecordHeader capture_header(const std::string& name)
{
    return {capture_opcode, 0, 14 + pstring_size(name)};
}

void record_capture(const PatternSettings& settings)
{
    record_script_header(capture_header(settings.name));
    record_script_short(int16_t(int16_t(settings.kind) - 1));
    record_script_long(std::bit_cast<int32_t>(float(settings.offset) / one));
    record_script_text(settings.name);
}

void make_pattern(layer& tile, const PatternSettings& settings)
{
    tile.name = TNxStringUTF8(utf8_to_wide(settings.name));
    tile.wrap_on = true;
    set_wrap_shift(tile, settings.kind, settings.offset);
}

bool store_pattern(AttrLibrary& library, const layer& tile, const std::string& name)
{
    if (!save_library_item(library, tile, name))
        return false;
    const ScriptRecordingPause pause; // capturing says it all
    select_pattern_entry(own_material_item(MaterialKind::Patterns, name));
    return true;
}

// Scripts leave the painter what has the name already.
std::string name_when_played(const layer& tile, const std::string& name)
{
    const std::optional<ItemBody> present =
        has_pattern(name) ? carried_pattern(own_material_item(MaterialKind::Patterns, name)) : std::nullopt;
    const ItemBody body = present ? body_of_pattern(tile) : ItemBody();
    return !present || is_same_body(*present, body) ? name : name_of_unlisted_item(name, body);
}

void play_capture(const PatternSettings& settings)
{
    canvas* const document = current_document();
    AttrLibrary* const library = document ? library_for_patterns() : nullptr;
    const OwnedCruiser<layer> tile = library ? capture_tile(*document) : nullptr;
    if (!tile)
        return;
    make_pattern(*tile, settings);
    if (store_pattern(*library, *tile, name_when_played(*tile, settings.name)))
        record_capture(settings);
}

bool read_capture(const ScriptCall& call, PatternSettings& settings)
{
    settings = {.name = default_name()};
    if (call.header.length <= 8)
        return true;
    int16_t kind = 0;
    int32_t bits = 0;
    if (!session_get_short(*call.session, kind) || !session_get_long(*call.session, bits) ||
        !session_get_text(*call.session, settings.name))
        return false;
    const auto offset = std::bit_cast<float>(bits);
    if (!std::isfinite(offset))
        return false;
    settings.kind = WrapKind(std::clamp<int>(kind, 0, 2) + 1);
    settings.offset = Fixed(std::clamp(offset, 0.0f, 1.0f) * one);
    return true;
}

bool parse_capture(const ScriptCall& call)
{
    if (call.text->AtEnd()) {
        session_put_opcode(*call.session, capture_opcode);
        return true;
    }
    int16_t kind = 0;
    double offset = 0;
    std::string name;
    if (!call.text->ReadShort("wrap_around", kind, 0, 2) || !call.text->ReadDouble("half_drop_offset", offset, 0, 1) ||
        !call.text->ExpectKeyword("name") || !call.text->ReadName(name) || !call.text->ExpectEnd())
        return false;
    session_put_header(*call.session, capture_header(name));
    session_put_short(*call.session, kind);
    session_put_long(*call.session, std::bit_cast<int32_t>(float(offset)));
    session_put_text(*call.session, name);
    return true;
}

bool print_capture(const ScriptCall& call, const PatternSettings& settings)
{
    if (call.header.length <= 8)
        return script_print_line("capture_pattern");
    char numbers[80];
    std::snprintf(numbers, sizeof numbers, "capture_pattern wrap_around %d half_drop_offset %8.4f name ",
                  int(settings.kind) - 1, settings.offset / double(one));
    return script_print_line(numbers + script_quoted(settings.name));
}

void describe_capture(const ScriptCall& call)
{
    const ScriptPosition start = session_tell(*call.session);
    const int32_t length = call.header.PayloadSize();
    if (length == 0)
        return;
    script_describe_short_pair("wrap_around", start, 0, 2);
    script_describe_float_pair("half_drop_offset", start + 2, 0, 1);
    script_describe_bytes("name", start + 6, length - 6);
}

bool capture_command(const ScriptCall& call)
{
    PatternSettings settings;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("capture_pattern", capture_command);
        register_script_opcode(capture_opcode, capture_command, ScriptNeeds::Picture | ScriptNeeds::SelectionOrLayer);
        return true;
    case ScriptMode::ParseText:
        return parse_capture(call);
    case ScriptMode::PrintText:
        return read_capture(call, settings) && print_capture(call, settings);
    case ScriptMode::PlayBack:
        if (!read_capture(call, settings))
            return false;
        play_capture(settings);
        return true;
    case ScriptMode::Describe:
        describe_capture(call);
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

constexpr BareScriptCommand defining = {"define_pattern", 129, ScriptNeeds::Picture};
constexpr BareScriptCommand toggling = {"toggle_pattern", 289, ScriptNeeds::Picture};

void define_pattern(const BareScriptCommand& record)
{
    canvas* const document = current_document();
    if (!document)
        return;
    document->wrap_kind = WrapKind::Plain;
    make_clone_source(*document);
    record_script_opcode(record.opcode);
}

bool define_command(const ScriptCall& call)
{
    return run_bare_script_command(call, defining, define_command, [] { define_pattern(defining); });
}

bool toggle_command(const ScriptCall& call)
{
    return run_bare_script_command(call, toggling, toggle_command, run_toggle_pattern);
}

const ScriptCommands commands = {capture_command, define_command, toggle_command};

} // namespace

void run_capture_pattern()
{
    static PatternSettings last;
    canvas* const document = current_document();
    AttrLibrary* const library = document ? library_for_patterns() : nullptr;
    const OwnedCruiser<layer> tile = library ? capture_tile(*document) : nullptr;
    if (!tile)
        return;
    PatternSettings settings = last;
    settings.name = default_name();
    CaptureDialog dialog(*tile, settings);
    if (!dialog.IsOpen() || !dialog.RunModal())
        return;
    last = settings;
    make_pattern(*tile, settings);
    if (store_pattern(*library, *tile, settings.name))
        record_capture(settings);
}

void run_toggle_pattern()
{
    canvas* const document = current_document();
    if (!document || !document->wrap_on)
        return define_pattern(toggling);
    document->wrap_on = false;
    for (const int16_t object : {objects::pattern_type, objects::pattern_offset, objects::pattern_preview})
        RedrawObjects(object, false);
}

void add_document_to_patterns_command()
{
    canvas* const document = current_document();
    AttrLibrary* const library = document ? library_for_patterns() : nullptr;
    const std::optional<std::string> name =
        library ? ask_item_name(document->name.GetUTF8(), has_pattern, replace_question) : std::nullopt;
    if (name && save_document_as_item(*library, *document, *name))
        select_pattern_entry(own_material_item(MaterialKind::Patterns, *name));
}
