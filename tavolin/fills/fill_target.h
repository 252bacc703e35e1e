#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/undo/document_change.h"

#include <cstdint>
#include <memory>
#include <optional>

struct canvas;
struct picture;

// What a fill changes: colours of a picture, 0xTTRRGGBB, or the values of a mask as greys.
class FillTarget
{
public:
    virtual ~FillTarget() = default;

    virtual Rect Place() const = 0;                        // in the document; rows and columns below are its own
    virtual bool HasTransparency() const { return false; } // which paint takes away
    virtual bool IsMask() const { return false; }
    virtual picture& Pixels() const = 0; // that it belongs to

    virtual void Read(int row, int column, int count, uint32_t* pixels) const = 0;
    virtual void Write(int row, int column, int count, const uint32_t* pixels) = 0;

    // Around a change, in a rectangle of the document. What is begun and not finished is taken back.
    void Begin(const Rect& area, int16_t name_id);
    void Finish(const Rect& area);

protected:
    explicit FillTarget(canvas& document) : m_document(document) {}
    virtual void PrepareUndo(const Rect& area, int16_t name_id) = 0;
    virtual void TakeIn(const Rect& /*area*/) {} // it may hold paint now

    canvas& m_document;

private:
    std::optional<DocumentChange> m_change;
};

// The mask that is edited, the current layer or the document. Null: the layer has no pixels, or the painter keeps it as
// it is.
std::unique_ptr<FillTarget> find_fill_target(canvas& document);

// The painter, who keeps clear pixels as they are, is told that a layer has no others. A script goes on.
bool refuse_empty_layer(const FillTarget& target);

// A pixel after paint, 0x00RRGGBB, came over it: from 0, which leaves it, to 65536, which covers it.
uint32_t pixel_under_paint(const FillTarget& target, uint32_t pixel, uint32_t paint, int coverage);
