#pragma once

struct canvas;
struct layer;

// A document can carry what it is cloned from: a hidden layer with the flag of a clone source. Cloners and tracing
// paper read that through the document's hidden clone document; see `canvas::BuildCloneDocument`.

// The look of a picture becomes that layer, as large as fits; an older one goes. One undo step. False: no memory.
bool add_source_image_layer(canvas& document, canvas& source);

layer* source_image(canvas& document); // null: none
bool has_source_image(canvas& document);

// What is painted on a hidden one would not be seen. Adds to the undo group that is open.
void show_empty_canvas(canvas& document);

// The document becomes an empty painting of itself, with a name of its own. One undo step.
void make_painting_from_photo(canvas& document);
void record_painting_from_photo();

// A source image serves its own document: that of a document that became current takes over from another one's.
void follow_source_image(canvas& document);

// As menus call them: of a file that the painter chooses, and of the current document.
void select_source_image();
void use_open_image();
