#pragma once

#include "tavolin/document/canvas.h"

#include <utility>

// The selection of a document does not count while this lives. Null: none.
class WithoutSelection
{
public:
    explicit WithoutSelection(canvas* document) : m_document(document)
    {
        if (!m_document)
            return;
        m_was_active = std::exchange(m_document->selection_active, false);
        m_rectangle = m_document->op_rect;
    }
    ~WithoutSelection()
    {
        if (!m_document)
            return;
        m_document->selection_active = m_was_active;
        if (m_was_active && m_document->selection_is_rect)
            m_document->op_rect = m_rectangle; // an effect has left its own
    }
    WithoutSelection(const WithoutSelection&) = delete;
    WithoutSelection& operator=(const WithoutSelection&) = delete;

private:
    canvas* const m_document;
    bool m_was_active = false;
    Rect m_rectangle = {};
};
