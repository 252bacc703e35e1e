#pragma once

struct ListLink;
struct frisket;

// Strokes that follow paths: one stroke for each outline, at full pressure.
void stroke_path(const frisket& path);           // with its holes
void stroke_path_list(const ListLink& friskets); // those that are part of the selection

// The command: strokes the outline of the current document's selection as one undoable step.
void stroke_selection();
