#pragma once

// Greys that show a texture through the picture: the paper, the brightness of the picture or of the clone source, or a
// channel.
void express_texture_command();
