#include "tavolin/colour/colour_sources.h"

#include "tavolin/base/binding/source_registry.h"
#include "tavolin/colour/current_colours.h"

namespace
{

using ColourSource = DataBinding::TypedDataSource<uint32_t>;

// Keeps the named colours and the selected one the same, whoever changes them.
class ColourSources : public DataBinding::IDataListener
{
public:
    ColourSources(ColourSource& hue_word, ColourSource& rgb_word) : m_hue_word(hue_word), m_rgb_word(rgb_word)
    {
        hue_word.AddListener(this, false);
        rgb_word.AddListener(this, false);
        listen_to_colors([this] { Follow(); });
    }

    void OnDataChanged(DataBinding::IDataSource* source) override
    {
        if (m_following)
            return;
        if (source == static_cast<DataBinding::IDataSource*>(&m_hue_word))
            set_selected_color_hls(m_hue_word.GetValue());
        else
            set_selected_color_rgb(m_rgb_word.GetValue());
    }

private:
    void Follow()
    {
        const PaintColour* const selected = current_colors().selected;
        if (!selected || m_following)
            return;
        m_following = true;
        m_hue_word.SetValue(selected->hls);
        m_rgb_word.SetValue(selected->chosen);
        m_following = false;
    }

    ColourSource& m_hue_word;
    ColourSource& m_rgb_word;
    bool m_following = false;
};

} // namespace

void connect_colour_sources()
{
    static ColourSources* connected = nullptr;
    auto* const hue_word = DataBinding::find_source<uint32_t>("current-color");
    auto* const rgb_word = DataBinding::find_source<uint32_t>("current-color-rgb");
    if (!connected && hue_word && rgb_word)
        connected = new ColourSources(*hue_word, *rgb_word); // until the sources end
}

uint32_t get_current_paper_color()
{
    constexpr uint32_t white = 0xFFFFFF;
    const auto* const paper = DataBinding::find_source<uint32_t>("current-paper-color");
    return paper ? paper->GetValue() : white;
}
