#include "tavolin/effects/mosaic/record_pool.h"

#include "riplib/rip.h"

#include <algorithm>

void* RecordPool::Alloc(size_t size)
{
    constexpr size_t unit = alignof(Header);
    if (size >= m_block_size)
        return nullptr;
    const size_t needed = (size + unit - 1) / unit * unit + sizeof(Header);
    if (needed > m_block_size)
        return nullptr;
    for (size_t i = 0; i < m_blocks.size(); ++i) {
        const size_t at = (m_current + i) % m_blocks.size();
        if (void* const record = CutFrom(*m_blocks[at], uint32_t(needed))) {
            m_current = at;
            return record;
        }
    }
    return AddBlock() ? CutFrom(*m_blocks[m_current], uint32_t(needed)) : nullptr;
}

void* RecordPool::CutFrom(Block& block, uint32_t size)
{
    const auto gap = std::ranges::find_if(block.gaps, [size](const Gap& free) { return free.size >= size; });
    if (gap == block.gaps.end())
        return nullptr;
    auto* const header = new (&block.data[gap->at]) Header{&block, size};
    gap->at += size;
    gap->size -= size;
    if (!gap->size)
        block.gaps.erase(gap);
    return header + 1;
}

bool RecordPool::AddBlock()
{
    if (!RIP_instance().GetTileManager().memory_prep(m_block_size))
        return false;
    auto block = std::make_unique<Block>();
    block->data.reset(new (std::nothrow) std::byte[m_block_size]);
    if (!block->data)
        return false;
    block->gaps.reserve(m_most_gaps);
    block->gaps.push_back({0, m_block_size});
    m_blocks.push_back(std::move(block));
    m_current = m_blocks.size() - 1;
    return true;
}

void RecordPool::Free(void* record)
{
    const Header* const header = static_cast<Header*>(record) - 1;
    Block& block = *header->block;
    const auto at = uint32_t(reinterpret_cast<const std::byte*>(header) - block.data.get());
    const uint32_t size = header->size;
    const auto behind = std::ranges::lower_bound(block.gaps, at, {}, &Gap::at);
    const bool touches_behind = behind != block.gaps.end() && behind->at == at + size;
    if (behind != block.gaps.begin()) {
        const auto before = behind - 1;
        if (before->at + before->size == at) {
            before->size += size + (touches_behind ? behind->size : 0);
            if (touches_behind)
                block.gaps.erase(behind);
            return;
        }
    }
    if (touches_behind)
        *behind = {at, behind->size + size};
    else if (block.gaps.size() < m_most_gaps)
        block.gaps.insert(behind, {at, size});
}

RecordPool& mosaic_records()
{
    constexpr uint32_t block_size = 60000;
    constexpr size_t most_gaps = 300;
    static auto& pool = *new RecordPool(block_size, most_gaps); // tiles of documents that end with the program need it
    return pool;
}
