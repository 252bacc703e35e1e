#pragma once

#include "tavolin/document/canvas.h"

#include <utility>

// The selection of the current document does not count while this lives.
class WithoutSelection
{
public:
    explicit WithoutSelection(bool wanted = true) : m_document(wanted ? current_document() : nullptr)
    {
        if (m_document)
            m_was_active = std::exchange(m_document->selection_active, false);
    }
    ~WithoutSelection()
    {
        if (m_document)
            m_document->selection_active = m_was_active;
    }
    WithoutSelection(const WithoutSelection&) = delete;
    WithoutSelection& operator=(const WithoutSelection&) = delete;

private:
    canvas* const m_document;
    bool m_was_active = false;
};
