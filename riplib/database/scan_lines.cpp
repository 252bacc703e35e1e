#include <algorithm>
#include <cstring>

#include "riplib/database/runs.h"
#include "riplib/tile_manager.h"

uint32_t* ScanLineIter::PixelAt(int ahead)
{
    ptrdiff_t offset = m_offset + ahead;
    for (size_t i = m_segment; i < m_segments.size(); i++) {
        const ptrdiff_t length = m_segments[i].end - m_segments[i].begin;
        if (offset < length)
            return m_segments[i].begin + offset;
        offset -= length;
    }
    return &m_beyond;
}

void ScanLineIter::Advance(int pixels)
{
    m_offset += pixels;
    while (m_segment < m_segments.size() && m_offset >= m_segments[m_segment].end - m_segments[m_segment].begin) {
        m_offset -= m_segments[m_segment].end - m_segments[m_segment].begin;
        m_segment++;
    }
}

void IPictureDatabase::pb_get_scanline(int v, int h, int count, uint32_t* buffer, ScanLineIter& line, bool for_write)
{
    line.m_segments.clear();
    line.m_tiles.clear();
    line.m_segment = 0;
    line.m_offset = 0;

    // Parts outside the picture, and tiles that cannot be had, lie in the buffer.
    const auto use_buffer = [&](int from, int to) {
        if (from >= to)
            return;
        std::fill(buffer + from, buffer + to, m_constant_value);
        line.m_segments.push_back({buffer + from, buffer + to});
    };
    int done = 0;
    for_each_cell(*this, {v, h, count}, [&](int column, int row, const RunPart& part) {
        LockedTile tile(*this, column, row, for_write);
        if (!tile)
            return;
        use_buffer(done, part.offset);
        uint32_t* pixels = tile->GetRow(part.row) + part.column;
        line.m_segments.push_back({pixels, pixels + part.count});
        line.m_tiles.push_back(std::move(tile));
        done = part.offset + part.count;
    });
    use_buffer(done, count);
}

// --- Tiles from any position

namespace
{

// The tile that load_unaligned_tile gave a thread last.
struct HandedOutTile {
    ITile* tile = nullptr;
    bool is_copy = false;

    HandedOutTile() = default;
    HandedOutTile(const HandedOutTile&) = delete;

    void Replace(ITile* new_tile, bool copy)
    {
        GiveBack();
        tile = new_tile;
        is_copy = copy;
    }

    void GiveBack()
    {
        if (tile && is_copy)
            ITileManager::instance().ungrab_tile(tile);
        else if (tile)
            tile->Unlock();
        tile = nullptr;
    }

    ~HandedOutTile() { GiveBack(); }
};

int round_down_to_tile(int position)
{
    return (position - (position < 0 ? tile_size - 1 : 0)) / tile_size * tile_size;
}

} // namespace

ITile* IPictureDatabase::load_unaligned_tile(const Rect* position, bool force_copy) const
{
    static thread_local HandedOutTile handed_out;

    handed_out.GiveBack();
    if (!m_valid)
        return nullptr;
    const int top = round_down_to_tile(position->top);
    const int left = round_down_to_tile(position->left);
    if (top == position->top && left == position->left && !force_copy && Contains(left / tile_size, top / tile_size)) {
        handed_out.Replace(lock_tile(left / tile_size, top / tile_size, false), false);
        return handed_out.tile;
    }
    handed_out.Replace(ITileManager::instance().grab_tile(), true);
    if (!handed_out.tile)
        return nullptr;
    const Rect area = {position->top, position->left, int16_t(position->top + tile_size),
                       int16_t(position->left + tile_size)};
    std::fill_n(handed_out.tile->GetData(), tile_words, m_constant_value);
    if (!pb_get_rect(&area, handed_out.tile->GetData()))
        handed_out.GiveBack();
    return handed_out.tile;
}
