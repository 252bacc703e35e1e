#pragma once

struct canvas;

// Scripts learn what is painted on: the picture, the mask of the current layer, or a channel.
void record_chosen_channel(const canvas& document);
