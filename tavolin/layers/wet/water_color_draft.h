#pragma once

#include "tavolin/engine/paper_grain.h"
#include "tavolin/layers/wet/parted_work.h"
#include "tavolin/layers/wet/water_color_layer.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <tuple>

// A step of the flow that is prepared in short parts, beside the layer. The layer takes all of it at once, in the end:
// until then it stays as it was, and whatever happens to it, a stroke or an undo, only makes the draft void.
class WaterColorDraft
{
public:
    // Null: no memory, or the layer is so large that its wet parts would take too much of it twice.
    static std::unique_ptr<WaterColorDraft> Of(water_color_layer& flowing);

    bool IsFor(const water_color_layer& flowing) const; // as it is now
    bool DoPart() { return m_work.DoPart(); }           // false: the step is complete

    // The layer makes the step. False when memory or disk failed the draft.
    bool Lay(Rect& changed);

    struct Tile {
        int column, row;
    };

private:
    struct Release {
        void operator()(water_color_layer* copy) const { release_cruiser(copy); }
    };
    // What a step depends on besides the pixels.
    using Conditions = std::tuple<std::string, const uint8_t*, GrainState, int16_t, int16_t, int16_t, int16_t, int16_t,
                                  int16_t, int16_t, int16_t>;
    static Conditions ConditionsOf(const water_color_layer& flowing);

    explicit WaterColorDraft(water_color_layer& flowing);
    PartedWork Prepare();
    void TakeTiles(std::span<const Tile> tiles);

    water_color_layer& m_layer; // may be gone: only for who has asked IsFor
    const uint64_t m_period;
    const Conditions m_conditions;
    const water_color_layer::Wetness m_wet;
    const WaterFlow m_flow;
    std::unique_ptr<water_color_layer, Release> m_copy; // holds the tiles that a step can change
    PartedWork m_work;
};
