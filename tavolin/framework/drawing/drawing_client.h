#pragma once

namespace Utility
{

class IDrawingTraits;

// Who has colours for what stands inside it; null: it has none of its own and nobody above it has.
class IDrawingClient
{
public:
    virtual ~IDrawingClient() = default;
    virtual IDrawingTraits* GetDrawingTraits() = 0;
};

} // namespace Utility
