#include "tavolin/colour/colours_form.h"

#include "tavolin/base/binding/data_source.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/palettes.h"

namespace
{

struct Settings {
    DataBinding::DataSource<int16_t> form{"colors-palette-form", int16_t(ColoursForm::Whole), true};
    DataBinding::DataSource<bool> tooltips{"color-wheel-tooltips", true, true};
};

// As long as the program: sources end with their registry.
Settings& settings()
{
    static auto* const settings = new Settings;
    return *settings;
}

void set_colours_form(ColoursForm form)
{
    settings().form.SetValue(int16_t(form));
    arrange_palette_windows();
    set_ui_state(kColourInfoShown, color_info_is_shown());
}

} // namespace

ColoursForm colours_form()
{
    const auto form = ColoursForm(settings().form.GetValue());
    return form == ColoursForm::WithoutNumbers || form == ColoursForm::WithoutWheel ? form : ColoursForm::Whole;
}

bool wheel_tells_numbers()
{
    return settings().tooltips.GetValue();
}

void toggle_color_wheel()
{
    set_colours_form(colours_form() == ColoursForm::Whole ? ColoursForm::WithoutWheel : ColoursForm::Whole);
}

void toggle_color_info()
{
    set_colours_form(colours_form() == ColoursForm::Whole ? ColoursForm::WithoutNumbers : ColoursForm::Whole);
}

bool color_info_is_shown()
{
    return is_palette_shown(PaletteId::Colors) && colours_form() != ColoursForm::WithoutNumbers;
}

void switch_color_info()
{
    const bool show = !color_info_is_shown();
    show_palette(PaletteId::Colors, true);
    set_colours_form(show ? ColoursForm::Whole : ColoursForm::WithoutNumbers);
}

void toggle_wheel_tooltips()
{
    settings().tooltips.SetValue(!wheel_tells_numbers());
    arrange_palette_windows();
}

void standard_colors_command()
{
    set_colours_form(ColoursForm::Whole);
}

void small_colors_command()
{
    set_colours_form(ColoursForm::WithoutNumbers);
}
