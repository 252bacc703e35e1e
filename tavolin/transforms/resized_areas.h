#pragma once

#include "tavolin/document/pixels/resampling.h"

#include <algorithm>

// Which pixels of a database meet which when a document is scaled.

int scaled_side(int side, double factor); // at least one pixel
int scaled_place(int place, double factor);

// One direction of a database. All of them are scaled as the document is, or they would move against each other by
// parts of a pixel: whole documents fall on each other, so that is what is scaled, as many as the database touches.
struct ResizedSide {
    int first = 0, length = 0;         // what the database covers
    int new_first = 0, new_length = 0; // and afterwards, with pixels that it touches
    int window = 0, window_length = 0; // what is scaled around it
    int new_window = 0, new_window_length = 0;
    int side = 1, new_side = 1; // of the document
    bool alone = false;         // scaled by itself, from a rounded place

    static ResizedSide InDocument(int first, int length, int side, int new_side, double factor);
    double Place(int before) const // in the new database
    {
        return double(before) * new_side / side - new_first;
    }
};

struct ResizedArea {
    ResizedSide down, across;

    bool IsAlone() const { return down.alone || across.alone; }

    ResampleJob Job() const;

    // A row of the window; `outside` stands around the database.
    template <class Get>
    void Read(int v, uint32_t* row, uint32_t outside, const Get& get) const
    {
        const int own_row = down.window + v - down.first, before = across.first - across.window;
        if (own_row < 0 || own_row >= down.length) {
            std::fill_n(row, across.window_length, outside);
            return;
        }
        std::fill_n(row, before, outside);
        get(own_row, row + before);
        std::fill(row + before + across.length, row + across.window_length, outside);
    }

    template <class Put>
    void Write(int v, const uint32_t* row, const Put& put) const
    {
        const int own_row = down.new_window + v - down.new_first;
        if (own_row >= 0 && own_row < down.new_length)
            put(own_row, row + across.new_first - across.new_window);
    }
};

// The part of such a window where a layer lies that ends with the picture. Its outermost pixels go on beyond, as those
// of the canvas do: beside clear ones they would fade when they are enlarged.
struct PaintedSide {
    int first, end, new_first, new_end;

    PaintedSide(const ResizedSide& resized, int layer_first, int layer_end);
};

struct PaintedPart {
    PaintedSide down, across;

    Rect InDatabase(const ResizedArea& area) const; // that the window lies around
};
