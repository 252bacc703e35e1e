#pragma once

struct canvas;
struct channel_item;
struct picture;

// The picture that a stroke would paint into now; null without a document.
picture* current_paint_layer();

// A channel or mask that takes the paint instead of colours, or null; and the picture that holds it.
channel_item* painted_channel(const canvas& document);
picture* channel_target(canvas* document, const channel_item& channel);
