#pragma once

#include "tavolin/document/canvas.h"
#include "tavolin/document/selection.h"

#include <memory>
#include <utility>

// Lives while a selection is changed by what may leave nothing of it: then Reselect brings back what it was.
class VanishingSelection
{
public:
    explicit VanishingSelection(canvas& document)
        : m_document(document),
          m_before(picture_has_selection(&document) ? capture_selection(&document, false) : nullptr)
    {
    }

    void Finish()
    {
        if (m_before && !picture_has_selection(&m_document))
            m_document.removed_selection = std::move(m_before);
    }

private:
    canvas& m_document;
    std::unique_ptr<saved_selection> m_before;
};
