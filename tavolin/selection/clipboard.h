#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/upcalls/ended_pictures.h"

#include <cstdint>
#include <memory>
#include <vector>

class CEmap;
struct CMDocument;
struct canvas;
struct cruiser;
struct layer;

// The program's own clipboard: one layer, with what belongs to the document that it came from. Other programs get a
// picture of it; see system_clipboard.h.
class clipboard_contents
{
public:
    ~clipboard_contents() { Clear(); }
    void Clear();
    void Take(cruiser* copied, canvas* source); // which may be null

    cruiser* item = nullptr; // owned; in the coordinates of its document
    uint32_t serial = 0;     // no two copies have the same

    canvas* source_document = nullptr; // null also once that is closed
    Rect source_area = {};             // of that document when it was copied
    std::shared_ptr<CMDocument> color_settings;
    std::shared_ptr<CEmap> impasto_map; // when its relief is seen
    frisket_list paths;                 // of the selection, from the item's corner on
    bool selection_is_mask = false;
};
clipboard_contents& get_clipboard_contents();
void empty_clipboard(); // before something is copied

// What shows of copied paint: a layer without a mask, whose wet paint is as strong as it looks; itself where it is that
// already. Null: no memory.
OwnedCruiser<layer> unmasked_copy(layer& copied);

// A row of a layer's bounds as it looks on paper of that colour. The top bytes are the layer's own.
void read_on_paper(layer& shown, int row, uint32_t paper, std::vector<uint32_t>& pixels);
void lay_on_paper(layer& shown, int row, uint32_t paper, std::vector<uint32_t>& pixels); // which were read already

// Commands on the current document; false: nothing was done. While a text is edited, its letters count.
bool copy_selection();
bool copy_merged(); // what all layers look like together
bool cut_selection();
bool paste_clipboard();
bool paste_in_place(); // over what was copied, in the same document
bool paste_at(int16_t left, int16_t top);
bool paste_into_new_picture();

// In scripts. A clear layer stands in for what is not there to be pasted: what follows was done with a layer.
void record_paste(Point corner, int height, int width);
void paste_nothing(Point corner, int height, int width);

bool clipboard_can_be_pasted(); // into what is edited now

// The sources "enable-cut", "enable-copy" and "enable-paste", which buttons follow.
void update_edit_command_states();
