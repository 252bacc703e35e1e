#include "tavolin/brushes/captured_dab.h"

#include "platform/drawing/bitmap.h"
#include "platform/toolbox/paths.h"
#include "riplib/picture_database.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/brushes/applied_brush.h"
#include "tavolin/brushes/brush_dab.h"
#include "tavolin/brushes/brush_kind.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/dab_preview.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/picture_queries.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"

namespace
{

constexpr uint16_t capture_opcode = 124;
constexpr int greatest_side = 0x7FFF;

int sum_of_colours(uint32_t pixel)
{
    return int(pixel >> 16 & 0xFF) + int(pixel >> 8 & 0xFF) + int(pixel & 0xFF);
}

uint8_t grey(uint32_t pixel)
{
    return uint8_t((sum_of_colours(pixel) + 1) / 3);
}

CapturedDab dab_of_canvas(const canvas& document, const Rect& area)
{
    CapturedDab dab = {{}, int16_t(area.bottom - area.top), int16_t(area.right - area.left)};
    std::vector<uint32_t> row(size_t(dab.width));
    for (int v = area.top; v < area.bottom; ++v) {
        database_ref_get(document.pixels)->pb_get(v, area.left, dab.width, row.data());
        if (has_wet_paint(document))
            apply_wet_paint(document, v, area.left, dab.width, row.data());
        std::transform(row.begin(), row.end(), std::back_inserter(dab.pixels),
                       [](uint32_t pixel) { return uint8_t(255 - sum_of_colours(pixel) / 3); });
    }
    return dab;
}

bool capture_command(const ScriptCall& call)
{
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("capture_brush", capture_command);
        register_script_opcode(capture_opcode, capture_command, ScriptNeeds::Picture | ScriptNeeds::SelectionOrLayer);
        return true;
    case ScriptMode::ParseText:
        session_put_header(*call.session, {capture_opcode, 0, 8});
        return true;
    case ScriptMode::PrintText:
        return script_print_line("capture_brush");
    case ScriptMode::PlayBack:
        capture_dab();
        return true;
    case ScriptMode::Describe:
        return true;
    }
    return false;
}

const ScriptCommands commands = {capture_command};

} // namespace

void capture_dab()
{
    canvas* const document = current_document();
    bool is_rectangle = false;
    if (!document || has_current_layer(document) || !picture_has_selection(document, &is_rectangle) || !is_rectangle)
        return;
    CapturedDab dab = dab_of_canvas(*document, document->op_rect);
    const bool paints = std::ranges::any_of(dab.pixels, [](uint8_t paint) { return paint > 0; });
    if (!paints && !is_script_playing())
        message_box_by_key("Nothing Painted");
    else if (paint_with_dab(std::move(dab)))
        record_script_opcode(capture_opcode);
}

bool paint_with_dab(CapturedDab dab)
{
    const BrushVariant variant_before = current_variant();
    CapturedDab dab_before = std::exchange(engine_state().captured_dab, std::move(dab));
    current_variant().dab_type = DabType::Captured;
    engine_state().applied_variant.radius = 0; // its dabs show the image before
    {
        const ScriptRecordingPause pause; // playing the command builds the dab, too
        if (is_dab_rebuild_enabled() && rebuild_brush_dab_if_stale(true) > 0) {
            engine_state().captured_dab = std::move(dab_before);
            current_variant() = variant_before;
            apply_current_variant(false);
            return false;
        }
    }
    show_brush_kind();
    refresh_dab_preview(true);
    return true;
}

const uint8_t* captured_dab_in_use()
{
    const std::vector<uint8_t>& pixels = engine_state().captured_dab.pixels;
    return current_variant().dab_type == DabType::Captured && !pixels.empty() ? pixels.data() : nullptr;
}

CapturedDab read_captured_dab(const std::filesystem::path& file)
{
    const std::unique_ptr<NativeBitmap> image = file.empty() ? nullptr : load_bitmap(to_wide(file));
    if (!image || image->Empty() || image->Width() > greatest_side || image->Height() > greatest_side)
        return {};
    CapturedDab dab = {{}, int16_t(image->Height()), int16_t(image->Width())};
    for (int v = 0; v < dab.height; ++v)
        std::transform(image->Row(v), image->Row(v) + dab.width, std::back_inserter(dab.pixels), grey);
    return dab;
}

CapturedDab captured_dab_of(const BrushName& brush)
{
    if (brush == current_brush() && captured_dab_in_use())
        return engine_state().captured_dab; // no file may have it yet
    std::filesystem::path files[] = {custom_captured_dab(brush), find_variant_file(brush, VariantFile::CapturedDab)};
    if (is_script_playing()) // as it is defined: scripts tell what was changed
        std::swap(files[0], files[1]);
    CapturedDab dab = read_captured_dab(files[0]);
    return dab.pixels.empty() ? read_captured_dab(files[1]) : dab;
}

bool is_same_dab(const CapturedDab& a, const CapturedDab& b)
{
    constexpr int file_noise = 8;
    return a.height == b.height && a.width == b.width && std::ranges::equal(a.pixels, b.pixels, [](int one, int other) {
               return std::abs(one - other) <= file_noise;
           });
}

void load_current_dab_image()
{
    engine_state().applied_variant.radius = 0; // its dabs show another image
    engine_state().captured_dab = {};
    engine_state().captured_dab = captured_dab_of(current_brush());
}

DabLoan::DabLoan(const BrushVariant& variant, const BrushName& brush)
    : DabLoan(variant, variant.dab_type == DabType::Captured ? captured_dab_of(brush) : CapturedDab{})
{
}

DabLoan::DabLoan(const BrushVariant& variant, CapturedDab dab)
{
    if (variant.dab_type != DabType::Captured || dab == engine_state().captured_dab)
        return;
    m_painters = std::exchange(engine_state().captured_dab, std::move(dab));
    engine_state().applied_variant.radius = 0;
}

DabLoan::~DabLoan()
{
    if (!m_painters)
        return;
    engine_state().captured_dab = std::move(*m_painters);
    if (captured_dab_in_use())
        build_variant_dab(false);
}
