#pragma once

#include "nxcore/strings/wide_string.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/picture.h"

#include <optional>
#include <vector>

struct canvas;

// One record of the layers in a PSD file. The document itself comes first; around a group's members stand two records.
struct PsdRecord {
    enum class Kind { background, layer, group_start, group_end };

    Kind what;
    uint32_t id = 1;
    TNxStringUTF8 name;
    bool hidden = false;
    bool is_hidden_by_group = false; // files hide the group alone, so that all is seen once it is shown
    bool open = false;               // a group shows its members
    const picture* pixels = nullptr; // of the document or a layer
    const layer_mask_channel* mask = nullptr;
    Rect area = {};
    const cruiser* item = nullptr; // of the document, whose look this is or is a part of
    bool is_own = false;           // with the method of this program, which others may lack
};

// A shape or a text that a file shows by layers with nearly its look: in place of their records, those that show the
// same here.
struct PsdDrawing {
    size_t first, end; // of the records
    std::vector<PsdRecord> layers;
};

struct PsdLayerPlan {
    std::vector<PsdRecord> records;              // from the bottom up
    std::vector<PsdRecord> own;                  // the same as this program has them
    std::vector<PsdDrawing> drawings;            // in their order
    std::vector<OwnedCruiser<picture>> rendered; // what shapes and texts look like
};

// None when memory runs out.
std::optional<PsdLayerPlan> plan_psd_layers(canvas& document);
