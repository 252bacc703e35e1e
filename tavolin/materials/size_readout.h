#pragma once

#include "tavolin/interface/palette_item.h"

#include <functional>

// How wide or high a paper or pattern is until it repeats, under its title.
class SizeReadout : public PaletteItem
{
public:
    static constexpr int width = 72, height = 34;

    SizeReadout(std::wstring title, int16_t object, std::function<int16_t()> side);

    bool HasShortValue() const override { return true; }
    int16_t GetShortValue() const override { return m_side(); }
    void Draw(Graphics& graphics) override;

private:
    const std::wstring m_title;
    const std::function<int16_t()> m_side;
};
