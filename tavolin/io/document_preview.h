#pragma once

#include "platform/toolbox/types.h"

#include <functional>
#include <iosfwd>

struct canvas;

// The small picture of a document that its file carries: at most 120 pixels a side, made of the means of squares
// of what the document shows. A pixel handle of the caller's, or null when memory runs out. Tells the rows of the
// document that it is done with: where memory is short, they take their time.
Handle build_document_preview(canvas* document, const std::function<void(int rows)>& after_some = {});

// The side of these squares for a preview at that scale (16.16): 1, or a divisor of a tile's side.
int preview_step(Fixed scale);

// The preview in a native file, without reading the document: a pixel handle of the caller's, or null.
Handle read_riff_preview(std::istream& stream);
