#pragma once

struct ListLink;
struct canvas;
struct frisket;
struct shape;

// Selection paths as shape layers.

// Along the path, its holes included; it looks like the default shape and is in no list yet. Null: it has no area.
shape* shape_from_path(canvas& document, const frisket& path);

// The picked paths become layers on top of the stack, in one undo step; what is cut out of others, or selected as a
// mask, is traced first. The selection stays. Recorded in scripts.
void convert_paths_to_shapes();

// For documents that are being read: the paths leave the list and become plain outlines.
void convert_paths_to_outlines(canvas& document, ListLink& friskets);

enum class PathsInDocument { Cancel, Forget, Convert };
PathsInDocument ask_convert_paths_to_shapes();
