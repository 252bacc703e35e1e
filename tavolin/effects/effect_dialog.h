#pragma once

#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/dialog_slider.h"
#include "tavolin/base/dialogs/popup_control.h"
#include "tavolin/effects/effect_target.h"

#include <functional>
#include <initializer_list>
#include <map>
#include <memory>
#include <optional>
#include <string>

class Graphics;
class PaletteItem;

// The dialog of an effect: it shows on a part of the picture what the effect would do, and does so again whenever a
// setting changes. Each Add… gives an item of the dialog its meaning and binds it to a setting.
//
//     Grain grain = last_grain; // cancelled changes are forgotten with it
//     EffectDialog dialog(17, add_grain_with(grain));
//     dialog.AddPreview(3);
//     dialog.AddSlider(4, {0, 0x10000, 0x10000 / 100}, grain.amount, slider_text_percent, amount_title);
//     if (!dialog.Run())
//         return;
class EffectDialog : public CDialogHandler
{
public:
    // The effect finds its settings where the controls change them.
    EffectDialog(int16_t dialog, EffectWork effect);
    EffectDialog(int16_t dialog, EffectWork effect, std::optional<EffectTarget> target); // in place of what is edited
    ~EffectDialog() override;
    bool IsReady() const { return IsOpen() && m_target; } // false: there is nothing to change

    // A user item. Effects whose colours spread show so many pixels around, too.
    using ReadHeights = std::function<void(int v, int h, std::span<uint32_t> heights)>; // see EffectPreview
    void AddPreview(int16_t item, int spread = 0, ReadHeights heights = nullptr);
    bool shows_target_alone = false; // set before: what the effect makes of it is no part of the picture
    int counts_around = 0;           // pixels beside the preview, for effects that look at shapes
    void AddPreviewColours(std::function<void(uint32_t colour)> use); // picked from it with the command key

    // User items. Titles are numbered texts; 0: none.
    static constexpr int16_t slider_titles = 2;
    DialogSlider& AddSlider(int16_t item, const DialogSlider::Range& range, Fixed& value,
                            DialogSlider::ValueText text = nullptr, int16_t title = 0,
                            int16_t title_list = slider_titles);
    void AddPopup(int16_t item, int16_t menu, int16_t& choice);
    void AddPopup(int16_t item, MenuHandle menu, int16_t& choice); // takes the menu over

    // The channels stand behind the items of the menu, and a line. Some of those items may need a clone source.
    void AddPopupWithChannels(int16_t item, int16_t menu, int16_t& choice,
                              std::initializer_list<int16_t> of_clone_source = {});
    void AddStrengthPopup(int16_t item, int16_t& source); // see strength_map.h

    // Colours are 0x00RRGGBB. Prompts stand in string list 1; 0: none.
    void AddColour(int16_t item, uint32_t& colour, int16_t prompt = 0);

    void AddCheckBox(int16_t item, int16_t& flag);                              // 0 or 1
    void AddRadios(int16_t first_item, int count, int16_t& choice);             // from 0
    void AddNumber(int16_t item, int16_t& number, int16_t least, int16_t most); // an edit item
    void AddPaletteItem(int16_t item, std::unique_ptr<PaletteItem> shown);      // a control of palettes, on a user item
    void AddButton(int16_t item, std::function<void()> pressed);                // any other item

    // A user item of the effect's own. Places are those of the dialog.
    struct OwnItem {
        std::function<void(Graphics& graphics, const Rect& place)> draw;
        std::function<bool(Point press)> press = {}; // follows the mouse; true: a setting has changed
        std::function<void(Point place)> hover = {}; // may show a cursor
    };
    void AddOwnItem(int16_t item, OwnItem own);
    void DrawOwnItem(int16_t item);
    Rect PlaceOf(int16_t item) const;
    void RemoveControl(int16_t item); // for another in its place

    // The painter may click and drag in the document, where the cursor tells it: gets each place, in the picture's
    // coordinates.
    void AddPicturePlaces(int16_t cursor, std::function<void(Point place)> use);

    // The same for an effect that follows the mouse or pen itself: gets the place of each press in the window.
    void AddPicturePresses(int16_t cursor, std::function<void(Point press)> follow);

    std::function<void()> changed;   // before the preview is made again
    std::function<bool()> accepting; // false: the dialog stays

    bool Run(); // true: accepted
    using CDialogHandler::Dialog;
    using CDialogHandler::EnableControl;
    using CDialogHandler::SetControlValue;
    using CDialogHandler::SetItemText;
    void ShowItem(int16_t item, bool shown);
    void RefreshItem(int16_t item);                    // after its setting has changed by other ways
    uint16_t Modifiers() const { return m_modifiers; } // keys held at the last click

    void ShowPreview();  // after settings have changed by other ways than the controls
    void RefreshItems(); // the same for all controls

    const EffectTarget* Target() const { return m_target ? &*m_target : nullptr; }

private:
    struct Control {
        std::function<void()> draw;
        std::function<bool(const EventRecord& press)> click; // true: a setting has changed
        std::function<void()> refresh;
        std::function<bool()> check; // before the dialog is accepted
        std::function<void(Point place)> hover = {};
    };
    class Surface;

    void SettingChanged();
    void PressPreview(const EventRecord& press);

    void DrawItem(int16_t item) override;
    Request ItemHit(int16_t item, const EventRecord& event) override;
    Request SecondaryMouseDown(const EventRecord& event, Point place) override;
    void SecondaryMouseOver(const EventRecord& event, Point place) override;
    void Idle(const EventRecord& event) override;
    bool Accept() override;

    const std::optional<EffectTarget> m_target;
    const EffectWork m_effect;
    std::map<int16_t, Control> m_controls;
    int16_t m_preview = 0; // its item; 0: none
    int16_t m_picture_cursor = 0;
    uint16_t m_modifiers = 0;
    std::function<void(Point press)> m_follow_picture_press;
    std::function<void(uint32_t colour)> m_use_preview_colour;
};

// Exponents of curves, from a quarter to four; they show as -100% to 100%.
inline constexpr DialogSlider::Range exponent_range = {-90832, 90832, 0x10000 / 50};
std::string slider_text_exponent(Fixed value);

// Parts of a circle
inline constexpr DialogSlider::Range half_turn_range = {-0x8000, 0x8000, 0x10000 / 256};
std::string slider_text_degrees(Fixed value);
std::string slider_text_radians(Fixed value); // in degrees, too
