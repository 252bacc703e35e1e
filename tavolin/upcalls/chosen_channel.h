#pragma once

struct canvas;
struct RememberedChannel;

// What was painted on is painted on again, and seen: the picture, a channel, or the mask of the current layer, for
// which the picture is seen. Scripts learn of it.
void return_to_channel(canvas& document, const RememberedChannel& left);
