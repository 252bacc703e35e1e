#pragma once

#include "platform/toolbox/types.h"

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

// How a press prints the colours of the screen, and how its inks look. Colours are 0x00RRGGBB, inks 0xCCMMYYKK, 255
// being full ink.

class SeparationTables
{
public:
    // From the records 'QWEP' and 'QWMX' as files have them. Null when they are not sound.
    static std::unique_ptr<SeparationTables> Build(std::span<const uint8_t> parameters,
                                                   std::span<const uint8_t> lattice);

    uint32_t ToInks(uint32_t colour) const;
    uint32_t ToColour(uint32_t inks) const;

private:
    struct Primary {
        int16_t red, green, blue; // 4096 is 1
    };

    SeparationTables() = default;
    bool ReadPrimaries(std::span<const uint8_t> lattice);
    void ReadOutput(std::span<const uint8_t> lattice);
    void ReadCoverages(std::span<const uint8_t> parameters);
    bool ReadLattice(std::span<const uint8_t> parameters, std::span<const uint8_t> lattice);

    int m_inks = 3;
    bool m_separate_curves = false;
    std::array<Primary, 16> m_primaries = {}; // of every combination of inks: cyan is bit 0
    std::array<uint8_t, 1025> m_output = {};
    std::array<std::array<int16_t, 256>, 4> m_coverages = {}; // 32767 is full
    int m_grid = 2;
    std::vector<std::array<int16_t, 4>> m_nodes;
    std::array<int32_t, 256> m_cells = {};     // of the lattice, for every level
    std::array<int16_t, 256> m_fractions = {}; // within the cell; 32768 is the next one
};

// --- The tables in use. Whoever loaded them for one piece of work frees them afterwards.

// The set of that name; false after a message when there is none.
bool load_separation_tables(const std::string& name);
bool separation_tables_loaded();
void free_separation_tables();

// Loads the set that the program prints with, unless there is one already, for as long as it lives.
class SeparationTablesInUse
{
public:
    SeparationTablesInUse();
    ~SeparationTablesInUse();
    SeparationTablesInUse(const SeparationTablesInUse&) = delete;
    SeparationTablesInUse& operator=(const SeparationTablesInUse&) = delete;
    explicit operator bool() const { return separation_tables_loaded(); }

private:
    bool m_loaded_here;
};

// Without tables nothing is converted. `from` and `to` may be the same.
void rgb_to_cmyk_run(std::span<const uint32_t> from, uint32_t* to);
void rgb_to_separation_plate(std::span<const uint32_t> from, uint8_t* to, int plate); // 0 cyan to 3 black
void cmyk_to_rgb_run(std::span<const uint32_t> from, uint32_t* to);

// For a press. Paper holds no more than 300% of ink: where there would be more, black stays, and the others give way.
void rgb_to_printed_inks(std::span<const uint32_t> from, uint32_t* to);
void rgb_to_printed_plate(std::span<const uint32_t> from, uint8_t* to, int plate);
