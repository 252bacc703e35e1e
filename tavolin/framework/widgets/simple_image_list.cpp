#include "tavolin/framework/widgets/simple_image_list.h"

#include "tavolin/framework/core/attribute_numbers.h"
#include "tavolin/framework/widgets/button.h"
#include "tavolin/framework/widgets/group_box.h"
#include "tavolin/framework/widgets/label.h"

#include <cmath>

namespace Framework
{

void SimpleImageListControl::LoadAttributes(AttributeMap& attributes)
{
    PictureList::LoadAttributes(attributes);
    const std::string& crop = attributes["cropThumbnails"];
    m_crops_to_centre = crop.find("toCenter") != crop.npos;
    m_crops_to_square = crop.find("largestSquare") != crop.npos;
    m_colorize = attributes["colorize"] == "true";
    const std::string& columns = attributes["numCols"];
    read_number(columns, m_columns);
}

std::optional<SimpleImageListControl::Grid> SimpleImageListControl::FindGrid(int width, int height, int count,
                                                                             int columns)
{
    constexpr float gap_share = 0.05F;
    if (width < 1 || height < 1 || count < 1 || columns < 0)
        return std::nullopt;
    const auto divided_up = [](int a, int b) { return (a + b - 1) / b; };
    const auto w = float(width), h = float(height);
    Grid grid;
    bool fills_width = false;
    if (columns > 0) {
        grid.columns = columns;
        grid.rows = divided_up(count, columns);
        const int row = height / grid.rows, column = width / columns;
        fills_width = row > column;
        grid.gap = float(std::min(row, column)) * gap_share;
    } else {
        const int cell = int(std::sqrt(int64_t(width) * height / count));
        if (cell < 1)
            return std::nullopt;
        fills_width = width % cell < height % cell;
        grid.gap = float(cell) * gap_share;
        grid.columns = fills_width ? divided_up(width, cell) : 0;
        grid.rows = fills_width ? divided_up(count, grid.columns) : divided_up(height, cell);
        if (!fills_width)
            grid.columns = divided_up(count, grid.rows);
    }
    grid.cell = fills_width ? (w - float(grid.columns + 1) * grid.gap) / float(grid.columns)
                            : (h - float(grid.rows + 1) * grid.gap) / float(grid.rows);
    return grid;
}

void SimpleImageListControl::PrepareButton(Button& button)
{
    using Crop = Button::Crop;
    button.SetCrop(m_crops_to_square ? Crop::LargestSquare : m_crops_to_centre ? Crop::ToCentre : Crop::None);
    button.SetImageAlign(ImageAlign::SizeToFit);
    button.SetColorize(m_colorize);
    button.SetRetainFocus(true);
    button.SetFramed();
}

void SimpleImageListControl::FinishButton(Button&) {}

// In the middle of the element.
void SimpleImageListControl::PlaceParts()
{
    const Utility::Bounds area = GetClientRect();
    const std::optional<Grid> grid = FindGrid(area.width, area.height, int(GetEntries().size()), m_columns);
    if (!grid || !GetBox())
        return;
    const auto middle = [](int32_t room, float size) { return int32_t((float(room) - size) * 0.5F + 0.5F); };
    if (GetLabel())
        GetLabel()->SetBounds(0, 0, int32_t(grid->Width()), GetLabelHeight());
    GetBox()->SetBounds(middle(area.width, grid->Width()), GetLabelHeight() + middle(area.height, grid->Height()),
                        int32_t(grid->Width()), int32_t(grid->Height()));
    for (size_t index = 0; index < Buttons().size(); ++index) {
        const auto column = float(index % size_t(grid->columns)), row = float(index / size_t(grid->columns));
        const float step = grid->gap + grid->cell;
        PlaceButton(index, grid->gap + column * step, grid->gap + row * step, grid->cell);
    }
}

} // namespace Framework
