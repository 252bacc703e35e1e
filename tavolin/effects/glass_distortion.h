#pragma once

// Shows the picture as through an uneven glass. Asks for the settings.
void glass_distortion_command();
