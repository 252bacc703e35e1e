#include "tavolin/materials/papers_palette.h"

#include "platform/drawing/theme.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/interface/button_item.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/interface/slider_item.h"
#include "tavolin/materials/paper_grain.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/materials/paper_script.h"
#include "tavolin/materials/paper_selector.h"
#include "tavolin/upcalls/command_menus.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr int margin = 10, gap = 8, selector_height = 36, slider_height = 36, button_size = 28;

std::wstring paper_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Papers Palette", key);
}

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
        : SliderItem(paper_text(title), object), setting(setting)
    {
    }

protected:
    NumberScale Scale() const override
    {
        return {setting.least, setting.greatest, NumberForm::Percent, NumberScale::Way::ByFactors};
    }
    float Number() const override { return float(get_current_paper().*setting.value / 65536.0); }
    void Change(float number) override { setting.set(Fixed(number * 65536 + 0.5)); }
    void Finish() override
    {
        reload_paper();
        record_paper_control(setting.control);
    }

private:
    const PaperSetting setting;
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
    : selector(Add(make_paper_selector())),
      invert(Add(std::make_unique<ButtonItem>(
          "InvertPaper", paper_text(L"Invert"), [](const EventRecord&) { invert_paper_command(); },
          objects::paper_inverted))),
      directional(Add(std::make_unique<DirectionalButton>())),
      scale(Add(std::make_unique<SettingSlider>(
          L"Scale", objects::paper_scale,
          PaperSetting{PaperControl::Scale, &PaperRecord::scale, set_paper_scale, 0.25f, 4}))),
      contrast(Add(std::make_unique<SettingSlider>(
          L"Contrast", objects::paper_contrast,
          PaperSetting{PaperControl::Contrast, &PaperRecord::contrast, set_paper_contrast, 0.25f, 4}))),
      brightness(Add(std::make_unique<SettingSlider>(
          L"Brightness", objects::paper_brightness,
          PaperSetting{PaperControl::Brightness, &PaperRecord::brightness, set_paper_brightness, 0.25f, 1})))
{
}

int PapersPalette::HeightFor(int) const
{
    return theme::scaled(2 * margin + selector_height + 2 * (gap + slider_height));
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
    selector->SetPlace({edge, top, right - 2 * (button + between), bottom});
    invert->SetPlace({right - 2 * button - between, top, right - button - between, bottom});
    directional->SetPlace({right - button, top, right, bottom});

    const auto next_row = [&] {
        top = bottom + between;
        bottom = top + theme::scaled(slider_height);
    };
    next_row();
    scale->SetPlace({edge, top, right, bottom});
    next_row();
    contrast->SetPlace({edge, top, middle - between, bottom});
    brightness->SetPlace({middle + between, top, right, bottom});
}
