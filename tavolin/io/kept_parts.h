#pragma once

#include "tavolin/base/files/file_types.h"

struct canvas;

// What a picture holds beside what is seen of it, and which types of file give that back when they are opened. What a
// type leaves out is told before it is gone, and nobody is asked when nothing is.

// Whether a type keeps all that a document has. With the second, the one that it is saved as: what this leaves out is
// still unsaved.
bool type_keeps_all(canvas& document, file_type_id type);
bool save_format_keeps_all(canvas& document);

// The same for what closing would lose. Where the painter did nothing but select, that is the selection, and most types
// would be written anew for nothing.
bool type_keeps_unsaved(canvas& document, file_type_id type);

// Whether a type has layers, and guides, at all. Others get one picture.
bool type_keeps_layers(file_type_id type);
