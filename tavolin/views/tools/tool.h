#pragma once

#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/document_mouse_event.h"

#include <memory>

namespace Tools
{

// What the pointer, the pen and the keys do in a document. One tool is current; see tool_holder.h.
class CTool
{
public:
    explicit CTool(ToolKind kind) : kind(kind) {}
    virtual ~CTool() = default;
    CTool(const CTool&) = delete;
    CTool& operator=(const CTool&) = delete;

    ToolKind Kind() const { return kind; }
    bool HasPainted() const { return painted; } // from a press that changes the document until the gesture ends

    // --- The pointer. Moves also come while no button is down.
    virtual void MouseDown(const DocMouseEvent& event);
    virtual void MouseMove(const DocMouseEvent&) {}
    virtual void MouseUp(const DocMouseEvent& event);
    virtual void AdjustCursor(const DocMouseEvent&) {}
    virtual void TrackModal(const DocMouseEvent&) {} // a whole gesture, for effect previews
    virtual void CancelStroke() { painted = false; } // whatever a press has begun; its release means nothing then
    virtual void EndGesture() { painted = false; }

    // --- Keys; true: taken
    virtual bool EnterKey() { return false; }
    virtual bool EscapeKey() { return false; }
    virtual bool DeleteKey() { return false; }    // and Backspace
    virtual void KeyDown(const DocMouseEvent&) {} // any key, once; the event is where the pointer is
    virtual void KeyUp(const DocMouseEvent&) {}

    // --- Becoming current and leaving. Only a tool that the painter chose prepares, not one that comes back from below
    // a temporary one.
    virtual void PrepareForUse() {}
    virtual void Activate(ToolKind /*previous*/) {}
    virtual void Deactivate(ToolKind /*next*/) {}
    virtual bool KeepsStateFor(ToolKind /*temporary*/) const { return false; }

    // --- Commands. A tool with unfinished work finishes it first, or refuses.
    virtual bool MustCommitBefore(int /*command*/) const { return false; }
    virtual bool Commit() { return true; }
    virtual void Suspend() {}
    virtual void Resume() {}
    virtual void DocumentSwitched() {}       // away from the current one
    virtual void BeginInDocument(canvas&) {} // that is current now, with the tool in hand
    virtual void ResetTool() {}
    virtual void CommitTransform() {}
    virtual void CancelTransform() {}
    virtual bool DrawsCorners() const { return false; } // whose last one Undo takes back, as DeleteKey does

    // --- Marks in the window. They are hidden before other drawing and drawn again after it.
    virtual void HideFeedback(DbryEditArea&, bool /*leaving*/) {}
    virtual void DrawFeedback(DbryEditArea&) {}
    virtual bool Animate(DbryEditArea&) { return false; } // a step of marks that move, in quiet moments; false: none do
    virtual bool FollowRest() { return false; } // while a button is down and nothing moves; false: it waits for a move
    virtual bool AllowsPartialRedraw() const { return true; }

    virtual bool UsesBrush() const { return false; }
    virtual bool UsesOwnVariant() const { return false; }

protected:
    // Helpers that tools share.
    void LayerClick(DocMouseEvent event);        // a click with Command or Option on a layer or its handles
    bool ShapeClick(const DocMouseEvent& event); // Option picks a colour: true
    void SetLayerCursor(const DocMouseEvent& event);

    bool painted = false;
    bool layerClickPending = false; // the next layer click or cursor ignores the Command key

private:
    const ToolKind kind;
};

// Those that only look at other parts of the picture.
inline bool changes_only_the_view(ToolKind kind)
{
    return kind == ToolKind::Magnifier || kind == ToolKind::Hand || kind == ToolKind::RotatePage;
}

// Null for a kind that does not exist.
std::unique_ptr<CTool> CreateTool(ToolKind kind);

} // namespace Tools
