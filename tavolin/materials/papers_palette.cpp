#include "tavolin/materials/papers_palette.h"

#include "bristlon/shared/fixed_math.h"
#include "platform/drawing/bitmap.h"
#include "platform/drawing/theme.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/engine/paper_grain.h"
#include "tavolin/interface/button_item.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/interface/slider_item.h"
#include "tavolin/materials/moving_preview.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/materials/paper_script.h"
#include "tavolin/materials/paper_selector.h"
#include "tavolin/materials/size_readout.h"
#include "tavolin/upcalls/command_menus.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr int margin = 10, gap = 8, selector_height = 36, slider_height = 36, button_size = 28;
constexpr int preview_height = 96;

std::wstring paper_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Papers Palette", key);
}

// The grain as brushes meet it.
class PaperPreview : public MovingPreview
{
public:
    PaperPreview() : MovingPreview(objects::paper_preview) {}
    std::wstring HelpText() const override { return paper_text(L"Preview"); }

    int16_t CursorAt(Point) const override
    {
        constexpr int16_t hand = 205;
        return hand;
    }

protected:
    void ReadRow(int16_t v, int16_t h, int16_t width, uint32_t* pixels) const override
    {
        get_grain_run_words(v, h, width, pixels);
    }
};

struct PaperSetting {
    PaperControl control;
    Fixed PaperRecord::*value;
    void (*set)(Fixed);
    float least, greatest; // in between positions go by factors
};

// In percent of the usual value.
class SettingSlider : public SliderItem
{
public:
    SettingSlider(const wchar_t* title, int16_t object, const PaperSetting& setting)
        : SliderItem(paper_text(title), object), m_setting(setting)
    {
    }

protected:
    NumberScale Scale() const override
    {
        return {m_setting.least, m_setting.greatest, NumberForm::Percent, NumberScale::Way::ByFactors};
    }
    float Number() const override { return float(get_current_paper().*m_setting.value / 65536.0); }
    void Change(float number) override
    {
        m_setting.set(to_fixed(number));
        reload_paper();
        for (const int16_t object : {objects::paper_preview, objects::paper_width, objects::paper_height})
            RedrawObjects(object, true);
    }
    void Finish() override
    {
        reload_paper();
        record_paper_control(m_setting.control);
    }

private:
    const PaperSetting m_setting;
};

class DirectionalButton : public ButtonItem
{
public:
    DirectionalButton()
        : ButtonItem(
              "DirectionalPaper", paper_text(L"Directional"),
              [](const EventRecord&) {
                  set_paper_directional(!get_current_paper().directional);
                  record_paper_control(PaperControl::Directional);
              },
              objects::paper_directional)
    {
        SetState(get_current_paper().directional);
    }
};

} // namespace

PapersPalette::PapersPalette()
    : m_selector(Add(make_paper_selector())),
      m_invert(Add(std::make_unique<ButtonItem>(
          "InvertPaper", paper_text(L"Invert"), [](const EventRecord&) { invert_paper_command(); },
          objects::paper_inverted))),
      m_directional(Add(std::make_unique<DirectionalButton>())),
      m_preview(Add(std::make_unique<PaperPreview>())),
      m_paper_width(Add(std::make_unique<SizeReadout>(paper_text(L"Width"), objects::paper_width,
                                                      [] { return get_current_paper().width; }))),
      m_paper_height(Add(std::make_unique<SizeReadout>(paper_text(L"Height"), objects::paper_height,
                                                       [] { return get_current_paper().height; }))),
      m_scale(Add(std::make_unique<SettingSlider>(
          L"Scale", objects::paper_scale,
          PaperSetting{PaperControl::Scale, &PaperRecord::scale, set_paper_scale, 0.25f, 4}))),
      m_contrast(Add(std::make_unique<SettingSlider>(
          L"Contrast", objects::paper_contrast,
          PaperSetting{PaperControl::Contrast, &PaperRecord::contrast, set_paper_contrast, 0.25f, 4}))),
      m_brightness(Add(std::make_unique<SettingSlider>(
          L"Brightness", objects::paper_brightness,
          PaperSetting{PaperControl::Brightness, &PaperRecord::brightness, set_paper_brightness, 0.25f, 1})))
{
}

int PapersPalette::HeightFor(int) const
{
    return theme::scaled(2 * margin + selector_height + gap + preview_height + 2 * (gap + slider_height));
}

MenuHandle PapersPalette::Menu() const
{
    constexpr int16_t palette_kind = 18;
    return get_palette_menu(palette_kind);
}

void PapersPalette::Layout(int width, int)
{
    const int edge = theme::scaled(margin), between = theme::scaled(gap);
    const int right = width - edge, middle = width / 2;
    int top = edge, bottom = top + theme::scaled(selector_height);
    const int button = theme::scaled(button_size);
    m_selector->SetPlace({edge, top, right - 2 * (button + between), bottom});
    m_invert->SetPlace({right - 2 * button - between, top, right - button - between, bottom});
    m_directional->SetPlace({right - button, top, right, bottom});

    const auto next_row = [&](int height) {
        top = bottom + between;
        bottom = top + theme::scaled(height);
    };
    next_row(preview_height);
    const int beside = right - theme::scaled(SizeReadout::width), readout = theme::scaled(SizeReadout::height);
    m_preview->SetPlace({edge, top, beside - between, bottom});
    m_paper_width->SetPlace({beside, top, right, top + readout});
    m_paper_height->SetPlace({beside, top + readout + between, right, top + 2 * readout + between});
    next_row(slider_height);
    m_scale->SetPlace({edge, top, right, bottom});
    next_row(slider_height);
    m_contrast->SetPlace({edge, top, middle - between, bottom});
    m_brightness->SetPlace({middle + between, top, right, bottom});
}
