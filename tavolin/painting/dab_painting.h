#pragma once

#include "bristlon/engine/pen_stroke.h"
#include "nxcore/geometry/rect.h"
#include "platform/toolbox/types.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/undo/document_change.h"

#include <optional>

// Lays single dabs of the current brush, for commands that paint by themselves. They make one step of Undo.
class DabPainting
{
public:
    // The progress title is a numbered text. What keeps the brush from painting, the painter has been told.
    DabPainting(int16_t undo_name, int16_t title_list, int16_t title);
    ~DabPainting(); // what is not finished is taken back
    DabPainting(const DabPainting&) = delete;
    DabPainting& operator=(const DabPainting&) = delete;

    bool IsReady() const { return m_ready; }

    // Places are 16.16 pixels of what is painted on; `progress` goes from 0 to 1. False: the painter wants to stop.
    bool Lay(TNxPoint place, const SingleDab& dab, float progress);
    void Finish();

private:
    void EndStep();

    const ClonedInPlace m_in_place;
    std::optional<DocumentChange> m_change;
    bool m_ready = false;
    Rect m_painted = {};
};
