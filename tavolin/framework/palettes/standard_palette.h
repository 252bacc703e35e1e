#pragma once

#include "tavolin/framework/palettes/custom_type.h"

namespace Framework
{

// A panel at an edge of the main window, with round corners on its free side. Its length follows the edge; its ends are
// grips for another length.
class StandardPalette : public CustomType
{
public:
    explicit StandardPalette(CustomWindow& window);

    void RecomputeSizes() override;
    Utility::Size GetDefaultSize() const override;
    HitArea HitTest(POINT point) override;
    Utility::Bounds GetFrameRect() override;
    Utility::Bounds GetContentRect() override;
    NativeRegion GetContentRegion() override;
    void Draw(Graphics& graphics) override;

private:
    Path Shape(const FRect& rect) const;
    FRect InnerRect() const; // within the shadow
};

namespace Win
{
using StandardPalette = Framework::StandardPalette;
}

} // namespace Framework
