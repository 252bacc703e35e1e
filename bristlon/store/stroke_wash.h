#pragma once

#include "riplib/picture_database.h"

#include <vector>

struct PictureRecord;

namespace bristlon
{

// Washes that mix with what was wet before them: dabs of a stroke work on paint of its own, as if on dry paper, and the
// picture gets both together. So a stroke stays even, and yellow over blue turns green.
//
// Only tiles that were wet when the stroke reached them are kept twice.
class StrokeWash
{
public:
    // Null where the stroke paints alone.
    struct Tiles {
        LockedTile found; // wet paint that lay there before it
        LockedTile own;   // what it has laid since
    };

    void Begin(); // a stroke of the current brush
    void End();
    void TakePaintAsFound(); // all that is wet now, since something else changed it

    bool Mixes() const { return m_mixes; }

    // Of a tile that the next dab changes; `wet` is what it holds now.
    Tiles At(const PictureRecord& target, int column, int row, const uint32_t* wet);

private:
    enum class Found : uint8_t { NotYet, Dry, Wet };

    bool MakeRoom(const PictureRecord& target);

    bool m_mixes = false;
    std::vector<Found> m_reached; // by tile
    IPictureDatabase* m_found = nullptr;
    IPictureDatabase* m_own = nullptr;
};
extern StrokeWash stroke_wash;

} // namespace bristlon
