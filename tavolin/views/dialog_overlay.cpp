#include "tavolin/views/dialog_overlay.h"

#include <utility>

namespace
{

std::function<void(DbryEditArea& area)> draw_current;

} // namespace

DialogOverlay::DialogOverlay(std::function<void(DbryEditArea& area)> draw)
{
    draw_current = std::move(draw);
}

DialogOverlay::~DialogOverlay()
{
    draw_current = nullptr;
}

void draw_dialog_overlay(DbryEditArea& area)
{
    if (draw_current)
        draw_current(area);
}
