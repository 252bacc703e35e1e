#include "tavolin/masks/generated_masks.h"

#include "bristlon/shared/pixels.h"
#include "bristlon/store/clone.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/popup_control.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/pixels/colour_blending.h"
#include "tavolin/document/rects.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/engine/paper_grain.h"
#include "tavolin/layers/plugin_layers.h"
#include "tavolin/masks/computed_masks.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/upcalls/selections.h"

#include <algorithm>
#include <cstdlib>
#include <string>
#include <vector>

namespace
{

constexpr uint16_t generate_opcode = 104;
constexpr int16_t interface_texts = 400;

// --- The values

int distance(uint32_t a, uint32_t b)
{
    return std::abs(red_of(a) - red_of(b)) + std::abs(green_of(a) - green_of(b)) + std::abs(blue_of(a) - blue_of(b));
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

void compute_values(const ComputedRun& run, MaskSource source)
{
    const auto v = to_short(run.row), h = to_short(run.column), count = to_short(int(run.values.size()));
    const uint32_t colour = current_colors().main.rgb;
    std::vector<uint32_t> other(run.values.size());
    switch (source) {
    case MaskSource::Paper:
        get_grain_run(v, h, count, run.values.data());
        break;
    case MaskSource::CloneDifference:
        clone_get(v, h, count, other.data());
        std::ranges::transform(run.pixels, other, run.values.begin(),
                               [](uint32_t a, uint32_t b) { return uint8_t(distance(a, b) / 3); });
        break;
    case MaskSource::CloneMask:
        clone_get(v, h, count, other.data());
        std::ranges::transform(other, run.values.begin(), [](uint32_t pixel) { return uint8_t(pixel >> 24); });
        break;
    case MaskSource::CloneLuminance:
        clone_get_lum(v, h, count, other.data());
        std::ranges::transform(other, run.values.begin(), luminance_of);
        break;
    case MaskSource::ColourDistance:
        std::ranges::transform(run.pixels, run.values.begin(), [colour](uint32_t pixel) {
            return uint8_t(std::min(255, 10 * distance(pixel, colour)));
        });
        break;
    case MaskSource::Luminance:
        std::ranges::transform(run.pixels, run.values.begin(), luminance_of);
        break;
    }
}

ComputeValues values_from(MaskSource source, bool inverted)
{
    return [source = source_at_hand(source), inverted](const ComputedRun& run) {
        compute_values(run, source);
        if (inverted)
            std::ranges::transform(run.values, run.values.begin(), [](uint8_t value) { return uint8_t(255 - value); });
    };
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
    (of_mask ? generate_mask : generate_selection)(*current_document(), source, record.inverted != 0);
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

void ask_and_generate(canvas& document, int16_t title,
                      void (*generate)(canvas& document, MaskSource source, bool inverted))
{
    static int16_t last_source = int16_t(MaskSource::Luminance);
    static bool last_inverted = false;
    int16_t source = int16_t(source_at_hand(MaskSource(last_source)));
    bool inverted = last_inverted;
    {
        SourceDialog dialog(title, source, inverted);
        if (!dialog.IsOpen() || !dialog.RunModal())
            return;
    }
    last_source = source;
    last_inverted = inverted;
    generate(document, MaskSource(source), inverted);
}

} // namespace

void generate_mask(canvas& document, MaskSource source, bool inverted)
{
    const picture* const computed_from = committed_picture(document);
    if (computed_from && compute_channel(document, *computed_from, int16_t(generate_opcode),
                                         ChannelTarget::CurrentOrNew, values_from(source, inverted)))
        record_generate(true, source, inverted);
}

void generate_selection(canvas& document, MaskSource source, bool inverted)
{
    const picture* const computed_from = committed_picture(document);
    if (computed_from &&
        compute_selection(document, *computed_from, int16_t(generate_opcode), values_from(source, inverted)))
        record_generate(false, source, inverted);
}

void generate_mask_command(canvas& document)
{
    constexpr int16_t title = 62;
    ask_and_generate(document, title, generate_mask);
}

void generate_selection_command(canvas& document)
{
    constexpr int16_t title = 63;
    ask_and_generate(document, title, generate_selection);
}
