#include "tavolin/colour/colour_sources.h"

#include "tavolin/base/binding/data_source.h"
#include "tavolin/colour/current_colours.h"

namespace
{

constexpr uint32_t white = 0xFFFFFF;

// Follows the selected colour, and sets it when a panel changes a value.
class ColourSources : public DataBinding::IDataListener
{
public:
    ColourSources()
    {
        hue_word.AddListener(this, false);
        rgb_word.AddListener(this, false);
        listen_to_colors([this] { Follow(); });
    }

    void OnDataChanged(DataBinding::IDataSource* source) override
    {
        if (following)
            return;
        if (source == static_cast<DataBinding::IDataSource*>(&hue_word))
            set_selected_color_hls(hue_word.GetValue());
        else
            set_selected_color_rgb(rgb_word.GetValue());
    }

    uint32_t PaperColor() const { return paper.GetValue(); }

private:
    void Follow()
    {
        const PaintColour* const selected = current_colors().selected;
        if (!selected || following)
            return;
        following = true;
        hue_word.SetValue(selected->hls);
        rgb_word.SetValue(selected->rgb);
        following = false;
    }

    DataBinding::DataSource<uint32_t> hue_word{"current-color", 0x55FF8000};
    DataBinding::DataSource<uint32_t> rgb_word{"current-color-rgb", 0xFF0000};
    DataBinding::DataSource<uint32_t> paper{"current-paper-color", white, true};
    bool following = false;
};

ColourSources* sources = nullptr;

} // namespace

void make_colour_sources()
{
    if (!sources)
        sources = new ColourSources; // the registry stores and ends its values at quit
}

uint32_t get_current_paper_color()
{
    return sources ? sources->PaperColor() : white;
}
