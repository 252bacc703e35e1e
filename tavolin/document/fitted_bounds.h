#pragma once

#include "platform/toolbox/types.h"

#include <map>

struct canvas;
struct cruiser;

// While it lives, the bounds of a document's layers fit what they hold. Strokes leave them larger, and commands work
// within them: saving, which also happens by itself, must not change what comes of those.
class FittedBounds
{
public:
    explicit FittedBounds(canvas& document);
    ~FittedBounds();
    FittedBounds(const FittedBounds&) = delete;
    FittedBounds& operator=(const FittedBounds&) = delete;

private:
    struct Bounds {
        Rect before, fitted;
    };
    canvas& m_document;
    std::map<const cruiser*, Bounds> m_changed; // layers may go meanwhile
};
