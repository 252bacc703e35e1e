#pragma once

#include "tavolin/document/composition_guides.h"
#include "tavolin/document/document_view.h"
#include "tavolin/document/picture.h"
#include "tavolin/document/ruler_guides.h"
#include "tavolin/document/view_mapping.h"
#include "tavolin/undo/undo_history.h"

#include <memory>
#include <vector>

class CEmap;
class Mosaic;
class NativeBitmap;
struct AutoPaintingSettings;
struct CMDocument;
struct DocumentSaveFormat;
struct NozzlePicture;
struct ThumbnailCache;
struct WindowKindRec;
struct WindowRecord;

struct movie;
struct saved_selection;
struct SelectionMarquee;

// What the document's view keeps of itself between its windows. Views work on it in place.
struct DocumentViewState {
    Fixed zoom = 0;
    Fixed zoom_slider = 0;               // decimal logarithm of the zoom
    int16_t scroll_divisor = 0;          // brings scroll positions into 16 bits
    TNxRect scroll_range = {0, 0, 0, 0}; // the picture with its margins, in window pixels
    TNxRect scroll_rect = {0, 0, 0, 0};  // the part that the window shows
    Rect content_rect = {};              // without rulers and scroll bars
    Rect visible_rect = {};
    int32_t vertical_margin = 0;
    int32_t horizontal_margin = 0;
    TNxPoint window_centre; // 16.16, like the next
    TNxPoint view_centre;   // the picture point that is shown there
    Fixed rotation = 0;     // radians
    ViewMatrix matrix = {0, 0, 0, 0};
    ViewMapping mapping;
    bool document_was_maximised = false; // before full screen
    bool frame_was_maximised = false;
};

struct RulerSettings {
    bool shown = false;
    int16_t unit = 2;
    TNxPoint origin; // 16.16 picture point
    bool snap = false;

    friend bool operator==(const RulerSettings&, const RulerSettings&) = default;
};

// What a document is beside its pixels, layers and selection, wherever it is shown. Revert takes all of it from the
// file.
struct DocumentSettings {
    RulerSettings ruler;
    GuideSettings guides;
    GoldenGridParam divine_proportion;
    LayoutGridParam layout_grid;
    Rect crop_rect = {}; // of the crop tool; empty: none

    bool impasto_display = false;
    std::shared_ptr<CEmap> impasto_map; // made when relief is first shown

    // Of the picture record in native files
    int16_t level_count = 0;
    int16_t record_kind = 0;
    bool uncompressed = false;

    float resolution = 0; // pixels per inch
    int16_t resolution_unit = 0;
    int16_t width_unit = 0;
    int16_t height_unit = 0;
    int16_t resolution_display_unit = 0;

    // Of the current layer, or of the library item that the document was opened from
    bool masking_inverted = false;
    bool masking_on = false;
    int16_t composite_method = 0;
    int16_t depth_method = 0;
    uint16_t opacity = 0;

    int16_t shape_counter = 0; // for names, like the next two
    int16_t blend_counter = 0;
    int16_t channel_name_counter = 0;

    // Made on first use by the code that they belong to
    std::shared_ptr<AutoPaintingSettings> auto_painting;
    std::shared_ptr<CMDocument> color_document;
    mutable std::shared_ptr<Mosaic> mosaic;        // see mosaic_of
    std::shared_ptr<NozzlePicture> nozzle_picture; // see nozzle_cells_of
    Handle paper_texture = nullptr;                // a detached resource; owned
};

// A document: its own pixels, its stack of layers, and everything that belongs to one open document.
//
// `new_canvas` and `new_document` make one; `Release` ends it.
struct canvas : picture, DocumentSettings {
    canvas();

    // --- Names. A folder ends with "/" or is empty.
    void SetFileName(const TNxStringUTF8& file_name);
    TNxStringUTF8 GetFolder() const { return folder; }
    void SetFolder(const TNxStringUTF8& path);
    TNxStringUTF8 GetFilePath() const;
    void SetFilePath(const TNxStringUTF8& path);

    // --- View. Without one, these do nothing.
    DocumentView* GetView() const { return view; }
    TNxStringUTF8 GetWindowBoundsText() const; // "left top right bottom"
    Rect SetWindowBoundsFromText(const TNxStringUTF8& text);
    bool UpdateView();
    void RefreshViewRect(const Rect& rect); // picture coordinates
    void UpdateWindowTitle();

    // --- From picture to window and back; see view_mapping.h.
    TNxPoint PictureFixedToWindowFixed(TNxPoint point) const;
    TNxPoint PictureToWindowFixed(Point point) const;
    Point PictureFixedToWindowPoint(TNxPoint point) const;
    Point PictureToWindowPoint(Point point) const;
    Rect PictureToWindowRect(const Rect& rect) const;
    ViewCorners PictureRectToWindowCorners(const Rect& rect) const;
    TNxPoint WindowFixedToPictureFixed(TNxPoint point) const;
    TNxPoint WindowVectorToPicture(TNxPoint vector) const;
    TNxPoint WindowToPictureFixed(Point point) const;
    Point WindowToPicturePoint(Point point) const;
    Rect WindowToPictureRect(const Rect& rect) const;

    Point ScaleToView(Point lengths) const;
    Fixed InverseZoom() const;
    Fixed InverseZoomAtLeastOne() const; // 1.0 when the picture is enlarged

    // Where a picture point lies in the scroll range, whose middle shows the picture's.
    TNxPoint PictureToCenteredWindowPoint(TNxPoint point) const;
    ViewCorners PictureRectToCenteredWindowCorners(const Rect& rect) const; // top left, bottom left, top right, ...
    TNxRect PictureRectToWindowBounds(const Rect* rect = nullptr) const;    // null: the whole picture
    Rect PictureRectToVisibleWindowRect(const Rect* rect = nullptr) const;

    // --- Layers
    const std::vector<cruiser*>& CollectSelectedLayers(); // groups give their members; bottom first

    // A copy without a name, or null.
    canvas* Duplicate();

    // The look of the document, cut to a size about its middle.
    std::unique_ptr<NativeBitmap> RenderPreview(int max_width, int max_height);

    // --- Composition guides. Margins are what a new canvas size adds; sizes are those before the rotation.
    void SetDivineProportion(const GoldenGridParam& guide);
    void SetLayoutGrid(const LayoutGridParam& guide);
    void FlipDivineProportion(bool horizontal);
    void FlipLayoutGrid(bool horizontal);
    void ResizeDivineProportion(int top, int left, int bottom, int right);
    void ResizeLayoutGrid(int top, int left, int bottom, int right);
    void RotateDivineProportion(double angle, int previous_width, int previous_height);
    void RotateLayoutGrid(double angle, int previous_width, int previous_height);

    // --- Clone document: what a layer with the flag of a clone source shows, on paper
    void UseCloneDocument(bool on); // as the program's clone source
    void BuildCloneDocument();      // anew, when there is such a layer; it becomes the clone source
    void CloseCloneDocument();

    bool modified = false;    // set by mark_document_modified
    uint64_t last_change = 0; // its number; no two changes of any documents have the same
    std::unique_ptr<ThumbnailCache> thumbnails;
    bool from_file = false; // opened or saved before: Save asks for no name
    UndoHistory history;
    bool shape_edit_mode = false;

    cruiser* current_layer = nullptr; // null: the document itself; changed by set_current_layer
    std::vector<cruiser*> selected_layers;

    WindowRecord* window = nullptr;
    WindowKindRec* window_kind = nullptr;
    DocumentView* view = nullptr;
    DocumentViewState view_state;

    movie* frame_of = nullptr;

    int16_t first_visible_layer_row = 0;

    // --- Channels list
    ListHead channel_items; // owned
    channel_item* current_channel_item = nullptr;
    int16_t first_visible_channel_row = 0;

    std::unique_ptr<saved_selection> removed_selection; // for Reselect
    std::unique_ptr<SelectionMarquee> marquee;

    std::shared_ptr<DocumentSaveFormat> save_format; // made on first use
    bool follow_last_format = false;                 // made by New: saving starts from the format used last
    void SetPaper(Handle texture);

    canvas* clone_document = nullptr; // hidden; owned
    bool clone_document_stale = true;

    TNxStringUTF8 file_name;
    TNxStringUTF8 source_file_name; // before the document became a painting of itself
    TNxStringUTF8 folder;

protected:
    ~canvas() override;
};

// The document that commands act on, or null.
canvas* current_document();
void set_current_document(canvas* document);

// All that exist, hidden ones included.
const std::vector<canvas*>& existing_documents();
