#pragma once

#include "platform/drawing/graphics.h"

#include <cairo.h>
#include <pango/pangocairo.h>

#include <memory>

// Owners for the objects of the libraries that draw. For the code of this folder only.

template <auto release>
struct Releaser {
    template <class Object>
    void operator()(Object* object) const
    {
        release(object);
    }
};

using CairoContext = std::unique_ptr<cairo_t, Releaser<cairo_destroy>>;
using CairoSurface = std::unique_ptr<cairo_surface_t, Releaser<cairo_surface_destroy>>;
using CairoPattern = std::unique_ptr<cairo_pattern_t, Releaser<cairo_pattern_destroy>>;
using PangoFontName = std::unique_ptr<PangoFontDescription, Releaser<pango_font_description_free>>;

CairoSurface surface_over(const Surface& pixels);
void set_source_colour(cairo_t* cairo, uint32_t colour);

// A layout in the font, shared by everything that measures or draws on this thread until the next call.
PangoLayout* text_layout(const NativeFont& font);
