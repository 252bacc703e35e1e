#pragma once

#include "tavolin/effects/surface/surface_relief.h"

#include <memory>
#include <optional>

struct canvas;

// Menu command: relief on the picture, in the light of a few lamps.
void surface_texture_command();

// The current paper as it was set last, on all of a document, without undo or record. For pictures of papers.
void surface_texture_on_picture(canvas& document);

// What the command changes a picture by. Its lights are kept for the next time.
struct LitTexture {
    SurfaceTexture texture;
    int16_t direction = -1; // the button that the lights come from; -1: placed by hand
    std::unique_ptr<CEmap> lights;

    LitTexture();
    LitTexture(const LitTexture& other);
    LitTexture& operator=(const LitTexture& other);
    ~LitTexture();
};

std::optional<LitTexture> ask_for_surface_texture(const LitTexture& last); // nothing: cancelled
