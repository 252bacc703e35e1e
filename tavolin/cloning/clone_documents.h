#pragma once

#include <cstdint>
#include <string>

struct CommandRequest;
struct canvas;

// New documents to paint from another one, their clone source.

// Of the same size, with or without a copy of how the source looks. It has no window yet; null after a message.
canvas* make_clone_document(canvas& source, bool with_look);

// A copy of how the current document looks, which becomes the clone source.
void do_clone();

// The same, ready to be painted at once.
struct QuickClone {
    int16_t clear_image = 1;   // blank paper instead of a copy
    int16_t tracing_paper = 1; // shows the source through it
    int16_t switch_brush = 1;  // to the cloner
    int16_t clone_color = 0;   // else: the brush in use takes its colours from the source
};
void quick_clone(QuickClone options);
void quick_clone_from_preferences();

// Opens a file to paint on, with the current document as its clone source. Without a name the painter chooses it; a
// name is looked for among the painter's documents.
void clone_open_file(const std::string& name = {});

void clone_menu_command(const CommandRequest& request); // with the Ctrl key: clone_open_file
void clone_forwarding_command();
