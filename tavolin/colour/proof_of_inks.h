#pragma once

// Whether the two colours of the painter, and what is painted with them, are those that printing inks can show.
void set_printable_colors_only(bool on);
