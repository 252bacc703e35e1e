#pragma once

struct DocumentView;
struct EventRecord;
struct canvas;

struct LayerDragOptions {
    bool copy = false;
    bool use_current = false;      // whatever lies under the pointer
    bool inside_selection = false; // the press is known to mean the selection
};

// The layer adjuster's drag, from the press to the release: of the selected pixels, which float then, or of layers.
void drag_layers(canvas* document, const EventRecord& press, const LayerDragOptions& options);

// A press of the selection tools' context menu: on the selection it drags that, without outlines.
void context_click_in_document(canvas* document, const EventRecord& press);

// The other document's view under the pointer meanwhile, or null: it draws the outline of what would come.
DocumentView* drag_target_view();
