#pragma once

#include <vector>

struct canvas;
struct cruiser;

// Whether a lock protects an item: its own, that of something around it, or that of something which it holds.
bool layer_is_locked(canvas& document, const cruiser& item);

// The same for a layer that is about to change; the painter is told. Null is the document, which has no lock.
bool refuse_locked_layer(canvas& document, const cruiser* changed);

// The same for a group, where only a layer will do. Scripts go on without a word.
bool refuse_group(const cruiser& changed);

// Of several, only the locked ones stay as they are. False, after the message: there are no others.
bool leave_out_locked_layers(canvas& document, std::vector<cruiser*>& changed);
