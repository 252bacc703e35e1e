#include "tavolin/selection/generated_masks.h"

#include "bristlon/store/clone.h"
#include "riplib/picture_database.h"
#include "tavolin/app/dialogs/dialog_handler.h"
#include "tavolin/app/dialogs/popup_control.h"
#include "tavolin/app/localization/string_lists.h"
#include "tavolin/app/toolbox/progress.h"
#include "tavolin/cloning/clone_source.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/commands/interface_state.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_attributes.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/thumbnail_cache.h"
#include "tavolin/interface/cursors.h"
#include "tavolin/materials/paper_grain.h"
#include "tavolin/plugins/plugin_layers.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/undo_commands.h"
#include "tavolin/scripts/undo_steps.h"
#include "tavolin/selection/channel_commands.h"
#include "tavolin/selection/channels.h"
#include "tavolin/selection/mask_values.h"
#include "tavolin/selection/selection.h"
#include "tavolin/selection/selection_paths.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/shapes/frisket.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <vector>

namespace
{

constexpr uint16_t generate_opcode = 104;
constexpr int16_t interface_texts = 400;

// --- The values

int red(uint32_t pixel)
{
    return int(pixel >> 16 & 0xFF);
}
int green(uint32_t pixel)
{
    return int(pixel >> 8 & 0xFF);
}
int blue(uint32_t pixel)
{
    return int(pixel & 0xFF);
}

uint8_t luminance(uint32_t pixel)
{
    return uint8_t((30 * red(pixel) + 59 * green(pixel) + 11 * blue(pixel)) / 100);
}

int distance(uint32_t a, uint32_t b)
{
    return std::abs(red(a) - red(b)) + std::abs(green(a) - green(b)) + std::abs(blue(a) - blue(b));
}

bool clone_source_has_mask()
{
    const picture* const source = clone_points().clone_source;
    return source && (source->selection_is_mask || any_selection_path_marked(source));
}

MaskSource source_at_hand(MaskSource wanted)
{
    const bool needs_clone_source = wanted == MaskSource::CloneDifference || wanted == MaskSource::CloneLuminance;
    if ((needs_clone_source && !clone_points().clone_source) ||
        (wanted == MaskSource::CloneMask && !clone_source_has_mask()))
        return MaskSource::Luminance;
    return wanted;
}

// Computes runs of values; places are those of the document.
class GeneratedValues
{
public:
    GeneratedValues(const picture& target, MaskSource source, bool inverted)
        : m_target(target), m_source(source_at_hand(source)), m_inverted(inverted)
    {
    }

    void Read(int row, int column, std::vector<uint8_t>& values)
    {
        const int count = int(values.size());
        m_pixels.resize(values.size());
        m_target.pixels->pb_get(row - m_target.origin_v, column - m_target.origin_h, count, m_pixels.data());
        Compute(row, column, values);
        if (m_inverted)
            std::ranges::transform(values, values.begin(), [](uint8_t value) { return uint8_t(255 - value); });
    }

    const std::vector<uint32_t>& Pixels() const { return m_pixels; } // of the target, in the last run

private:
    void Compute(int row, int column, std::vector<uint8_t>& values)
    {
        const auto v = to_short(row), h = to_short(column), count = to_short(int(values.size()));
        const uint32_t colour = current_colors().main.rgb;
        m_other.assign(values.size(), 0);
        switch (m_source) {
        case MaskSource::Paper:
            get_grain_run(v, h, count, values.data());
            break;
        case MaskSource::CloneDifference:
            clone_get(v, h, count, m_other.data());
            std::ranges::transform(m_pixels, m_other, values.begin(),
                                   [](uint32_t a, uint32_t b) { return uint8_t(distance(a, b) / 3); });
            break;
        case MaskSource::CloneMask:
            clone_get(v, h, count, m_other.data());
            std::ranges::transform(m_other, values.begin(), [](uint32_t pixel) { return uint8_t(pixel >> 24); });
            break;
        case MaskSource::CloneLuminance:
            clone_get_lum(v, h, count, m_other.data());
            std::ranges::transform(m_other, values.begin(), luminance);
            break;
        case MaskSource::ColourDistance:
            std::ranges::transform(m_pixels, values.begin(), [colour](uint32_t pixel) {
                return uint8_t(std::min(255, 10 * distance(pixel, colour)));
            });
            break;
        case MaskSource::Luminance:
            std::ranges::transform(m_pixels, values.begin(), luminance);
            break;
        }
    }

    const picture& m_target;
    const MaskSource m_source;
    const bool m_inverted;
    std::vector<uint32_t> m_pixels, m_other;
};

// Calls `change` for each row; false, when the painter stops it.
template <class Change>
bool for_each_row(const Rect& area, const Change& change)
{
    constexpr int16_t messages = 1, generating = 228;
    TNxStringUTF8 title;
    get_ind_string_utf8(title, messages, generating);
    const busy_cursor busy;
    progress_begin(title.GetUTF8());
    bool stopped = false;
    for (int v = area.top; v < area.bottom && !stopped; ++v) {
        change(v);
        stopped = progress_update(float(v - area.top) / float(rect_height(area)), true);
    }
    progress_end();
    return !stopped;
}

// --- What they are computed from, and for

// Null: the current layer has no pixels, or keeps them from being changed.
picture* generating_target(canvas& document)
{
    cruiser* const current = document.current_layer;
    if (!current)
        return &document;
    if (current->type == CruiserType::Group || !confirm_commit_dynamic_layer(current))
        return nullptr;
    return as_painted_layer(document.current_layer);
}

channel_item* current_channel(const canvas& document)
{
    channel_item* const item = document.current_channel_item;
    return item && item->kind >= ChannelKind::DocumentChannel ? item : nullptr;
}

// Where less is selected, more of the old value stays.
void keep_protected(const canvas& document, int row, int column, const std::vector<uint8_t>& old,
                    std::vector<uint8_t>& values)
{
    std::vector<uint32_t> selection(values.size());
    document.pixels->pb_get(row, column, int(values.size()), selection.data());
    for (size_t i = 0; i < values.size(); ++i)
        values[i] = uint8_t(values[i] + (old[i] - values[i]) * int(selection[i] >> 24) / 255);
}

void record_generate(bool of_mask, MaskSource source, bool inverted)
{
    record_script_header({generate_opcode, of_mask, 12});
    record_script_short(int16_t(source));
    record_script_short(inverted);
}

// --- Script commands: "generate_mask" and "generate_selection"

struct GenerateRecord {
    int16_t source = 1, inverted = 0;
};

bool parse_generate(const ScriptCall& call)
{
    GenerateRecord record;
    if (!call.text->ReadShort("", record.source, 1, 6))
        return false;
    record.inverted = call.text->MatchKeyword("inverted");
    if (!call.text->ExpectEnd())
        return false;
    session_put_header(*call.session, {generate_opcode, call.first_mark, 12});
    session_put_short(*call.session, record.source);
    session_put_short(*call.session, record.inverted);
    return true;
}

bool generate_command(const ScriptCall& call)
{
    if (call.mode == ScriptMode::Register) {
        register_script_keyword_unique("generate_mask", generate_command, true);
        register_script_keyword_unique("generate_selection", generate_command, false);
        register_script_opcode(generate_opcode, generate_command, ScriptNeeds::Picture);
        return true;
    }
    if (call.mode == ScriptMode::ParseText)
        return parse_generate(call);
    if (call.mode == ScriptMode::Describe)
        return session_skip_record(*call.session, call.header);
    GenerateRecord record;
    if (!session_get_short(*call.session, record.source) || !session_get_short(*call.session, record.inverted))
        return false;
    const bool of_mask = call.header.word2 & 1;
    if (call.mode == ScriptMode::PrintText)
        return script_print_line(std::string(of_mask ? "generate_mask " : "generate_selection ") +
                                 std::to_string(record.source) + (record.inverted ? " inverted" : ""));
    const auto source = MaskSource(std::clamp<int16_t>(record.source, 1, 6));
    (of_mask ? generate_mask : generate_selection)(source, record.inverted != 0);
    return true;
}

const ScriptCommands commands = {generate_command};

// --- The dialog

class SourceDialog : public CDialogHandler
{
public:
    SourceDialog(int16_t title, int16_t& source, bool& inverted)
        : CDialogHandler({.dialog = dialog_id}), m_source(source), m_inverted(inverted)
    {
        if (!IsOpen())
            return;
        uint8_t text[256];
        get_ind_string(text, interface_texts, title);
        SetWTitle(Dialog(), text);
        SetControlValue(inverted_box, m_inverted);
        Offer(MaskSource::CloneDifference, clone_points().clone_source);
        Offer(MaskSource::CloneLuminance, clone_points().clone_source);
        Offer(MaskSource::CloneMask, clone_source_has_mask());
    }

private:
    static constexpr int16_t dialog_id = 118, source_popup = 4, inverted_box = 5, source_menu = 99;

    void Offer(MaskSource source, bool offered) const
    {
        if (!offered)
            DisableItem(m_sources.Menu(), int16_t(source));
    }

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item == source_popup)
            m_sources.TrackClick();
        if (item == inverted_box)
            SetControlValue(inverted_box, m_inverted = !m_inverted);
        return Request::GoOn;
    }

    int16_t& m_source;
    bool& m_inverted;
    PopupControl m_sources{Dialog(), source_popup, source_menu, m_source};
};

void ask_and_generate(int16_t title, void (*generate)(MaskSource source, bool inverted))
{
    static int16_t last_source = int16_t(MaskSource::Luminance);
    static bool last_inverted = false;
    if (!current_document())
        return;
    int16_t source = int16_t(source_at_hand(MaskSource(last_source)));
    bool inverted = last_inverted;
    {
        SourceDialog dialog(title, source, inverted);
        if (!dialog.IsOpen() || !dialog.RunModal())
            return;
    }
    last_source = source;
    last_inverted = inverted;
    generate(MaskSource(source), inverted);
}

} // namespace

void generate_mask(MaskSource source, bool inverted)
{
    canvas* const document = current_document();
    picture* const target = document ? generating_target(*document) : nullptr;
    if (!target)
        return;
    const bool merges = !get_operation_target(document, true).rect_only;
    const Rect whole = {0, 0, document->height, document->width};
    channel_item* item = current_channel(*document);
    const Rect place = item ? MaskValues(*document, item).Place() : whole;
    const Rect area = common_rect(common_rect(document->op_rect, whole), place);
    if (is_empty_rect(area))
        return;
    if (item) {
        prepare_undo_of_mask(*document, *item, area, int16_t(generate_opcode));
    } else {
        item = add_alpha_channel(*document, {}, int16_t(generate_opcode));
        if (!item)
            return;
        select_channel_item(document, item);
        set_channel_item_shown(document, item, true);
    }
    const MaskValues mask(*document, item);
    GeneratedValues generated(*target, source, inverted);
    std::vector<uint8_t> values(static_cast<size_t>(rect_width(area))), old(values.size());
    const bool complete = for_each_row(area, [&](int v) {
        generated.Read(v, area.left, values);
        if (merges) {
            mask.Read(v, area.left, int(old.size()), old.data());
            keep_protected(*document, v, area.left, old, values);
        }
        mask.Write(v, area.left, int(values.size()), values.data());
    });
    if (!complete) {
        undo_last(true);
        return;
    }
    {
        const ScriptRecordingPause one_record;
        clear_selection(document);
    }
    record_generate(true, source, inverted);
    forget_thumbnails(item->channel);
    show_channel_change(*document);
}

void generate_selection(MaskSource source, bool inverted)
{
    canvas* const document = current_document();
    picture* const target = document ? generating_target(*document) : nullptr;
    const Rect area =
        target ? common_rect({0, 0, document->height, document->width}, get_layer_bounds(*target)) : Rect{};
    if (is_empty_rect(area))
        return;
    prepare_undo_with_selection(document, nullptr, int16_t(generate_opcode));
    forget_selection(document);
    document->selection_is_rect = false;
    GeneratedValues generated(*target, source, inverted);
    std::vector<uint8_t> values(static_cast<size_t>(rect_width(area)));
    std::vector<uint32_t> selection(values.size());
    const bool complete = for_each_row(area, [&](int v) {
        generated.Read(v, area.left, values);
        for (size_t i = 0; i < values.size(); ++i) {
            const uint32_t uncovered = target == document ? 0 : generated.Pixels()[i] >> 24;
            selection[i] = std::max<uint32_t>(values[i], uncovered) << 24;
        }
        document->pixels->pb_put_alpha(v, area.left, int(selection.size()), selection.data());
    });
    if (!complete) {
        undo_last(true);
        return;
    }
    show_new_selection(document);
    mark_document_modified(document, true);
    record_generate(false, source, inverted);
    update_last_effect_items();
}

void generate_mask_command()
{
    constexpr int16_t title = 62;
    ask_and_generate(title, generate_mask);
}

void generate_selection_command()
{
    constexpr int16_t title = 63;
    ask_and_generate(title, generate_selection);
}
