#pragma once

#include "tavolin/framework/widgets/picture_list.h"

#include <optional>

namespace Framework
{

// Pictures in a grid that fills the element: with a number of columns, or with as many as make the pictures largest.
class SimpleImageListControl : public PictureList
{
public:
    using PictureList::PictureList;

    void LoadAttributes(AttributeMap& attributes) override;

    struct Grid {
        int columns = 0, rows = 0;
        float gap = 0, cell = 0;

        float Width() const { return float(columns + 1) * gap + float(columns) * cell; }
        float Height() const { return float(rows + 1) * gap + float(rows) * cell; }
    };
    static std::optional<Grid> FindGrid(int width, int height, int count, int columns); // 0 columns: its own choice

protected:
    void PrepareButton(Button& button) override;
    void FinishButton(Button& button) override;
    void PlaceParts() override;

private:
    int m_columns = 0;
    bool m_crops_to_centre = false, m_crops_to_square = false, m_colorize = false;
};

} // namespace Framework
