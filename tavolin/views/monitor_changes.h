#pragma once

// Draws the documents anew that another monitor shows by now, or one whose colours have changed.
void follow_monitors();
