#pragma once

#include "tavolin/effects/vintrel/vintrel_program.h"

#include "platform/toolbox/types.h"

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

class SeparationTablesInUse;

// Runs a program on rows of pixels. Values are 4.12: 4096 is 1, and what does not fit stays at -8 or just below 8.
class VintrelRunner
{
public:
    // `area` is what the rows belong to; its origin is that of its places in the document. The same noise gives the
    // same random values.
    VintrelRunner(const VintrelProgram& program, const Rect& area, Point origin, uint32_t noise);
    ~VintrelRunner();
    VintrelRunner(const VintrelRunner&) = delete;
    VintrelRunner& operator=(const VintrelRunner&) = delete;

    bool IsReady() const { return m_ready; } // false: it reads inks, and there are no tables for them
    const VintrelUse& Use() const { return m_use; }

    // From any thread: a row of the area, and what the second picture has there. Both have the area's width.
    void Run(int v, std::span<uint32_t> first, std::span<uint32_t> second) const;

private:
    using Values = int16_t*;
    struct Scratch;
    struct Row;

    const int16_t* Fetch(const Row& row, const VintrelOperand& operand) const;
    void FetchChannel(const Row& row, const VintrelOperand& operand, Values to) const;
    void FetchPlace(const Row& row, VintrelCode code, Values to) const;
    void Store(const Row& row, const VintrelOperand& channel, const int16_t* values) const;
    void Do(const Row& row, const VintrelInstruction& instruction) const;

    const VintrelProgram m_program;
    const VintrelUse m_use;
    const Rect m_area;
    const Point m_origin;
    const uint32_t m_noise;
    const size_t m_width;
    bool m_ready = true;
    std::unique_ptr<SeparationTablesInUse> m_inks;
    std::array<int16_t, 20> m_colours = {}; // components of the painter's two
    std::vector<int16_t> m_across, m_random_columns;
    mutable std::vector<Scratch> m_scratch; // one a thread
};
