#include "tavolin/colour/colour_set_commands.h"

#include "bristlon/host/brush_variant.h"
#include "bristlon/shared/fixed_math.h"
#include "platform/toolbox/events.h"
#include "tavolin/base/dialogs/name_entry.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/colour/colour_histogram.h"
#include "tavolin/colour/colour_set_opening.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/colour/mixer_colours.h"
#include "tavolin/colour/mixer_pad.h"
#include "tavolin/colour/mixer_pixels.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/composited_pixels.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/layers/layer_flattening.h"
#include "tavolin/layers/operation_target.h"
#include "tavolin/scripts/number_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/upcalls/brush_feedback.h"

#include <algorithm>
#include <set>
#include <utility>

namespace
{

enum ScriptOpcodes : uint16_t { kNewColorSet = 118, kAddColor = 119 };

constexpr ScriptNumberField store_fields[] = {{"index", ScriptNumber::Short, 0, 255}};
constexpr NumberScriptCommand store_record = {"color_set_square_store", 133, ScriptNeeds::Nothing, store_fields};
enum VariabilityControl : uint16_t { kValueVariability = 34, kHueVariability = 35, kSaturationVariability = 36 };

int selected = -1;
std::optional<int> to_reveal; // when the list is drawn next

ColourSquare square_of_brush(uint32_t rgb)
{
    const BrushVariant& brush = current_variant();
    ColourSquare square;
    square.rgb = rgb & 0xFFFFFF;
    square.hue = nearest_fixed(brush.h_jitter);
    square.saturation = nearest_fixed(brush.s_jitter);
    square.value = nearest_fixed(brush.v_jitter);
    return square;
}

// The colours of a picture as they are; where it has too many, those that stand best for them.
class SeenColours
{
public:
    void Add(std::span<const uint32_t> pixels)
    {
        m_histogram.Add(pixels);
        for (const uint32_t pixel : pixels) {
            const uint32_t colour = pixel & 0xFFFFFF;
            Vote(m_likes[PlaceOfLikes(colour)], colour);
            if (std::exchange(m_last, colour) != colour && m_all.size() <= palette_size)
                m_all.insert(colour);
        }
    }

    std::vector<uint32_t> Palette() const
    {
        if (!m_all.empty() && m_all.size() <= palette_size)
            return {m_all.begin(), m_all.end()};
        std::vector<uint32_t> palette = m_histogram.Palette(palette_size);
        for (uint32_t& colour : palette) // flat areas keep theirs, however many their soft edges have
            if (const Likes& likes = m_likes[PlaceOfLikes(colour)]; likes.votes > 0)
                colour = likes.colour;
        return palette;
    }

private:
    // Colours that the histogram takes for one: that of more than half of the pixels wins the vote.
    struct Likes {
        uint32_t colour = 0;
        int32_t votes = 0;
    };

    static void Vote(Likes& likes, uint32_t colour)
    {
        if (likes.votes == 0)
            likes.colour = colour;
        likes.votes += likes.colour == colour ? 1 : -1;
    }

    static size_t PlaceOfLikes(uint32_t colour)
    {
        constexpr int bits = ColourHistogram::bits;
        const auto part = [colour](int shift) { return colour >> (shift + 8 - bits) & ((1u << bits) - 1); };
        return part(16) << 2 * bits | part(8) << bits | part(0);
    }

    static constexpr size_t palette_size = 256;
    static constexpr uint32_t no_colour = 0xFFFFFFFF;
    ColourHistogram m_histogram;
    std::vector<Likes> m_likes = std::vector<Likes>(size_t(1) << 3 * ColourHistogram::bits);
    uint32_t m_last = no_colour; // which often comes again
    std::set<uint32_t> m_all;    // until there are too many
};

void new_color_set_from_rect(canvas& document, const Rect& area)
{
    const BusyCursor busy;
    const int left = std::clamp<int>(area.left, 0, document.width), top = std::clamp<int>(area.top, 0, document.height);
    const int width = std::clamp<int>(area.right, left, document.width) - left;
    SeenColours seen;
    std::vector<uint32_t> row(size_t(width), 0);
    for (int y = top; y < std::min<int>(area.bottom, document.height); ++y) {
        composite_row(&document, y, left, width, row.data());
        seen.Add(row);
    }
    new_color_set_from_colors(seen.Palette());
}

// --- Script commands

bool add_color_command(const ScriptCall& call)
{
    return run_bare_script_command(call, {"add_color", kAddColor}, add_color_command, add_current_color_to_set);
}

bool new_color_set_command(const ScriptCall& call)
{
    return run_bare_script_command(call, {"new_color_set", kNewColorSet}, new_color_set_command,
                                   [] { new_empty_color_set(); });
}

bool store_command(const ScriptCall& call)
{
    return run_number_script_command(call, store_record, store_command,
                                     [](ScriptNumbers values) { store_square(values[0]); });
}

const ScriptCommands commands = {add_color_command, new_color_set_command, store_command};
const KeptWhilePlaying<color_set, use_color_set> painters;

} // namespace

bool may_edit_color_set()
{
    if (!color_set().locked || is_script_playing())
        return true;
    message_box_by_key("Color Set Locked");
    return false;
}

void append_square(ColourSquare square)
{
    square.order = int(color_set().squares.size());
    color_set().squares.push_back(std::move(square));
}

bool new_empty_color_set()
{
    if (!may_replace_color_set())
        return false;
    ColorSet empty;
    empty.rows = empty.cols = 1;
    empty.square_width = empty.square_height = 32;
    empty.text_height = 0;
    empty.spacing = 1;
    selected = -1;
    use_color_set(std::move(empty));
    color_set_changed();
    record_script_opcode(kNewColorSet);
    return true;
}

void new_color_set_from_colors(std::span<const uint32_t> colours)
{
    if (!new_empty_color_set())
        return;
    constexpr int small = 8, longest_row = 32;
    ColorSet& set = color_set();
    set.square_width = set.square_height = small;
    for (const uint32_t rgb : colours)
        if (set.IndexOf(rgb) < 0) {
            ColourSquare square;
            square.rgb = rgb & 0xFFFFFF;
            append_square(std::move(square));
        }
    const int count = int(set.squares.size());
    set.cols = std::clamp(count, 1, longest_row);
    set.rows = std::max((count + longest_row - 1) / longest_row, 1);
    color_set_changed();
}

void new_color_set_from_image(canvas& document)
{
    new_color_set_from_rect(document, {0, 0, int16_t(document.height), int16_t(document.width)});
}

void new_color_set_from_selection(canvas& document)
{
    get_operation_target(&document, true);
    new_color_set_from_rect(document, document.op_rect);
}

void new_color_set_from_layer(canvas& document)
{
    if (!document.current_layer)
        return new_color_set_from_image(document);
    const BusyCursor busy;
    const auto* layer = dynamic_cast<const picture*>(document.current_layer);
    OwnedCruiser<::layer> drawn; // of shapes, texts and groups
    if (!layer) {
        drawn.reset(flatten_to_layer(document, {&document.current_layer, 1}));
        layer = drawn.get();
    }
    if (!layer)
        return;
    SeenColours seen;
    for (int y = 0; y < layer->height; ++y)
        for (int x = 0; x < layer->width; ++x)
            if (const uint32_t pixel = picture_get_wet_pixel(layer, x, y); pixel >> 24 != 0xFF)
                seen.Add({&pixel, 1});
    new_color_set_from_colors(seen.Palette());
}

void new_color_set_from_mixer()
{
    CColorMixerPad& pad = CColorMixerPad::Instance();
    if (!pad.Create())
        return;
    SeenColours seen;
    std::vector<uint32_t> pixels(pad.Pixels().begin(), pad.Pixels().end());
    for (uint32_t& pixel : pixels)
        pixel = blend_over_background(pixel, pad.View().background);
    seen.Add(pixels);
    new_color_set_from_colors(seen.Palette());
}

void add_color_to_set(uint32_t rgb)
{
    ColorSet& set = color_set();
    if (!may_edit_color_set())
        return;
    if (set.IndexOf(rgb) >= 0 || set.squares.size() >= ColorSet::most_squares) {
        SysBeep(1);
        reveal_square(set.IndexOf(rgb));
        return;
    }
    append_square(square_of_brush(rgb));
    set.FitLayout();
    color_set_changed();
    reveal_square(int(set.squares.size()) - 1);
    record_script_opcode(kAddColor);
}

void add_current_color_to_set()
{
    add_color_to_set(current_colors().main.rgb);
}

void add_mixer_color_to_set()
{
    if (selected_mixer_colour() >= 0)
        add_color_to_set(mixer_colours()[size_t(selected_mixer_colour())]);
}

void store_square(int index)
{
    ColorSet& set = color_set();
    if (index < 0 || size_t(index) >= set.squares.size() || !may_edit_color_set())
        return;
    ColourSquare& square = set.squares[size_t(index)];
    ColourSquare stored = square_of_brush(current_colors().main.rgb);
    stored.name = square.name;
    stored.order = square.order;
    square = std::move(stored);
    color_set_changed();
    record_script_numbers(store_record, {index});
}

void take_square(int index)
{
    const ColorSet& set = color_set();
    if (index < 0 || size_t(index) >= set.squares.size())
        return;
    const ColourSquare& square = set.squares[size_t(index)];
    for (const auto& [control, value] : {std::pair{kHueVariability, square.hue},
                                         {kSaturationVariability, square.saturation},
                                         {kValueVariability, square.value}}) {
        set_brush_control(control, value);
        commit_brush_control(control);
    }
    set_selected_color_rgb(square.rgb);
}

void rename_color_set_entry(int index)
{
    ColorSet& set = color_set();
    if (index < 0 || size_t(index) >= set.squares.size() || !may_edit_color_set())
        return;
    if (const auto name = name_entry_dialog(set.squares[size_t(index)].name, NameKind::Long)) {
        set.squares[size_t(index)].name = *name;
        color_set_changed();
    }
}

void delete_selected_square()
{
    constexpr int agreed = 1;
    ColorSet& set = color_set();
    if (selected < 0 || size_t(selected) >= set.squares.size() || !may_edit_color_set() ||
        message_box_by_key("Delete Color", MessageBoxType::OkCancel) != agreed)
        return;
    set.squares.erase(set.squares.begin() + selected);
    selected = -1;
    color_set_changed();
}

int selected_square()
{
    return selected;
}

void select_square(int index)
{
    selected = index >= 0 && size_t(index) < color_set().squares.size() ? index : -1;
    RedrawObjects(objects::color_set_list, true);
}

// Selecting draws the list, which asks at once.
void reveal_square(int index)
{
    if (index >= 0 && size_t(index) < color_set().squares.size())
        to_reveal = index;
    select_square(index);
}

void show_squares_from_the_top()
{
    to_reveal = 0;
    select_square(-1);
}

std::optional<int> square_to_reveal()
{
    return std::exchange(to_reveal, std::nullopt);
}

void sort_color_set(ColourOrder order)
{
    if (!may_edit_color_set())
        return;
    color_set().Sort(order);
    selected = -1;
    color_set_changed();
}

void set_square_size(int width, int height)
{
    color_set().square_width = width;
    color_set().square_height = height;
    color_set_changed();
}

void toggle_color_set_grid()
{
    constexpr int with_grid = 1, without = 0;
    if (!may_edit_color_set())
        return;
    color_set().spacing = color_set().GridShown() ? without : with_grid;
    color_set_changed();
}

void toggle_color_set_names()
{
    constexpr int with_names = 18, without = 0;
    if (!may_edit_color_set())
        return;
    color_set().text_height = color_set().NamesShown() ? without : with_names;
    color_set_changed();
}

void toggle_color_set_lock()
{
    color_set().locked = !color_set().locked;
    show_color_set_layout();
}
