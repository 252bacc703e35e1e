#pragma once

struct canvas;

// Gives a document all that a file tells about another one: pixels, layers, channels, paper, guides, resolution. Its
// window, name and settings of its view stay; undo starts anew. What it held before goes to the other.
void take_document_contents(canvas& document, canvas& other);
