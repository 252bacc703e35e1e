#pragma once

struct canvas;
struct frisket_list;
struct picture;

// The selection of a document as files keep it: the mask lies in the document's pixels, and paths tell that it counts.

// What to store beside the pixels of a document or layer; none for a document where nothing is selected.
void collect_stored_paths(const picture& owner, frisket_list& paths);

// After pixels and paths of a document were read.
void take_stored_selection(canvas& document);

// The same for a document whose file tells by its pixels what is selected.
void take_stored_mask(canvas& document);
