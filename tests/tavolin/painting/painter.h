#pragma once

#include "bristlon/host/brush_variant.h"
#include "bristlon/host/stroke.h"
#include "tavolin/document/canvas.h"

#include <vector>

struct layer;

void start_program_once(); // the brush engine, and what it reads

// The program without windows: a white document, a plain black brush, and the engine behind them.
class Painter : public testing::Test
{
protected:
    Painter();
    ~Painter() override;

    static BrushVariant PlainBrush();
    static BrushVariant PlainEraser();
    static void Use(const BrushVariant& brush);

    static BrushSavePnt At(double x, double y, double pressure = 1);
    static void Stroke(const std::vector<BrushSavePnt>& points); // document coordinates

    layer* AddLayer(); // as large as the document, and current

    static std::vector<uint32_t> Pixels(const picture& from);
    uint32_t Pixel(int h, int v) const;

    canvas* document = nullptr;
};
