#pragma once

struct canvas;

// A document keeps the paper that it is painted on. The paper comes back with it, also from a file.
void use_paper_of(canvas& document); // a document without one takes the current paper
void keep_current_paper(canvas& document);
