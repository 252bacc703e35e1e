#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/materials/gradation_layout.h"

#include <cstdint>
#include <optional>

// What fills pour: one choice for the paint bucket and the Fill command.

enum class FillSource : int16_t { Colour = 0, Gradation = 1, CloneSource = 2, Weave = 3 }; // stored numbers

FillSource fill_source();
void set_fill_source(FillSource source);    // also where the interface shows it
void choose_fill_source(FillSource source); // by the painter: whoever wants patterns and has none gets the first

// Whoever chooses a gradient, a pattern or a weave chooses to fill with it, too. Scripts do not: their fills name what
// they pour, and the painter goes on as before.
void fill_with_chosen(FillSource source);

// The paint for one fill. Places are those of the document.
class FillPaint
{
public:
    // Nothing when there is no clone source, which the painter is told, or no weave. Gradients that turn around
    // something have it in the `centre`.
    static std::optional<FillPaint> Prepare(FillSource source, Point centre);

    // A gradient runs over all pixels that were included before the first run.
    void Include(int row, int left, int right);
    void Include(const Rect& area);

    void GetRun(int row, int column, int count, uint32_t* pixels) const; // 0x00RRGGBB

private:
    FillPaint(FillSource source, Point centre);

    FillSource m_source;
    uint32_t m_colour;
    GradationLayout m_gradation;
};
