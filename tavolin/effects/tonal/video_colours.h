#pragma once

// Keeps colours within what a television signal can carry. Asks for the system.
void video_legal_colors_command();
