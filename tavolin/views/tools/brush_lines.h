#pragma once

#include "tavolin/upcalls/document_mouse_event.h"

#include <optional>

namespace Tools
{

// Straight strokes from click to click. The first click sets an anchor, which has a mark; the next press shows a line
// that follows the pointer, and its end is the anchor of the one after. All tools that paint share them.
class BrushLines
{
public:
    static BrushLines& Instance();

    bool IsPending(const canvas& document) const { return m_document == &document; }
    void SetAnchor(const DocMouseEvent& event);

    void Press(const DocMouseEvent& event);
    void Follow(const DocMouseEvent& event);

    struct Line {
        TNxPoint from, to; // 16.16 pixels of the document
    };
    std::optional<Line> Release(); // nothing: it has no length
    void TakeBack();               // the line, not the anchor
    void GoesWithStep(Line line);  // undoing the stroke leads back to where it began

    void Forget();
    void Draw(const DbryEditArea& area) const; // inverted: twice leaves the picture as it was

private:
    class AnchorChange;

    const canvas* m_document = nullptr; // only compared
    TNxPoint m_anchor, m_end;
    bool m_is_drawn = false; // a line, while the button is down
};

// The nearest of the eight main directions from the anchor; places of the window.
Point snap_to_eight_directions(Point anchor, Point point);

} // namespace Tools
