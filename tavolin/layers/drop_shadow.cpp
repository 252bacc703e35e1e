#include "tavolin/layers/drop_shadow.h"

#include "bristlon/host/canvas_reach.h"
#include "riplib/picture_database.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/item_numbers.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/pixels/box_blur.h"
#include "tavolin/document/rects.h"
#include "tavolin/layers/layer_flattening.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/scripts/settings_commands.h"

#include <algorithm>

namespace
{

constexpr uint16_t shadow_opcode = 348;

struct Limits {
    const char* name; // in scripts
    int16_t DropShadow::*value;
    int16_t least, greatest;
};
constexpr Limits values[] = {{"across", &DropShadow::across, -2000, 2000},
                             {"down", &DropShadow::down, -2000, 2000},
                             {"softness", &DropShadow::softness, 0, 250},
                             {"opacity", &DropShadow::opacity, 1, 100}};

Rect grown(const Rect& area, int by)
{
    const auto side = [](int value) { return int16_t(std::clamp(value, -32000, 32000)); };
    return {side(area.top - by), side(area.left - by), side(area.bottom + by), side(area.right + by)};
}

constexpr int blur_passes = 3; // nearly a bell curve

Rect softened(const Rect& area, const DropShadow& shadow)
{
    return grown(area, blur_passes * shadow.softness + 1);
}

uint8_t coverage(uint32_t pixel)
{
    return uint8_t(255 - (pixel >> 24));
}

// What a picture covers, as bytes at the place of its shadow.
ByteArea coverage_of(const picture& shown, const DropShadow& shadow)
{
    const Rect moved = moved_rect(shown.bounds, shadow.across, shadow.down);
    ByteArea covered(softened(moved, shadow), 0);
    std::vector<uint32_t> row(size_t(rect_width(moved)));
    for (int v = moved.top; v < moved.bottom; ++v) {
        read_layer_row(&shown, v - shadow.down - shown.origin_v, moved.left - shadow.across - shown.origin_h,
                       int(row.size()), row.data());
        std::ranges::transform(row, covered.Row(v) + (moved.left - covered.bounds.left), coverage);
    }
    return covered;
}

// The same for the tile of a pattern, and what the tiles around it add to soft edges.
ByteArea coverage_in_pattern(const canvas& document, const picture& shown, const DropShadow& shadow)
{
    ByteArea covered(softened(document.Whole(), shadow), 0);
    std::vector<uint32_t> row(size_t(rect_width(covered.bounds)));
    const auto read = [&](int v, int h, int count, uint32_t* pixels) {
        std::fill_n(pixels, count, clear_pixel);
        const int first = std::max<int>(h, shown.bounds.left), end = std::min<int>(h + count, shown.bounds.right);
        if (v >= shown.bounds.top && v < shown.bounds.bottom && first < end)
            read_layer_row(&shown, v - shown.origin_v, first - shown.origin_h, end - first, pixels + first - h);
    };
    for (int v = covered.bounds.top; v < covered.bounds.bottom; ++v) {
        bristlon::read_pattern(document, v - shadow.down, covered.bounds.left - shadow.across, int(row.size()),
                               row.data(), read);
        std::ranges::transform(row, covered.Row(v), coverage);
    }
    return covered;
}

layer* make_shadow(canvas& document, const picture& shown, const DropShadow& shadow)
{
    const bool repeats = document.wrap_on && shadow.over_edges;
    ByteArea covered = repeats ? coverage_in_pattern(document, shown, shadow) : coverage_of(shown, shadow);
    for (int pass = 0; pass < blur_passes && shadow.softness > 0; ++pass)
        box_blur(covered, covered.bounds, shadow.softness * 0x10000);
    const Rect area = repeats ? document.Whole() : covered.bounds;
    layer* const made = new_layer_for_rect(&document, area, clear_pixel);
    if (!made)
        return nullptr;
    const int width = rect_width(area);
    std::vector<uint32_t> row(size_t(width), 0);
    for (int v = area.top; v < area.bottom; ++v) {
        const uint8_t* const values = covered.Row(v) + (area.left - covered.bounds.left);
        std::transform(values, values + width, row.begin(), [](uint8_t value) { return uint32_t(255 - value) << 24; });
        made->pixels->pb_put(v - made->origin_v, area.left - made->origin_h, width, row.data());
    }
    made->opacity = uint16_t(shadow.opacity * 0xFFFF / 100);
    made->masking_on = true;
    return made;
}

// --- Script command

constexpr SettingsCommand record = {"create_drop_shadow", shadow_opcode,
                                    ScriptNeeds::Picture | ScriptNeeds::CurrentLayer};

std::vector<ScriptSetting> settings_of(DropShadow& shadow)
{
    std::vector<ScriptSetting> settings;
    for (const Limits& one : values)
        settings.push_back(short_setting(one.name, shadow.*one.value, {double(one.least), double(one.greatest)}));
    settings.push_back(short_setting("over_edges", shadow.over_edges, {0, 1}).MayBeMissing());
    return settings;
}

bool shadow_command(const ScriptCall& call)
{
    DropShadow shadow = {.over_edges = 0};
    bool made = true;
    const bool done = run_settings_command(call, record, shadow_command, settings_of(shadow), [&] {
        for (const Limits& one : values)
            shadow.*one.value = std::clamp(shadow.*one.value, one.least, one.greatest);
        canvas* const document = current_document();
        made = document && add_drop_shadow(*document, shadow);
    });
    return done && made;
}

const ScriptCommands commands = {shadow_command};

// --- Dialog

class ShadowDialog : public CDialogHandler
{
public:
    explicit ShadowDialog(const DropShadow& last) : CDialogHandler({.dialog = dialog_id}), wanted(last)
    {
        constexpr int16_t whole_text = 32767;
        if (!IsOpen())
            return;
        for (int16_t i = 0; i < int16_t(std::size(values)); ++i)
            SetItemNumber(int16_t(first_field + i), wanted.*values[i].value);
        SelectDialogItemText(Dialog(), first_field, 0, whole_text);
    }

    DropShadow wanted;

protected:
    bool Accept() override
    {
        for (int16_t i = 0; i < int16_t(std::size(values)); ++i)
            if (!get_item_short(ItemHandle(int16_t(first_field + i)), &(wanted.*values[i].value), values[i].least,
                                values[i].greatest))
                return false;
        return true;
    }

private:
    static constexpr int16_t dialog_id = 565, first_field = 3;
};

} // namespace

bool add_drop_shadow(canvas& document, const DropShadow& shadow)
{
    cruiser* const current = document.current_layer;
    if (!current)
        return false;
    const BusyCursor busy;
    cruiser* const items[] = {current};
    const OwnedCruiser<layer> shown(flatten_to_layer(document, items));
    layer* const made = shown ? make_shadow(document, *shown, shadow) : nullptr;
    if (!made) {
        show_alert_message(message_no_new_layer);
        return false;
    }
    made->name = StringTable::Instance().Lookup(L"Drop Shadow", L"Name");
    add_object_below(&document, made, *current, shadow_opcode,
                     [recorded = shadow]() mutable { record_settings(record, settings_of(recorded)); });
    return true;
}

void drop_shadow_command()
{
    static DropShadow last;
    canvas* const document = current_document();
    if (!document || !document->current_layer)
        return;
    ShadowDialog dialog(last);
    if (!dialog.IsOpen() || !dialog.RunModal())
        return;
    last = dialog.wanted;
    add_drop_shadow(*document, last);
}
