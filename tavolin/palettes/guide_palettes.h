#pragma once

#include "tavolin/interface/palette_rows.h"
#include "tavolin/interface/palette_window.h"

#include <initializer_list>
#include <vector>

// The controls of one composition guide, for as long as the painter wants them: the property bar has them only while
// the guide's tool is the current one.
class GuidePalette : public PaletteWindow
{
public:
    int HeightFor(int width) const override;

protected:
    struct Row {
        std::vector<int16_t> objects;
        int height;
    };
    explicit GuidePalette(std::initializer_list<Row> wanted);
    void Layout(int width, int height) override;

private:
    std::vector<PaletteRow> m_rows;
};

struct DivineProportionPalette : GuidePalette {
    DivineProportionPalette();
};
struct LayoutGridPalette : GuidePalette {
    LayoutGridPalette();
};
