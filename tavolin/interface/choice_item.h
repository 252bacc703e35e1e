#pragma once

#include "tavolin/interface/palette_item.h"

#include <functional>
#include <vector>

// A few words of which one holds, side by side under a title.
class ChoiceItem : public PaletteItem
{
public:
    struct Choice {
        int16_t value;
        std::wstring text;
    };
    struct Source {
        std::function<int16_t()> read;
        std::function<void(int16_t value)> write;
    };

    ChoiceItem(std::wstring title, std::vector<Choice> choices, Source source, int16_t object_id = kNoObjectId)
        : PaletteItem(object_id), m_title(std::move(title)), m_choices(std::move(choices)), m_source(std::move(source))
    {
    }

    void Draw(Graphics& graphics) override;
    void Click(const EventRecord& event) override;

    bool HasShortValue() const override { return true; }
    int16_t GetShortValue() const override { return m_source.read(); }
    void SetShortValue(int16_t) override {} // it shows what its source tells
    bool AsksForValue() const override { return true; }
    bool Take(const palette_obj& sender) override;

private:
    RECT PlaceOf(size_t choice) const;
    void ShareWidth(Graphics& graphics); // its font is that of the words

    const std::wstring m_title;
    const std::vector<Choice> m_choices;
    const Source m_source;
    std::vector<int> m_ends; // from the left, as last drawn
};
