#pragma once

#include "riplib/picture_database.h"
#include "riplib/rip.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/view_rendering.h"
#include "tavolin/document/documents.h"
#include "tavolin/effects/effect_run.h"

#include <benchmark/benchmark.h>

#include <vector>

// Whole effects, with Undo and all, on a picture of 4000 by 3000 pixels.

struct NoView : DocumentView {
    explicit NoView(canvas& shown) : document(shown) { shown.view = this; }
    canvas* GetPicture() const override { return &document; }
    bool Invalidate() override { return true; }
    void InvalidateWindowRect(const Rect&) override {}
    void ShowPixels(const Rect&, const uint32_t*) override {}
    void DrawMarks() override {}
    void UpdateTitle() override {}
    void PictureResized() override {}
    canvas& document;
};

inline canvas& photograph()
{
    static canvas* const document = [] {
        RIP_instance().init();
        canvas* const made = new_document(3000, 4000, "", 0x00FFFFFF, false);
        set_current_document(made);
        new NoView(*made);
        std::vector<uint32_t> row(4000);
        for (int v = 0; v < 3000; ++v) {
            for (int h = 0; h < 4000; ++h)
                row[size_t(h)] = uint32_t(h * 7 + v * 13 + h * v / 100) & 0xFFFFFF;
            made->pixels->pb_put(v, 0, 4000, row.data());
        }
        return made;
    }();
    return *document;
}

inline void run_on_photograph(benchmark::State& state, const EffectWork& work)
{
    photograph();
    for (auto _ : state)
        run_effect({24, 172}, work);
    state.SetItemsProcessed(state.iterations() * 4000 * 3000);
}
