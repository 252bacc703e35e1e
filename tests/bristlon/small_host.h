#pragma once

#include "bristlon/engine/engine.h"
#include "bristlon/engine/pen_stroke.h"
#include "bristlon/host/brush_variant.h"
#include "bristlon/host/channel.h"
#include "bristlon/host/picture.h"

#include <vector>

// An application of a few lines around the brush engine: one document, perhaps one layer on it, a paper, a clone
// source and an undo step that keeps the tiles that a stroke touches. No windows.
class SmallHost
{
public:
    SmallHost(int width, int height, uint32_t paper_color = 0xFFFFFF);
    ~SmallHost();
    SmallHost(const SmallHost&) = delete;
    SmallHost& operator=(const SmallHost&) = delete;

    // A round brush that does nothing special: radius 10, opaque, spacing a fifth of its size.
    static BrushVariant PlainBrush();

    // Makes the brush current, builds its dabs and chooses its method.
    int Use(const BrushVariant& brush);
    void SetColor(uint32_t color);

    // A transparent layer as large as the document, or larger by a margin, which strokes paint on from now on.
    PictureRecord& AddLayer(CruiserType type = CruiserType::Image, int margin = 0);
    void AddDepth(); // flat, under what strokes paint on
    PictureRecord& Document();
    PictureRecord& Target();
    PictureRecord& SetCloneSource(int width, int height, uint32_t color);
    void SetPaper(int width, int height, std::vector<uint8_t> grain);

    static BrushSavePnt At(double x, double y, double pressure = 1);
    void Stroke(const std::vector<BrushSavePnt>& points);
    void Undo(); // the last stroke

    uint32_t Pixel(int h, int v) { return Pixel(Target().pixels, h, v); }
    static uint32_t Pixel(const picture_database& plane, int h, int v);
    static void Fill(picture_database& plane, const Rect& area, uint32_t value);
    std::vector<uint32_t> Pixels();                    // of the target, row by row
    static uint32_t Sum(const PictureRecord& painted); // of all its planes: equal paint, equal sum

    std::vector<Rect> painted; // as the engine reported it
    std::vector<int> alerts;
    StrokeParams params;
    StructuredCloneParams hose;
    BrushStateRec& State();
    channel_item*& SelectedChannel();
};
