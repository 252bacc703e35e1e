#include "tavolin/text/text_scripts.h"

#include "platform/toolbox/text.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/code_page.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/shape.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/scripts/hex_data.h"
#include "tavolin/scripts/number_commands.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/shapes/shape_record.h"
#include "tavolin/text/text_editing.h"
#include "tavolin/text/text_layers.h"
#include "tavolin/text/text_marks.h"
#include "tavolin/text/text_object.h"
#include "tavolin/text/text_typing.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/recorded_group.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <optional>
#include <sstream>
#include <vector>

namespace
{

constexpr int longest_range = CTextPlacement::most_letters;
constexpr int32_t longest_paste = 2047;
constexpr int16_t bad_shape = 549;

constexpr ScriptNumberField place_fields[] = {{"x", ScriptNumber::Place, 0, 16382},
                                              {"y", ScriptNumber::Place, 0, 16382}};
constexpr ScriptNumberField range_fields[] = {{"start", ScriptNumber::Short, 0, longest_range},
                                              {"end", ScriptNumber::Short, 0, longest_range}};
constexpr ScriptNumberField letter_fields[] = {{"start", ScriptNumber::Short, 0, longest_range},
                                               {"end", ScriptNumber::Short, 0, longest_range},
                                               {"ch", ScriptNumber::Long, 0, 0x10FFFF}};
constexpr ScriptNumberField count_fields[] = {{"n_shapes", ScriptNumber::Short, 0, 1}};

constexpr NumberScriptCommand create_record = {"text_create", 309, ScriptNeeds::Picture, place_fields};
constexpr NumberScriptCommand char_record = {"text_char", 310, ScriptNeeds::Picture, letter_fields};
constexpr NumberScriptCommand delete_record = {"text_delete", 311, ScriptNeeds::Picture, range_fields};
constexpr NumberScriptCommand cut_record = {"text_cut", 316, ScriptNeeds::Picture, range_fields};
constexpr NumberScriptCommand clear_record = {"text_clear", 318, ScriptNeeds::Picture, range_fields};
constexpr NumberScriptCommand delete_shapes_record = {"delete_text_character", 177, ScriptNeeds::Picture, count_fields};
constexpr uint16_t paste_opcode = 317, type_shapes_opcode = 178;

// The text that a played edit is for, with the selection that it had; null: another layer is current.
text_cruiser* text_with_selection(int32_t start, int32_t end)
{
    text_cruiser* const layer = current_text_layer(current_document());
    if (layer)
        select_in_text(*layer, size_t(std::max(start, 0)), size_t(std::max(end, 0)));
    return layer;
}

bool create_command(const ScriptCall& call)
{
    bool made = true;
    const auto create = [&](ScriptNumbers place) {
        made = add_text_layer(*current_document(), {place[0], place[1]}, played_text_alignment()) != nullptr;
    };
    return run_number_script_command(call, create_record, create_command, create) && made;
}

bool char_command(const ScriptCall& call)
{
    return run_number_script_command(call, char_record, char_command, [](ScriptNumbers values) {
        const wchar_t code = wchar_t(values[2]);
        text_cruiser* const layer = text_with_selection(values[0], values[1]);
        const bool is_control = code < L' ' || code == 0x7F; // others that nobody sees were typed, and have a place
        if (layer && (!is_control || !letters_of({&code, 1}).empty()))
            type_into_text(*layer, code);
    });
}

bool delete_command(const ScriptCall& call)
{
    return run_number_script_command(call, delete_record, delete_command, [](ScriptNumbers range) {
        text_cruiser* const layer = text_with_selection(range[0], range[1]);
        if (layer)
            delete_text_backward(*layer);
    });
}

template <const NumberScriptCommand& command, void (*edit)(text_cruiser&)>
bool range_command(const ScriptCall& call)
{
    return run_number_script_command(call, command, range_command<command, edit>, [](ScriptNumbers range) {
        if (text_cruiser* const layer = text_with_selection(range[0], range[1]))
            edit(*layer);
    });
}

// --- Pasted text

struct PastedText {
    int16_t start = 0, end = 0;
    std::string text; // in the system's code page
};

// What records and lines of scripts hold of a paste: some letters at once, or one that they have no way to write.
struct PastePiece {
    CTextPlacement::Selection replaced;
    std::string letters;
    wchar_t single = 0;
};

// `store` answers how a letter is written, or nothing.
template <class Store>
std::vector<PastePiece> pieces_of_paste(const CTextPlacement::Selection& replaced, std::wstring_view text,
                                        size_t longest, const Store& store)
{
    std::vector<PastePiece> pieces = {{replaced, {}, 0}};
    for (size_t i = 0; i < text.size(); ++i) {
        const std::string stored = store(text[i]);
        const bool is_full = pieces.back().single || pieces.back().letters.size() + stored.size() > longest;
        const size_t place = replaced.First() + i;
        if (i > 0 && (stored.empty() || is_full))
            pieces.push_back({{place, place}, {}, 0});
        pieces.back().letters += stored;
        if (stored.empty())
            pieces.back().single = text[i];
    }
    return pieces;
}

std::string letter_of_code_page(wchar_t letter)
{
    const std::string utf8 = wide_to_utf8({&letter, 1}), stored = utf8_to_code_page(utf8);
    return code_page_to_utf8(stored) == utf8 ? stored : std::string();
}

std::vector<PastePiece> stored_pieces(const CTextPlacement::Selection& replaced, std::wstring_view text)
{
    return pieces_of_paste(replaced, text, longest_paste, letter_of_code_page);
}

// Texts end with a 0, and records have an even length.
void put_piece(ScriptSession& session, const PastePiece& piece)
{
    const auto put_range = [&] {
        session_put_short(session, int16_t(piece.replaced.start));
        session_put_short(session, int16_t(piece.replaced.end));
    };
    if (piece.single) {
        session_put_header(session, {char_record.opcode, 0, 16});
        put_range();
        session_put_long(session, int32_t(piece.single));
        return;
    }
    const std::string stored = piece.letters + std::string(piece.letters.size() % 2 ? 1 : 2, '\0');
    session_put_header(session, {paste_opcode, 0, int32_t(14 + stored.size())});
    put_range();
    session_put_short(session, int16_t(piece.letters.size()));
    session_put_bytes(session, stored.data(), int32_t(stored.size()), ScriptValueType::Bytes);
}

bool read_paste(const ScriptCall& call, PastedText& pasted)
{
    int16_t length = 0;
    const int32_t stored = call.header.length - 14;
    if (stored < 0 || !session_get_short(*call.session, pasted.start) ||
        !session_get_short(*call.session, pasted.end) || !session_get_short(*call.session, length) || length < 0 ||
        length > longest_paste || length > stored)
        return false;
    pasted.text.resize(size_t(stored));
    if (!session_get_bytes(*call.session, pasted.text.data(), stored, ScriptValueType::Bytes))
        return false;
    pasted.text.resize(size_t(length));
    return true;
}

// Lines of scripts are short and know no way to write a quote: such letters become lines of their own.
void print_paste(const PastedText& pasted)
{
    constexpr size_t longest_piece = 200;
    const auto written = [](wchar_t letter) {
        return letter == L'"' || letter < L' ' ? std::string() : wide_to_utf8({&letter, 1});
    };
    const std::vector<PastePiece> pieces =
        pieces_of_paste({size_t(pasted.start), size_t(pasted.end)}, utf8_to_wide(code_page_to_utf8(pasted.text)),
                        longest_piece, written);
    const auto print = [&] {
        for (const auto& [replaced, letters, single] : pieces) {
            const std::string range =
                " start " + std::to_string(replaced.start) + " end " + std::to_string(replaced.end);
            script_print_line(single ? "text_char" + range + " ch " + std::to_string(int(single))
                                     : "text_paste" + range + " text \"" + letters + '"');
        }
    };
    if (pieces.size() > 1)
        print_as_one_step(paste_opcode, print);
    else
        print();
}

bool paste_command(const ScriptCall& call)
{
    PastedText pasted;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("text_paste", paste_command);
        register_script_opcode(paste_opcode, paste_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ReadShort("start", pasted.start, 0, longest_range) ||
            !call.text->ReadShort("end", pasted.end, 0, longest_range) || !call.text->ExpectKeyword("text") ||
            !call.text->ReadName(pasted.text) || !call.text->ExpectEnd())
            return false;
        for (const PastePiece& piece :
             stored_pieces({size_t(pasted.start), size_t(pasted.end)}, utf8_to_wide(code_page_or_utf8(pasted.text))))
            put_piece(*call.session, piece);
        return true;
    case ScriptMode::PrintText:
        if (!read_paste(call, pasted))
            return false;
        print_paste(pasted);
        return true;
    case ScriptMode::PlayBack:
        if (!read_paste(call, pasted))
            return false;
        if (text_cruiser* const layer = text_with_selection(pasted.start, pasted.end))
            paste_text_string(*layer, letters_of_stored_text(utf8_to_wide(code_page_to_utf8(pasted.text))));
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

// --- Letters as shapes, from a time when texts were made of them

bool delete_shapes_command(const ScriptCall& call)
{
    return run_number_script_command(call, delete_shapes_record, delete_shapes_command, [](ScriptNumbers count) {
        canvas* const document = current_document();
        DocumentChange change(*document);
        prepare_undo_layers(int16_t(delete_shapes_record.opcode), document);
        for (int i = 0; i < count[0] && !list_is_empty(&document->members); ++i) {
            auto* const top = static_cast<cruiser*>(document->members.prev);
            note_layer_changed(document, top);
            if (document->current_layer == top)
                set_current_layer(document, nullptr);
            undo_entry_add_removed_layer(top);
        }
        const std::vector<cruiser*>& selected = document->CollectSelectedLayers();
        set_current_layer(document, selected.empty() ? nullptr : selected.front());
        change.IsDrawn();
        change.Finish();
        record_script_numbers(delete_shapes_record, {count[0]});
    });
}

template <class Put>
void write_shapes(const std::vector<uint8_t>& data, const Put& put)
{
    const ScriptRecordHeader header = {type_shapes_opcode, 0, int32_t(12 + data.size())};
    const int32_t size = int32_t(data.size());
    put(&header, sizeof header, ScriptValueType::Header);
    put(&size, 4, ScriptValueType::Longs);
    put(data.data(), size, ScriptValueType::Bytes);
}

bool read_shapes(const ScriptCall& call, std::vector<uint8_t>& data)
{
    int32_t size = 0;
    if (!session_get_long(*call.session, size) || size < 0 || size % 2 || size != call.header.length - 12)
        return false;
    data.resize(size_t(size));
    return size == 0 || session_get_bytes(*call.session, data.data(), size, ScriptValueType::Bytes);
}

bool parse_shapes(ScriptTextCursor& text, std::vector<uint8_t>& data)
{
    int32_t size = 0;
    if (!text.ReadLong("size", size, 0, 100000000) || !text.ExpectEnd() || size % 2)
        return false;
    return script_read_hex_data(text, size_t(size), data);
}

void print_shapes(const std::vector<uint8_t>& data)
{
    script_print_line("type_text_character size " + std::to_string(data.size()));
    script_print_hex_data(data);
}

bool play_shapes(const std::vector<uint8_t>& data)
{
    canvas& document = *current_document();
    write_shapes(data, record_script_bytes);
    std::istringstream stream(std::string(data.begin(), data.end()));
    ListHead shapes;
    const bool sound = data.size() > 1 && read_shape_stream(stream, shapes);
    DocumentChange change(document);
    prepare_undo_layers(int16_t(type_shapes_opcode), &document);
    while (!list_is_empty(&shapes)) {
        auto* const made = static_cast<shape*>(shapes.next);
        put_layer(*made, top_of(document));
        undo_entry_add_object(made);
        refresh_shape(*made);
        note_layer_changed(&document, made);
    }
    set_current_layer(&document,
                      list_is_empty(&document.members) ? nullptr : static_cast<cruiser*>(document.members.prev));
    change.IsDrawn();
    change.Finish();
    if (!sound)
        show_alert_message(bad_shape);
    return sound;
}

bool type_shapes_command(const ScriptCall& call)
{
    std::vector<uint8_t> data;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("type_text_character", type_shapes_command);
        register_script_opcode(type_shapes_opcode, type_shapes_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        if (!parse_shapes(*call.text, data))
            return false;
        write_shapes(data, [&](const void* value, int32_t size, ScriptValueType type) {
            session_put_bytes(*call.session, value, size, type);
        });
        return true;
    case ScriptMode::PrintText:
        if (!read_shapes(call, data))
            return false;
        print_shapes(data);
        return true;
    case ScriptMode::PlayBack:
        return read_shapes(call, data) && play_shapes(data);
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {
    create_command,
    char_command,
    delete_command,
    range_command<cut_record, cut_text>,
    range_command<clear_record, clear_text>,
    paste_command,
    delete_shapes_command,
    type_shapes_command,
};

} // namespace

void record_text_create(TNxPoint place)
{
    record_script_numbers(create_record, {place.x, place.y});
}

void record_text_char(const CTextPlacement::Selection& replaced, wchar_t code)
{
    record_script_numbers(char_record, {int32_t(replaced.start), int32_t(replaced.end), int32_t(code)});
}

void record_text_range(TextOpcode what, const CTextPlacement::Selection& range)
{
    const NumberScriptCommand& command = what == TextOpcode::Cut     ? cut_record
                                         : what == TextOpcode::Clear ? clear_record
                                                                     : delete_record;
    record_script_numbers(command, {int32_t(range.start), int32_t(range.end)});
}

void record_text_paste(const CTextPlacement::Selection& replaced, const std::wstring& text)
{
    const std::vector<PastePiece> pieces = stored_pieces(replaced, text);
    std::optional<RecordedAsOneStep> one_step;
    if (pieces.size() > 1)
        one_step.emplace(int16_t(paste_opcode));
    for (const PastePiece& piece : pieces)
        record_with([&](ScriptSession& session) { put_piece(session, piece); });
}
