#pragma once

#include "tavolin/document/compositing/document_run.h"

class CEmap;
struct canvas;
struct layer;

// Composing depth through the stack, and lighting composited runs by it.

// Takes the pixels of one picture from somewhere else.
struct RunSubstitute {
    const picture* target = nullptr;
    const uint32_t* pixels = nullptr; // rows of `row_pixels` words
    int row_pixels = 0;
    Rect area = {};                      // of the document, which they cover
    const RunSubstitute* next = nullptr; // for another picture
    const uint32_t* heights = nullptr;   // of its relief, likewise

    // Over what was read of `owner` under a run, as far as they reach: light also needs its neighbours.
    void Cover(const picture& owner, const DocumentRun& run, uint32_t* out) const;
    // The same; slopes at the area's edge also need what lies above and to the left.
    void CoverHeights(const picture& owner, const DocumentRun& run, uint32_t* out) const;
};

void composite_depth_run(canvas& document, const cruiser* stop, const DocumentRun& run, uint32_t* out,
                         const RunSubstitute& substitute = {});

// What one picture alone adds to composed depth: the document, or a layer by its method, opacity and mask.
void add_relief(const picture& object, const DocumentRun& run, uint32_t* composed);

enum class ReliefForm { Opaque, KeepTransparency };

// Lights a composited run, when the document shows its relief.
void apply_relief(canvas& document, const cruiser* stop, const DocumentRun& run, uint32_t* pixels, ReliefForm form,
                  const RunSubstitute& substitute = {});
bool shows_relief(const canvas& document);
bool has_own_relief(const layer& object); // layers of other media keep something else in its place

// Heights and pixels of a layer under a run, as far as its opacity and mask let them show.
void weaken_relief(const layer& object, const DocumentRun& run, uint32_t* heights, uint32_t* pixels);

// Lights a row of one picture by its own depth alone; the position is that of its databases.
void light_layer_row(CEmap& lights, const picture& object, int v, int h, int count, uint32_t* pixels);
