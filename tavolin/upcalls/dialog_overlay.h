#pragma once

#include <functional>

struct canvas;

// What a dialog shows over the pictures while it lives, in the port of each document's window. There is one at a time.
class DialogOverlay
{
public:
    explicit DialogOverlay(std::function<void(canvas& document)> draw);
    ~DialogOverlay();
    DialogOverlay(const DialogOverlay&) = delete;
    DialogOverlay& operator=(const DialogOverlay&) = delete;
};

void draw_dialog_overlay(canvas& document);
