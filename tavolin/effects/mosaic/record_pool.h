#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <new>
#include <vector>

// Memory for tens of thousands of small records that come and go one by one. Records are cut from the free space of
// large blocks and never move. A block keeps account of a limited number of gaps: what is given back beyond them stays
// unused until a gap beside it is free again, or for as long as the pool lives. For one thread.
class RecordPool
{
public:
    RecordPool(uint32_t block_size, size_t most_gaps) : m_block_size(block_size), m_most_gaps(most_gaps) {}

    void* Alloc(size_t size); // not cleared; null: too large for a block, or no memory
    void Free(void* record);

    size_t BlockCount() const { return m_blocks.size(); }

private:
    struct Gap {
        uint32_t at, size;
    };
    struct Block {
        std::unique_ptr<std::byte[]> data;
        std::vector<Gap> gaps; // by their places; two of them never touch
    };
    struct alignas(std::max_align_t) Header { // in front of each record
        Block* block;
        uint32_t size; // with the header
    };

    static void* CutFrom(Block& block, uint32_t size); // null: no gap is large enough
    bool AddBlock();

    const uint32_t m_block_size;
    const size_t m_most_gaps;
    std::vector<std::unique_ptr<Block>> m_blocks;
    size_t m_current = 0; // where the last record was found
};

// The pool of all mosaics, for containers.
RecordPool& mosaic_records();

template <class Value>
struct MosaicMemory {
    using value_type = Value;

    MosaicMemory() = default;
    template <class Other>
    MosaicMemory(const MosaicMemory<Other>&)
    {
    }

    Value* allocate(size_t count)
    {
        if (void* const record = mosaic_records().Alloc(count * sizeof(Value)))
            return static_cast<Value*>(record);
        throw std::bad_alloc();
    }
    void deallocate(Value* record, size_t) { mosaic_records().Free(record); }

    friend bool operator==(MosaicMemory, MosaicMemory) { return true; }
};
