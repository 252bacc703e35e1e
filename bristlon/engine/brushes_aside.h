#pragma once

#include <memory>

// Painting that nobody keeps, such as that of previews, leaves no trace in the strokes that follow: until this ends, the
// engine works with other brushes and random numbers. Afterwards the painter's have the hairs and the paint that they
// had.
class BrushesAside
{
public:
    BrushesAside();
    ~BrushesAside();
    BrushesAside(const BrushesAside&) = delete;

private:
    struct Kept;
    const std::unique_ptr<Kept> m_kept;
};
