#include "tavolin/materials/weave.h"

#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "platform/drawing/bitmap.h"
#include "tavolin/materials/sequence_language.h"

#include <algorithm>

namespace
{

constexpr size_t record_size = 6420, text_room = 1024;
constexpr uint16_t record_version = 1;
constexpr char shaft_symbols[] = ".1234567890ABCDEFGHIJKLMNOPQRSTUVWXYZ";
constexpr uint32_t gap_color = 0x000000;

enum Field : size_t {
    kVersion = 0,
    kWarpWidth = 2,
    kWarpGap = 4,
    kWeftWidth = 6,
    kWeftGap = 8,
    kWarpOrder = 12, // four texts
    kShafts = 4108,
    kTreadles = 4110,
    kLifted = 4112,
    kColorCount = 5136,
    kColorSymbols = 5140,
    kColors = 5396,
};
constexpr int most_colors = 256, widest_thread = 64;

// Records that the toolbox has read have the machine's order already.
class Record
{
public:
    explicit Record(std::span<const uint8_t> bytes)
        : m_bytes(bytes), m_high_first(bytes[kVersion + 1] == record_version)
    {
    }

    uint32_t Number(size_t place, size_t size) const
    {
        uint32_t value = 0;
        for (size_t i = 0; i < size; ++i)
            value = value << 8 | m_bytes[place + (m_high_first ? i : size - 1 - i)];
        return value;
    }
    std::string Text(size_t place, size_t room) const
    {
        const auto text = m_bytes.subspan(place, room);
        return {text.begin(), std::ranges::find(text, 0)};
    }

private:
    const std::span<const uint8_t> m_bytes;
    const bool m_high_first;
};

// A thread is round: its edges lie in its own shade.
uint32_t shaded(uint32_t color, int across, int width)
{
    constexpr uint16_t edge_shade = 0x3000;
    const bool at_edge = width > 2 && (across == 0 || across == width - 1);
    return at_edge ? blend_pixels(color, 0, edge_shade) : color;
}

int floor_div(int a, int b)
{
    return a >= 0 ? a / b : -((b - 1 - a) / b);
}

} // namespace

std::optional<WeavingDraft> read_weaving_draft(std::span<const uint8_t> bytes)
{
    if (bytes.size() < record_size)
        return {};
    const Record record(bytes);
    WeavingDraft draft;
    draft.warp = {int(record.Number(kWarpWidth, 2)), int(record.Number(kWarpGap, 2)),
                  record.Text(kWarpOrder, text_room), record.Text(kWarpOrder + 2 * text_room, text_room)};
    draft.weft = {int(record.Number(kWeftWidth, 2)), int(record.Number(kWeftGap, 2)),
                  record.Text(kWarpOrder + text_room, text_room), record.Text(kWarpOrder + 3 * text_room, text_room)};
    draft.shafts = int(record.Number(kShafts, 2));
    draft.treadles = int(record.Number(kTreadles, 2));
    const auto count = record.Number(kColorCount, 4);
    const auto within = [](int value, int least, int most) { return value >= least && value <= most; };
    for (const WeavingDraft::Threads& threads : {draft.warp, draft.weft})
        if (!within(threads.width, 1, widest_thread) || !within(threads.gap, 0, widest_thread))
            return {};
    if (record.Number(kVersion, 2) != record_version || !within(draft.shafts, 1, WeavingDraft::most_shafts) ||
        !within(draft.treadles, 1, WeavingDraft::most_shafts) || count < 1 || count > most_colors)
        return {};
    for (size_t i = 0; i < WeavingDraft::most_shafts * WeavingDraft::most_shafts; ++i)
        draft.lifted[i / WeavingDraft::most_shafts][i % WeavingDraft::most_shafts] = bytes[kLifted + i] != 0;
    for (size_t i = 0; i < count; ++i) {
        draft.color_symbols += char(bytes[kColorSymbols + i]);
        draft.colors.push_back(record.Number(kColors + 4 * i, 4) & 0xFFFFFF);
    }
    return draft;
}

std::vector<uint8_t> write_weaving_draft(const WeavingDraft& draft)
{
    std::vector<uint8_t> record(record_size);
    const auto put = [&record](size_t place, size_t size, uint32_t value) {
        for (size_t i = size; i-- > 0; value >>= 8)
            record[place + i] = uint8_t(value);
    };
    put(kVersion, 2, record_version);
    put(kWarpWidth, 2, uint32_t(draft.warp.width));
    put(kWarpGap, 2, uint32_t(draft.warp.gap));
    put(kWeftWidth, 2, uint32_t(draft.weft.width));
    put(kWeftGap, 2, uint32_t(draft.weft.gap));
    size_t place = kWarpOrder;
    for (const std::string* text : {&draft.warp.order, &draft.weft.order, &draft.warp.colors, &draft.weft.colors}) {
        std::copy_n(text->begin(), std::min(text->size(), text_room - 1), record.begin() + ptrdiff_t(place));
        place += text_room;
    }
    put(kShafts, 2, uint32_t(draft.shafts));
    put(kTreadles, 2, uint32_t(draft.treadles));
    for (size_t i = 0; i < WeavingDraft::most_shafts * WeavingDraft::most_shafts; ++i)
        record[kLifted + i] = draft.lifted[i / WeavingDraft::most_shafts][i % WeavingDraft::most_shafts];
    const size_t count = std::min<size_t>(std::min(draft.colors.size(), draft.color_symbols.size()), most_colors);
    put(kColorCount, 4, uint32_t(count));
    for (size_t i = 0; i < count; ++i) {
        record[kColorSymbols + i] = uint8_t(draft.color_symbols[i]);
        put(kColors + 4 * i, 4, draft.colors[i]);
    }
    return record;
}

std::optional<Cloth::Threads> Cloth::Prepare(const WeavingDraft& draft, const WeavingDraft::Threads& threads, int limit)
{
    const SequenceLanguage shafts(shaft_symbols), colors(draft.color_symbols);
    const std::optional<std::string> order = shafts.Evaluate(threads.order), dyed = colors.Evaluate(threads.colors);
    if (!order || order->empty() || !dyed || dyed->empty() || draft.colors.empty())
        return {};
    Threads prepared = {threads.width, threads.width + threads.gap, {}, {}};
    for (const char symbol : *order)
        prepared.order.push_back(uint8_t(std::clamp(shafts.IndexOf(symbol) - 1, 0, limit - 1)));
    for (const char symbol : *dyed)
        prepared.colors.push_back(draft.colors[std::min<size_t>(colors.IndexOf(symbol), draft.colors.size() - 1)]);
    return prepared;
}

std::optional<Cloth> Cloth::Weave(const WeavingDraft& draft)
{
    const std::optional<Threads> warp = Prepare(draft, draft.warp, draft.shafts);
    const std::optional<Threads> weft = Prepare(draft, draft.weft, draft.treadles);
    if (!warp || !weft)
        return {};
    Cloth cloth;
    cloth.m_warp = *warp;
    cloth.m_weft = *weft;
    cloth.m_lifted = draft.lifted;
    return cloth;
}

void Cloth::GetRun(int row, int column, int count, uint32_t* pixels) const
{
    const int thread_below = floor_div(row, m_weft.pitch), down = row - thread_below * m_weft.pitch;
    const bool has_weft = down < m_weft.width;
    const auto& lifted = m_lifted[m_weft.order[size_t(wrapped(thread_below, int(m_weft.order.size())))]];
    const uint32_t weft =
        shaded(m_weft.colors[size_t(wrapped(thread_below, int(m_weft.colors.size())))], down, m_weft.width);
    for (int h = column; h < column + count; ++h) {
        const int thread = floor_div(h, m_warp.pitch), across = h - thread * m_warp.pitch;
        const bool has_warp = across < m_warp.width;
        const bool warp_above = has_warp && lifted[m_warp.order[size_t(wrapped(thread, int(m_warp.order.size())))]];
        if (has_warp && (warp_above || !has_weft))
            *pixels++ = shaded(m_warp.colors[size_t(wrapped(thread, int(m_warp.colors.size())))], across, m_warp.width);
        else
            *pixels++ = has_weft ? weft : gap_color;
    }
}

std::shared_ptr<const NativeBitmap> cloth_picture(const Cloth& cloth, int width, int height)
{
    auto picture = std::make_shared<NativeBitmap>(width, height);
    for (int v = 0; v < height; ++v) {
        uint32_t* const row = picture->Row(v);
        cloth.GetRun(v, 0, width, row);
        std::for_each_n(row, width, [](uint32_t& pixel) { pixel |= 0xFF000000; });
    }
    return picture;
}
