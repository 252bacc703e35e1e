#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <functional>
#include <optional>

struct annotation;
struct canvas;
struct cruiser;
struct picture;

// Lines over a document that name its colours: each runs from a place to a label with the name of the colour there, as
// the colour set has it. They belong to the document or to an image layer, move with it and are stored with it.

bool annotations_shown();
void toggle_show_annotations();

// Points of the document. The label is named after what is seen at the source. Null: that picture takes none.
annotation* add_annotation(canvas& document, picture& target, Point source, Point destination);
void remove_annotation(canvas& document, annotation& note);
void relabel_annotation(canvas& document, annotation& note, uint32_t colour); // 0x00RRGGBB

// What shows of an item becomes part of a picture: that one gets its annotations, too, within the open step of Undo.
// One that lies in no document yet just has them.
void copy_annotations_of_shown(cruiser& item, picture& target);

// The uppermost image layer with paint at a point of the document, or the document itself.
picture& annotated_picture_at(canvas& document, Point point);

// --- Where they lie, in the window or on a page

struct AnnotationLine {
    Point source = {}, destination = {}; // of the document
};
AnnotationLine annotation_line(const picture& owner, const annotation& note);

// Those of the document first, then from the lowest layer to the uppermost.
void for_each_annotation(canvas& document, const std::function<void(picture& owner, annotation& note)>& visit);

// Beside or below the end of a line. `unit` is a 10th of the letters' size, in which `text_width` is not counted.
Rect annotation_label(Point source, Point destination, int text_width, double unit);

int annotation_text_width(const annotation& note); // in letters of the interface, of which 10 units are the height

// --- In the document's window

void draw_annotations(canvas& document); // in the current port
bool picture_has_annotations(const canvas& document);
annotation* find_annotation_at(canvas& document, Point window_point); // by its label; null: none

// Its label is shown inverted. Null: none.
void select_annotation(canvas& document, annotation* note);
annotation* selected_annotation();
