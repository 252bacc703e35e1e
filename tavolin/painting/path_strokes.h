#pragma once

#include "bristlon/host/stroke.h"
#include "tavolin/undo/document_change.h"

#include <vector>

struct ListLink;
struct frisket;

// Strokes that follow paths: one stroke for each outline, at full pressure. Escape ends all of them.
void stroke_path(const frisket& path);           // with its holes
void stroke_path_list(const ListLink& friskets); // those that are part of the selection

// Strokes that nobody's hand leads keep exactly to their points. While this lives, they add to one undo step of the
// document whose paint target was prepared last.
class LedStrokes
{
public:
    explicit LedStrokes(int16_t name_id);
    ~LedStrokes();
    LedStrokes(const LedStrokes&) = delete;

private:
    DocumentChange m_change;
    const float m_damping;
};
void paint_led_stroke(const std::vector<BrushSavePnt>& points); // in pixels of the document

// The command: strokes the outline of the current document's selection as one undoable step.
void stroke_selection();
