#pragma once

#include "tavolin/document/canvas.h"

#include <utility>

// While it lives, a document makes no steps of Undo. `suspends` false leaves it as it is.
class UndoSuspension
{
public:
    explicit UndoSuspension(canvas& document, bool suspends = true)
        : m_document(document), m_before(std::exchange(document.undo_suspended, document.undo_suspended || suspends))
    {
    }
    ~UndoSuspension() { m_document.undo_suspended = m_before; }
    UndoSuspension(const UndoSuspension&) = delete;
    UndoSuspension& operator=(const UndoSuspension&) = delete;

private:
    canvas& m_document;
    const bool m_before;
};
