#pragma once

// After the painter moved a clone point: see `move_clone_point`.
void record_clone_move(bool is_source, int index, double dh, double dv);
