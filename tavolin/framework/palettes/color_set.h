#pragma once

#include "tavolin/framework/core/object.h"

#include <memory>
#include <vector>

namespace Framework
{

class Button;

// Rows of swatches: black, white and greys, then the hues, the pure ones above and lighter ones below. A click makes a
// swatch's colour the current one. The swatches stand beside this element, in its parent.
class ColorSet : public Object
{
public:
    explicit ColorSet(Object* parent);
    ~ColorSet() override;

    void LoadAttributes(AttributeMap& attributes) override;
    void BindDataSource() override;
    void SetBounds(int32_t x, int32_t y, int32_t width, int32_t height) override;
    void UpdateLayout() override;

    static uint32_t SwatchColour(int row, int column, int rows, int columns); // 0x00RRGGBB
    const std::vector<Button*>& Swatches() const { return m_swatches; }       // row by row

private:
    class ClickHandler;

    void FillSwatches(int columns);
    int VisibleColumns(int32_t width) const;

    DataBinding::Attribute<int32_t> m_rows{*this, "rows", 1};
    DataBinding::Attribute<int32_t> m_columns{*this, "columns", 0};
    DataBinding::Attribute<Utility::UnitValue<int32_t>> m_least_width;
    std::vector<Button*> m_swatches;
    std::unique_ptr<ClickHandler> m_handler;
    int m_filled_columns = 0;
};

} // namespace Framework
