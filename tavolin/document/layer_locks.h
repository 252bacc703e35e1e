#pragma once

#include <vector>

struct canvas;
struct channel_item;
struct cruiser;
struct cruiser_group;

// A lock keeps a layer as it is: its pixels, outline and letters, its masks and channels, its place, its order, and how
// it is laid over others. It can still be named, hidden and chosen, and follows when the whole picture is turned or
// resized.

// Whether a lock protects an item: its own, that of something around it, or that of something which it holds.
bool layer_is_locked(const cruiser& item);

// The same for a layer that is about to change; the painter is told. Null is the document, which has no lock.
bool refuse_locked_layer(const cruiser* changed);

// The same for the owner of a mask or channel, and for what the painter edits now, be it pixels or a mask. Channels of
// the document have no lock.
bool refuse_locked_channel(canvas& document, const channel_item& changed);
bool refuse_locked_target(canvas& document);
bool target_is_locked(canvas& document);

// Where something new can come to stand: right above an item, or above the locked groups around it.
cruiser& place_outside_locks(cruiser& below);

// The same for a group, where only a layer will do. Scripts go on without a word.
bool refuse_group(const cruiser& changed);

bool refuse_any_lock(canvas& document); // for what takes all layers at once

// What a locked group holds gets locks of its own. Files of others may lack them.
void spread_locks(cruiser_group& holder);

// Of several, only the locked ones stay as they are. False, after the message: there are no others.
bool leave_out_locked_layers(std::vector<cruiser*>& changed);
