#include "tavolin/effects/esoterica/marbling_dialog.h"

#include "platform/drawing/graphics.h"
#include "platform/drawing/theme.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/esoterica/marbling.h"
#include "tavolin/effects/preset_chooser.h"
#include "tavolin/effects/small_picture.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace
{

constexpr OSType recipe_type = 'Q5RE';
constexpr Fixed one = 0x10000;

enum Item : int16_t {
    kFirstDirection = 3,
    kPreview = 7,
    kFirstSlider = 8,
    kAdd = 15,
    kClear = 16,
    kPrevious = 17,
    kNext = 18,
    kNumber = 19,
    kCount = 20,
    kUpdate = 21,
    kLoad = 22,
    kSave = 23
};

enum Direction : int16_t { kRightwards = 0, kLeftwards = 1, kDownwards = 2, kUpwards = 3 };

struct RakeSlider {
    float Rake::*value;
    DialogSlider::Range range;
};
constexpr RakeSlider rake_sliders[] = {{&Rake::spacing, {one / 256, one, one / 256}},
                                       {&Rake::offset, {0, one, one / 100}},
                                       {&Rake::waviness, {0, 10 * one, one / 100}},
                                       {&Rake::wavelength, {0, one, one / 100}},
                                       {&Rake::phase, {0, one, one / 100}},
                                       {&Rake::pull, {0, 10 * one, one / 100}}}; // its sign is that of the direction

class MarblingDialog
{
public:
    explicit MarblingDialog(const MarblingRecipe& recipe) : m_recipe(recipe)
    {
        if (!m_dialog.IsReady())
            return;
        constexpr int16_t first_title = 48;
        m_picture = std::make_unique<SmallPicture>(*m_dialog.Target(), m_dialog.PlaceOf(kPreview));
        m_dialog.AddOwnItem(kPreview, {.draw = [this](Graphics& graphics, const Rect&) { Draw(graphics); }});
        m_dialog.AddRadios(kFirstDirection, 4, m_direction);
        int16_t item = kFirstSlider, title = first_title;
        for (size_t i = 0; i < m_values.size(); ++i)
            m_dialog.AddSlider(item++, rake_sliders[i].range, m_values[i], slider_text_2dp, title++);
        m_dialog.AddSlider(item, {one, 4 * one, one}, m_quality, slider_text_whole, title);
        AddButtons();
        m_dialog.changed = [this] { m_dialog.DrawOwnItem(kPreview); };
        ShowRecipe();
    }

    bool Run() { return m_dialog.Run(); }

    MarblingRecipe Recipe()
    {
        KeepShownRake();
        MarblingRecipe recipe = m_recipe;
        if (recipe.rakes.empty())
            recipe.rakes.push_back(ShownRake());
        recipe.quality = int16_t((m_quality + one / 2) >> 16);
        return recipe;
    }

private:
    static constexpr int16_t dialog_id = 80;

    void AddButtons()
    {
        m_dialog.AddButton(kAdd, [this] {
            m_recipe.rakes.emplace_back();
            m_current = m_recipe.rakes.size();
            TakeShownRake();
            ShowNumbers();
        });
        m_dialog.AddButton(kClear, [this] {
            m_recipe.rakes.clear();
            m_current = 0;
            ShowNumbers();
        });
        m_dialog.AddButton(kPrevious, [this] { GoTo(m_current - 1); });
        m_dialog.AddButton(kNext, [this] { GoTo(m_current + 1); });
        m_dialog.AddButton(kUpdate, [this] { TakeShownRake(); });
        m_dialog.AddButton(kLoad, [this] {
            if (const std::optional<MarblingRecipe> recipe = ChooseRecipe()) {
                m_recipe = *recipe;
                ShowRecipe();
            }
        });
        m_dialog.AddButton(kSave, [this] {
            constexpr int16_t name_dialog = 204, question = 202;
            m_recipes.Save(marbling_record(Recipe()), name_dialog, question);
        });
    }

    std::optional<MarblingRecipe> ChooseRecipe()
    {
        constexpr int16_t list_dialog = 203, delete_question = 206;
        const std::optional<std::string> name = PresetChooser(m_recipes, list_dialog, delete_question).Choose();
        return name ? std::optional(read_marbling_record(m_recipes.Read(*name))) : std::nullopt;
    }

    Rake ShownRake() const
    {
        Rake rake;
        for (size_t i = 0; i < m_values.size(); ++i)
            rake.*rake_sliders[i].value = float(m_values[i]) / 65536;
        rake.horizontal = m_direction == kRightwards || m_direction == kLeftwards;
        if (m_direction == kLeftwards || m_direction == kUpwards)
            rake.pull = -rake.pull;
        return rake;
    }

    void ShowRake(const Rake& rake)
    {
        for (size_t i = 0; i < m_values.size(); ++i) {
            const auto& [value, range] = rake_sliders[i];
            const double shown = std::abs(double(rake.*value)) * 65536;
            m_values[i] = Fixed(std::lround(std::clamp(shown, double(range.minimum), double(range.maximum))));
        }
        m_direction = int16_t((rake.horizontal ? kRightwards : kDownwards) + (rake.pull < 0));
        m_as_shown = ShownRake();
        m_dialog.RefreshItems();
    }

    void TakeShownRake()
    {
        m_as_shown = ShownRake();
        if (m_current > 0)
            m_recipe.rakes[m_current - 1] = m_as_shown;
    }

    // What is seen is what comes out. A rake that was only looked at stays as it is: the sliders round.
    void KeepShownRake()
    {
        if (ShownRake() != m_as_shown)
            TakeShownRake();
    }

    void ShowRecipe()
    {
        m_quality = std::clamp<int>(m_recipe.quality, 1, 4) * one;
        m_current = m_recipe.rakes.empty() ? 0 : 1;
        ShowRake(m_recipe.rakes.empty() ? Rake() : m_recipe.rakes.front());
        ShowNumbers();
    }

    void ShowNumbers()
    {
        m_dialog.SetItemText(kNumber, PascalName(std::to_string(m_current)).text);
        m_dialog.SetItemText(kCount, PascalName(std::to_string(m_recipe.rakes.size())).text);
    }

    void GoTo(size_t number)
    {
        if (number < 1 || number > m_recipe.rakes.size())
            return;
        KeepShownRake();
        m_current = number;
        ShowRake(m_recipe.rakes[number - 1]);
        ShowNumbers();
    }

    // The ways of the teeth over the picture. Their dashes move on each time.
    void Draw(Graphics& graphics)
    {
        const int dash = theme::scaled(4), phases = 2 * dash;
        const auto line = float(theme::scaled(2));
        m_picture->Draw(graphics);
        const Rake rake = ShownRake();
        const Rect& place = m_picture->Place();
        const double along = rake.horizontal ? rect_width(place) : rect_height(place);
        const double across = rake.horizontal ? rect_height(place) : rect_width(place);
        const double spacing = double(rake.spacing), swing = spacing * double(rake.waviness);
        m_phase = (m_phase + theme::scaled(1)) % phases;
        const int start = (rake.pull < 0 ? phases - m_phase : m_phase) - phases;
        graphics.Save();
        graphics.Clip({place.left, place.top, place.right, place.bottom});
        double tooth = first_tooth(rake);
        tooth -= std::floor((tooth + swing) / spacing) * spacing;
        for (; tooth - swing < 1; tooth += spacing) {
            Path way;
            for (int step = start; step <= int(along); step += 2) {
                const double side = (tooth + rake_wave(rake, step / along)) * across;
                const auto x = float(place.left + (rake.horizontal ? step : side));
                const auto y = float(place.top + (rake.horizontal ? side : step));
                way.LineTo(x, y);
            }
            graphics.StrokePath(way, {0xFFFFFFFF, line, false, {}});
            graphics.StrokePath(way, {0xFF000000, line, false, {float(dash), float(dash)}});
        }
        graphics.Restore();
    }

    EffectPresets m_recipes{recipe_type};
    MarblingRecipe m_recipe;
    size_t m_current = 0; // from 1; 0: none
    Rake m_as_shown;      // as the sliders showed it before the painter moved them
    std::array<Fixed, std::size(rake_sliders)> m_values = {};
    Fixed m_quality = one;
    int16_t m_direction = kRightwards;
    int m_phase = 0;
    EffectDialog m_dialog{dialog_id, nullptr};
    std::unique_ptr<SmallPicture> m_picture;
};

} // namespace

bool marbling_dialog(MarblingRecipe& recipe)
{
    MarblingDialog dialog(recipe);
    if (!dialog.Run())
        return false;
    recipe = dialog.Recipe();
    return true;
}
