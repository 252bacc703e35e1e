#pragma once

#include "tavolin/shapes/outline_state.h"

#include <memory>
#include <vector>

struct canvas;

// Drags that change outlines, from the press to the release. The document shows every move; the end makes one undo step
// and one record in scripts. Points are 16.16 pixels of the document.
class OutlineDrag
{
public:
    virtual ~OutlineDrag() = default;
    OutlineDrag(const OutlineDrag&) = delete;
    OutlineDrag& operator=(const OutlineDrag&) = delete;

    void Move(TNxPoint to);
    virtual void End();
    virtual void Cancel(); // everything is as before the press

protected:
    OutlineDrag(canvas& document, TNxPoint start, uint16_t undo_name)
        : m_document(document), m_start(start), m_last(start), m_undo_name(undo_name)
    {
    }

    // Layers that change: before the press changes anything in them, and after.
    void Keep(shape& layer) { m_before.emplace_back(layer); }
    void Keep(OutlineState before) { m_before.push_back(std::move(before)); }
    void Begin();

    // From the outlines as they were after the press.
    virtual void Change(TNxPoint to) = 0;
    virtual void Record() const = 0;
    virtual bool EndsSelection() const { return false; } // within the step
    virtual void AddToStep() {}                          // what else Undo has to bring back

    canvas& m_document;
    const TNxPoint m_start;
    TNxPoint m_last;
    bool m_changed = false;

private:
    const uint16_t m_undo_name;
    std::vector<OutlineState> m_before, m_pressed;
};

// What the press hits; null when nothing of the kind is there.

// An anchor that is not selected yet, or the control point of one. Control turns a smooth anchor into a corner and
// back; with Shift both sides of a smooth one keep the same length.
std::unique_ptr<OutlineDrag> begin_point_drag(canvas& document, TNxPoint start, uint32_t modifiers);

// The middle of a segment: a straight one moves, a curve bends.
std::unique_ptr<OutlineDrag> begin_segment_drag(canvas& document, TNxPoint start);

std::unique_ptr<OutlineDrag> begin_selection_drag(canvas& document, TNxPoint start); // all selected points

// Pulls both control points out of an anchor, or lets those of one side go their own way.
std::unique_ptr<OutlineDrag> begin_corner_drag(canvas& document, TNxPoint start);
