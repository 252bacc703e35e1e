#pragma once

#include "tavolin/document/canvas.h"
#include "tavolin/document/canvas_grid.h"
#include "tavolin/document/compositing/view_rendering.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"

#include "riplib/rip.h"

#include <algorithm>
#include <memory>
#include <vector>

struct ReleaseCruiser {
    void operator()(cruiser* object) const { release_cruiser(object); }
};
template <class Object>
using Owned = std::unique_ptr<Object, ReleaseCruiser>;

// Keeps what a document shows, as its window would.
struct ShownPixels : DocumentView {
    explicit ShownPixels(canvas& document) : document(document) { document.view = this; }
    ~ShownPixels() override { document.view = nullptr; }

    canvas* GetPicture() const override { return &document; }
    bool Invalidate() override
    {
        invalid.push_back({0, 0, height, width});
        return true;
    }
    void InvalidateWindowRect(const Rect& area) override { invalid.push_back(area); }
    void ShowPixels(const Rect& area, const uint32_t* from) override
    {
        const int columns = area.right - area.left;
        for (int v = area.top; v < area.bottom; ++v)
            std::copy_n(from + (v - area.top) * columns, columns, &pixels[v * width + area.left]);
    }
    void DrawMarks() override {}
    void UpdateTitle() override {}
    void PictureResized() override {}

    // Shows the picture with its corner in that of the window, or so many pixels to the left of it.
    void Show(Fixed zoom, const ViewMatrix& matrix = {}, int left = 0)
    {
        DocumentViewState& state = document.view_state;
        state.content_rect = {0, 0, height, width};
        state.zoom = zoom;
        set_view_mapping(state.mapping, {0, 0}, {-left * 0x10000, 0}, zoom, matrix);
        EXPECT_FALSE(canvas_render_rect(&document, nullptr));
    }

    uint32_t At(int h, int v) const { return pixels[v * width + h]; }

    static constexpr int16_t width = 640, height = 480;
    canvas& document;
    std::vector<uint32_t> pixels = std::vector<uint32_t>(width * height);
    std::vector<Rect> invalid;
};

// A current document, 400 rows of 600 white pixels.
struct DocumentTest : testing::Test {
    DocumentTest()
    {
        static const bool ready = RIP_instance().init();
        EXPECT_TRUE(ready);
        document.reset(new_document(400, 600, "", white, false));
        set_current_document(document.get());
        while (grid_is_shown()) // tools show it, and it is the same for all documents
            toggle_grid();
    }

    // On top of the stack, filled with one colour.
    layer* add_layer(const Rect& area, uint32_t colour = 0x00FF0000)
    {
        layer* made = new_layer_for_rect(document.get(), area, clear);
        made->bounds = area;
        made->origin_h = int16_t(area.left - made->content_h);
        made->origin_v = int16_t(area.top - made->content_v);
        made->opacity = 0xFFFF;
        made->masking_on = true;
        put_layer(*made, top_of(*document));
        fill(*made, area, colour);
        return made;
    }

    // In document coordinates.
    static void fill(picture& target, const Rect& area, uint32_t colour)
    {
        const Rect inside = {int16_t(area.top - target.origin_v), int16_t(area.left - target.origin_h),
                             int16_t(area.bottom - target.origin_v), int16_t(area.right - target.origin_h)};
        fill_picture_rect(&target, inside, colour, true, false);
    }

    static constexpr uint32_t white = 0x00FFFFFF;
    static constexpr uint32_t clear = 0xFFFFFFFF;

    Owned<canvas> document;
};
