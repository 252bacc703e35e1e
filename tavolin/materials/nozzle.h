#pragma once

#include "bristlon/host/stroke.h"
#include "platform/toolbox/types.h"

#include <string>

struct canvas;
struct layer;
struct LibraryItemPlace;

// The image hose sprays the cells of a picture, the nozzle. Without one it paints nothing. Scripts know of every choice
// and change.
StructuredCloneParams& current_nozzle();
const std::string& get_current_nozzle_name();        // empty for one that no library has
const layer* current_nozzle_picture();               // at its own size; null: there is none
const StructuredCloneParams& current_nozzle_cells(); // of that picture
void restart_nozzle(); // cells that follow each other begin with the first one, as they do when a script is played

// Takes the picture over; `cells` tells their size and ranks. False, and the nozzle stays: the picture has no such
// cells.
bool use_nozzle(layer* picture, const StructuredCloneParams& cells, const std::string& name = {});

// From the nozzle libraries, which may both have one of a name. False: it is not there.
bool select_nozzle_entry(const LibraryItemPlace& item);
bool select_nozzle_by_name(const std::string& name);
const LibraryItemPlace& current_nozzle_place();
void current_nozzle_renamed(const std::string& name); // in its library; empty: it was deleted, the first follows

// The one in use, else the first of the libraries.
bool ensure_nozzle();
void forget_nozzle();

// Sprays the cells at another size than their picture has them, until another nozzle is chosen.
Fixed get_nozzle_scale();
void set_nozzle_scale(Fixed scale);

// Cells stand side by side, as they do on the nozzle, wherever the hose passes; likewise until another is chosen.
bool nozzle_is_on_grid();
void set_nozzle_on_grid(bool on);

// What documents with the picture of a nozzle are called, by its ranks and the size of a cell.
std::wstring nozzle_document_name(const StructuredCloneParams& cells);

// The cells that such a name tells; of any other picture it is all one.
StructuredCloneParams cells_of_document(const std::wstring& name, int height, int width);

// A document for the picture of a nozzle, named like that, which knows the cells. The picture stands on a layer, where
// it may be clear between them; the caller fills it and opens the window. Null: no memory.
canvas* new_nozzle_document(int height, int width, const StructuredCloneParams& cells);
void put_nozzle_row(const canvas& document, int v, int h, int count, const uint32_t* pixels);

// A nozzle with a cell for each member of the selected group, or for each layer of the document, as they look. Its
// picture is also opened as a document, behind the current one, for the painter to save. False: there is nothing to
// make it of, or no memory.
bool make_nozzle_from_layers();

// --- Commands
void check_out_nozzle_document();       // as a document, at a size that the painter tells
void add_document_to_nozzles_command(); // to the painter's own library
bool check_out_nozzle(Fixed scale = 0x10000);
