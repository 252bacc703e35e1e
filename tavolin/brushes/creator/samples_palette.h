#pragma once

#include "bristlon/host/brush_variant.h"
#include "tavolin/brushes/brush_folders.h"
#include "tavolin/interface/palette_window.h"

#include <random>
#include <vector>

// Brushes to choose by what they paint: variations of the one in use, or steps between two. A click paints with one.
class BrushSamplesPalette : public PaletteWindow
{
public:
    enum Page : int16_t { Chance, Between };

    BrushSamplesPalette();
    ~BrushSamplesPalette() override;

    int HeightFor(int width) const override;

    void ShowPage(Page wanted);
    float Strength() const { return m_strength; }
    void SetStrength(float wanted) { m_strength = wanted; }
    void Vary();                                     // the brush in use
    bool SetEnd(bool second, const BrushName& name); // of the steps; false: it cannot be read

    // A small picture of what it paints; null for an empty place, and until it is made: one at a time, so that the
    // program goes on meanwhile.
    std::shared_ptr<const NativeBitmap> PictureOf(int place, int width, int height);
    bool IsChosen(int place) const { return place == m_chosen; }
    void Choose(int place);

protected:
    void Layout(int width, int height) override;

private:
    struct Brush {
        BrushName name; // that it was made of
        BrushVariant variant;
    };
    struct Sample {
        Brush brush;
        std::shared_ptr<const NativeBitmap> picture; // made when it is first shown
        bool was_tried = false;
    };

    static Brush BrushInUse();
    Brush AnotherByChance();
    std::shared_ptr<const NativeBitmap> PaintedBy(const Brush& brush) const;

    void FollowBrush();
    void MakeSteps();
    void ShowSamples();
    void MakePicture(int place);
    void MakeNextPicture();

    Page m_page = Chance;
    float m_strength = 0.2f;
    std::minstd_rand m_chance;
    std::string m_brush_name; // of the one that is varied
    Brush m_ends[2];
    std::vector<Sample> m_samples;
    int m_chosen = 0;

    PaletteItem* m_pages;
    PaletteItem* m_strength_slider;
    PaletteItem* m_vary_button;
    PaletteItem* m_end_fields[2];
    std::vector<PaletteItem*> m_cells;
    SIZE m_cell_size{};    // of the pictures that are wanted
    uintptr_t m_timer = 0; // until all are made
    const int m_listener;
};
