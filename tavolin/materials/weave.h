#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

class NativeBitmap;

// How a cloth is woven. The sequences are texts of sequence_language.h; threads run through shafts, and every treadle
// lifts some of them.
struct WeavingDraft {
    static constexpr int most_shafts = 32;

    struct Threads {
        int width = 2;      // pixels
        int gap = 0;        // to the next one
        std::string order;  // through the shafts, or on the treadles
        std::string colors; // symbols of the palette
    };
    Threads warp, weft;
    int shafts = 4;
    int treadles = 4;
    std::array<std::array<bool, most_shafts>, most_shafts> lifted = {}; // by treadle and shaft

    std::string color_symbols;
    std::vector<uint32_t> colors; // 0x00RRGGBB, one for each symbol
};

// The record 'WEAV' of a library; nothing when it does not hold what it claims.
std::optional<WeavingDraft> read_weaving_draft(std::span<const uint8_t> record);
std::vector<uint8_t> write_weaving_draft(const WeavingDraft& draft); // with high bytes first, as files have it

// The cloth itself, endless in all directions.
class Cloth
{
public:
    static std::optional<Cloth> Weave(const WeavingDraft& draft); // nothing when a sequence makes no sense

    void GetRun(int row, int column, int count, uint32_t* pixels) const; // 0x00RRGGBB

private:
    struct Threads {
        int width, pitch;
        std::vector<uint8_t> order; // shafts or treadles from 0
        std::vector<uint32_t> colors;
    };
    static std::optional<Threads> Prepare(const WeavingDraft& draft, const WeavingDraft::Threads& threads, int limit);

    Threads m_warp, m_weft;
    decltype(WeavingDraft::lifted) m_lifted;
};

std::shared_ptr<const NativeBitmap> cloth_picture(const Cloth& cloth, int width, int height);
