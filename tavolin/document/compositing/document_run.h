#pragma once

#include "bristlon/host/picture_database.h"
#include "platform/toolbox/types.h"

#include <cstdint>
#include <vector>

struct cruiser;
struct picture;

// A run of pixels of a document, along a row or down a column, onto which layers are laid one after the other.
struct DocumentRun {
    int v = 0;
    int h = 0;
    int count = 0;
    bool vertical = false;

    // What lies inside a rectangle: `start` pixels further on, `count` long; 0 when they do not meet.
    struct Part {
        int start = 0;
        int count = 0;
    };
    Part Inside(const Rect& bounds) const;

    DocumentRun From(const Part& part) const; // as a run of its own
    Rect Bounds() const;
};

// Reads what a database holds under the run, when its first pixel lies at `origin` of the document. Outside it has its
// constant value.
void read_under_run(const picture_database& database, const picture& owner, const DocumentRun& run, uint32_t* out);

// A picture's pixels with the paint that is still wet on them.
void read_painted_run(const picture& owner, const DocumentRun& run, uint32_t* out);
void add_wet_paint(const picture& owner, const DocumentRun& run, uint32_t* out); // to its pixels alone

// Makes pixels more transparent by what their mask says.
void weaken_by_mask(const cruiser& masked, const DocumentRun& run, uint32_t* pixels);
