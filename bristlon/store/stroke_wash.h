#pragma once

#include "riplib/picture_database.h"

#include <vector>

struct picture_record;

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

    bool Mixes() const { return mixes_; }

    // Of a tile that the next dab changes; `wet` is what it holds now.
    Tiles At(const picture_record& target, int column, int row, const uint32_t* wet);

private:
    enum class Found : uint8_t { NotYet, Dry, Wet };

    bool MakeRoom(const picture_record& target);

    bool mixes_ = false;
    std::vector<Found> reached_; // by tile
    IPictureDatabase* found_ = nullptr;
    IPictureDatabase* own_ = nullptr;
};
extern StrokeWash stroke_wash;

} // namespace bristlon
