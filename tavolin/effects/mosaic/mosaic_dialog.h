#pragma once

// The painter lays, erases, colours and selects tiles in the document while the dialog is open.
void make_mosaic_dialog();
