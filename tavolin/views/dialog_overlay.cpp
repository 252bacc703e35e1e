#include "tavolin/upcalls/dialog_overlay.h"

#include <utility>

namespace
{

std::function<void(canvas& document)> draw_current;

} // namespace

DialogOverlay::DialogOverlay(std::function<void(canvas& document)> draw)
{
    draw_current = std::move(draw);
}

DialogOverlay::~DialogOverlay()
{
    draw_current = nullptr;
}

void draw_dialog_overlay(canvas& document)
{
    if (draw_current)
        draw_current(document);
}
