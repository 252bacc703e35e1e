#pragma once

// The dialog about colour profiles: which ones new pictures have, and what is asked about others.
void color_management_settings_dialog();
