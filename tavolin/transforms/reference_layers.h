#pragma once

#include "nxcore/strings/wide_string.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/pixels/transform_quad.h"

#include <optional>

struct canvas;

// Reference layers show another picture through a transform. However often they are pulled, they lose nothing: they
// keep that picture.

// Where the corners of the source lie in the document; none: the layer shows no other picture.
std::optional<transform_quad> reference_frame(const cruiser& object);

// Of the current layer: turns it into one, and back into plain pixels.
void free_transform_current_layer();
void commit_reference_layer(cruiser* object);

struct ReferenceSettings {
    layer_transform transform = {};
    bool retain_mask = false;   // the outline follows what is selected in the source
    uint16_t interpolation = 1; // 0 shows whole pixels of the source
};
ReferenceSettings settings_of_reference(const layer& object);

// Brings a layer in line with its settings; false: it would be too large, or there is no memory, and it stays as it
// was.
bool rerender_reference_layer(canvas& document, layer& object);

// While the painter pulls at a layer: only what shows, and roughly. Its mask comes along. Afterwards the layer lies
// where it was, but its pixels are those of the last preview, until it is drawn again.
class ReferencePreview
{
public:
    ReferencePreview(canvas& document, layer& object);
    ~ReferencePreview();
    ReferencePreview(const ReferencePreview&) = delete;
    ReferencePreview& operator=(const ReferencePreview&) = delete;

    void Show(const layer_transform& transform);

private:
    void PullMask();

    canvas& m_document;
    layer& m_object;
    const layer_transform m_before;
    const Rect m_bounds;
    layer_mask_channel* const m_mask;
};

// One undo step, recorded in scripts.
void set_reference(canvas& document, layer& object, const ReferenceSettings& settings, int16_t undo_name);
void apply_transform_to_current_layer(canvas& document, const ReferenceSettings& settings);

// What a document looks like, with its relief. It is clear where its layers are, if its own pixels are hidden. Null: no
// memory.
layer* look_of_document(canvas& document);

// Puts the look of an opened document on top of another one, and releases it. `path` is for scripts.
struct Placement {
    layer_transform transform = {};
    bool retain_mask = false;      // its first channel makes it transparent
    bool pyramid = false;          // keeps reduced copies, for pictures that are shown much smaller
    int16_t height = 0, width = 0; // of what is placed, as scripts tell it; 0: older ones don't
};
bool place_image_reference(canvas& document, canvas* source, const Placement& where, const TNxStringUTF8& path);
// For scripts. A clear layer stands in for a file that cannot be read: what follows was done on it, above it or below
// it.
void place_file_by_path(canvas& document, const TNxStringUTF8& path, const Placement& where);
void record_place(const TNxStringUTF8& path, const Placement& where);
void record_set_transform(const ReferenceSettings& settings);
