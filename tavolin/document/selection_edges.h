#pragma once

// Whether edges of selections are smooth; the painter chooses, and scripts tell it.

bool selection_edges_are_smooth();
void set_selection_edges_smooth(bool smooth);
void choose_selection_edges(bool smooth); // the same, recorded
