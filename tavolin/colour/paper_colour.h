#pragma once

struct canvas;

// The paper of a document, which shows where paint is erased, becomes the painter's main colour. Recorded in scripts.
void set_paper_color_command(canvas& document);

// That of documents to come, also of pictures that are opened. Scripts begin with it, and leave the painter's alone.
void tell_new_paper_color();
