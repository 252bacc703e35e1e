#include "tavolin/effects/tonal/tone_tables.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/compositing/tile_compositing.h"
#include "tavolin/document/compositing/view_rendering.h"
#include "tavolin/layers/operation_target.h"

#include <algorithm>
#include <numeric>
#include <utility>

namespace
{

void use_preview_tables(const ToneTables& tables, const PreviewPlace& place = {})
{
    effect_preview_place() = place;
    PreviewTables& shown = effect_preview_tables();
    std::ranges::copy(tables.red, shown.red);
    std::ranges::copy(tables.green, shown.green);
    std::ranges::copy(tables.blue, shown.blue);
    std::ranges::copy(tables.blue, shown.mask);
    shown.active = tables != ToneTables();
}

} // namespace

ToneTables::ToneTables()
{
    std::iota(red.begin(), red.end(), uint8_t(0));
    green = blue = transparency = red;
}

ToneTable posterize_table(int levels)
{
    levels = std::clamp(levels, 2, 256);
    ToneTable table;
    for (int level = 0; level < 256; ++level)
        table[size_t(level)] = uint8_t(level * levels / 256 * 255 / (levels - 1));
    return table;
}

EffectWork map_tones(const ToneTables& tables)
{
    return [&tables](EffectSurface& surface) {
        return change_pixels(surface, [&tables](uint32_t pixel) {
            return (pixel & 0xFF000000) | uint32_t(tables.red[pixel >> 16 & 0xFF]) << 16 |
                   uint32_t(tables.green[pixel >> 8 & 0xFF]) << 8 | tables.blue[pixel & 0xFF];
        });
    };
}

TonePreview::TonePreview(canvas& document) : m_document(document)
{
    const channel_item* const edited = document.current_channel_item;
    m_shows_channel = edited && edited->kind == ChannelKind::DocumentChannel;
    if (!m_shows_channel)
        return;
    set_channel_solo_view(m_document, true);
    m_document.UpdateView();
}

TonePreview::~TonePreview()
{
    const bool changes_back = m_shows_channel || effect_preview_tables().active;
    if (m_shows_channel)
        set_channel_solo_view(m_document, false);
    use_preview_tables({});
    if (changes_back)
        m_document.UpdateView();
}

// At once: what is drawn later goes through the tables that are in use then.
void TonePreview::Show(const ToneTables& tables, bool everywhere)
{
    const Rect whole = m_document.Whole();
    if (std::exchange(m_is_everywhere, everywhere) && !everywhere) {
        use_preview_tables({});
        m_document.RefreshViewRect(whole);
    }
    const bool in_selection = !get_operation_target(&m_document, true).rect_only && !everywhere;
    const Rect area = everywhere ? whole : m_document.op_rect;
    use_preview_tables(tables, {&m_document, area, in_selection});
    m_document.RefreshViewRect(area);
}
