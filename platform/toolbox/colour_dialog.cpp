#include "platform/drawing/theme.h"
#include "platform/screen/answers.h"
#include "platform/toolbox/control_tracking.h"
#include "platform/toolbox/dialog_items.h"
#include "platform/toolbox/port_graphics.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/regions.h"
#include "platform/toolbox/text.h"

#include <algorithm>
#include <cmath>

// The dialog in which a colour is chosen: a field of saturation and brightness, a bar of hues, and numbers.

namespace
{
enum Item : int16_t { kOk = 1, kCancel, kField, kHues, kSample, kRed, kGreen, kBlue };

struct Choice {
    float hue = 0, saturation = 0, brightness = 0; // 0 to 1
    uint32_t before = 0;                           // 0x00RRGGBB
    uint32_t colour = 0;
};
Choice choice; // of the dialog that is open

uint32_t colour_of(float hue, float saturation, float brightness)
{
    uint32_t colour = 0;
    for (const float shift : {5.f, 3.f, 1.f}) { // red, green, blue
        const float place = std::fmod(shift + hue * 6, 6.f);
        const float dip = std::clamp(std::min(place, 4 - place), 0.f, 1.f);
        colour = colour << 8 | uint32_t(std::lround(255 * brightness * (1 - saturation * dip)));
    }
    return colour;
}

void take_colour(uint32_t colour)
{
    const float red = float(colour >> 16 & 0xFF), green = float(colour >> 8 & 0xFF), blue = float(colour & 0xFF);
    const float most = std::max({red, green, blue}), range = most - std::min({red, green, blue});
    choice.colour = colour;
    choice.brightness = most / 255;
    choice.saturation = most > 0 ? range / most : 0;
    if (range > 0) { // a grey keeps the hue that was chosen before
        const float sixth = most == red     ? (green - blue) / range
                            : most == green ? 2 + (blue - red) / range
                                            : 4 + (red - green) / range;
        choice.hue = std::fmod(sixth / 6 + 1, 1.f);
    }
}

RECT item_rect(DialogPtr dialog, int16_t item)
{
    return native_rect(dialog_item(dialog, item)->rect);
}

void draw_field_of_colours(DialogPtr dialog, int16_t item)
{
    const RECT rect = item_rect(dialog, item);
    const int width = rect.right - rect.left, height = rect.bottom - rect.top;
    std::vector<uint32_t> pixels;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            pixels.push_back(colour_of(choice.hue, float(x) / float(width - 1), 1 - float(y) / float(height - 1)));
    PortGraphics graphics(*dialog);
    graphics.CopyPixels(rect.left, rect.top, width, height, pixels.data(), width);
    graphics.Clip(rect);
    const float x = rect.left + choice.saturation * float(width - 1),
                y = rect.top + (1 - choice.brightness) * float(height - 1);
    const auto scale = float(theme::scale());
    const Path ring = Path().Ellipse({x - 6 * scale, y - 6 * scale, 12 * scale, 12 * scale});
    graphics.StrokePath(ring, {0xFF000000, 3 * scale, false, {}});
    graphics.StrokePath(ring, {0xFFFFFFFF, 1.5f * scale, false, {}});
}

void draw_hues(DialogPtr dialog, int16_t item)
{
    const RECT rect = item_rect(dialog, item);
    const int width = rect.right - rect.left, height = rect.bottom - rect.top;
    std::vector<uint32_t> pixels;
    for (int y = 0; y < height; ++y)
        pixels.insert(pixels.end(), size_t(width), colour_of(1 - float(y) / float(height), 1, 1));
    PortGraphics graphics(*dialog);
    graphics.CopyPixels(rect.left, rect.top, width, height, pixels.data(), width);
    const int y = rect.top + int((1 - choice.hue) * float(height - 1));
    graphics.Clip(rect);
    const int line = theme::scaled(1), half = 3 * line;
    graphics.FrameRect({rect.left, y - half, rect.right, y + half + 1}, 0xFF000000, 3 * line);
    graphics.FrameRect({rect.left + line, y - half + line, rect.right - line, y + half + 1 - line}, 0xFFFFFFFF, line);
}

// The new colour above the one from before.
void draw_sample(DialogPtr dialog, int16_t item)
{
    const RECT rect = item_rect(dialog, item);
    const int middle = (rect.top + rect.bottom) / 2;
    PortGraphics graphics(*dialog);
    graphics.FillRect({rect.left, rect.top, rect.right, middle}, 0xFF000000 | choice.colour);
    graphics.FillRect({rect.left, middle, rect.right, rect.bottom}, 0xFF000000 | choice.before);
    graphics.FrameRect(rect, theme::border);
}

void show_numbers(DialogPtr dialog)
{
    int shift = 16;
    for (const int16_t item : {kRed, kGreen, kBlue}) {
        uint8_t text[256];
        NumToString(int32_t(choice.colour >> shift & 0xFF), text);
        SetDialogItemText(dialog_item(dialog, item)->handle, text);
        shift -= 8;
    }
}

void show_colour(DialogPtr dialog)
{
    for (const int16_t item : {kField, kHues, kSample})
        draw_dialog_item(dialog, item);
}

void read_numbers(DialogPtr dialog)
{
    uint32_t colour = 0;
    for (const int16_t item : {kRed, kGreen, kBlue}) {
        uint8_t text[256];
        int32_t number = 0;
        GetDialogItemText(dialog_item(dialog, item)->handle, text);
        StringToNum(text, &number);
        colour = colour << 8 | uint32_t(std::clamp(number, 0, 255));
    }
    take_colour(colour);
    show_colour(dialog);
}

void follow_mouse(DialogPtr dialog, int16_t item)
{
    const RECT rect = item_rect(dialog, item);
    const auto share = [](int at, int from, int to) {
        return std::clamp(float(at - from) / float(to - from - 1), 0.f, 1.f);
    };
    const CurrentPort current(dialog);
    do {
        Point mouse;
        GetMouse(&mouse);
        if (item == kHues) {
            choice.hue = std::min(1 - share(mouse.v, rect.top, rect.bottom), 0.9999f);
        } else {
            choice.saturation = share(mouse.h, rect.left, rect.right);
            choice.brightness = 1 - share(mouse.v, rect.top, rect.bottom);
        }
        choice.colour = colour_of(choice.hue, choice.saturation, choice.brightness);
        show_colour(dialog);
    } while (mouse_still_down());
    show_numbers(dialog);
}

DialogPtr make_colour_dialog(Point where, ConstPascal prompt)
{
    const int16_t passive = statText | itemDisable;
    const std::vector<DialogItemTemplate> items = {
        {{236, 318, 260, 398}, ctrlItem, "OK", 0},
        {{236, 228, 260, 308}, ctrlItem, "Cancel", 0},
        {{16, 16, 216, 216}, userItem, "", 0},
        {{16, 228, 216, 248}, userItem, "", 0},
        {{16, 268, 86, 398}, userItem, "", 0},
        {{105, 338, 121, 392}, editText, "", 0},
        {{135, 338, 151, 392}, editText, "", 0},
        {{165, 338, 181, 392}, editText, "", 0},
        {{105, 268, 121, 328}, uint8_t(passive), "Red:", 0},
        {{135, 268, 151, 328}, uint8_t(passive), "Green:", 0},
        {{165, 268, 181, 328}, uint8_t(passive), "Blue:", 0},
    };
    DialogTemplate form;
    form.bounds = {where.v, where.h, int16_t(where.v + 276), int16_t(where.h + 414)};
    form.title = prompt && prompt[0] ? wide_to_utf8(pascal_to_wide(prompt)) : "Color";
    const DialogPtr dialog = make_dialog(form, items, nullptr);
    if (dialog) {
        dialog_item(dialog, kField)->draw = draw_field_of_colours;
        dialog_item(dialog, kHues)->draw = draw_hues;
        dialog_item(dialog, kSample)->draw = draw_sample;
    }
    return dialog;
}

// A place of 0, 0 means the middle of the screen.
Point usable_place(Point where)
{
    if (where != Point{0, 0})
        return where;
    const Rect desktop = (*GetGrayRgn())->bounds;
    return {int16_t(std::max((desktop.bottom - 276) / 3, 40)), int16_t(std::max((desktop.right - 414) / 2, 0))};
}
} // namespace

bool GetColor(Point where, ConstPascal prompt, const RGBColor* in, RGBColor* out)
{
    if (const auto answer = take_queued_answer(Question::Colour)) {
        if (answer->number >= 0)
            *out = rgb_colour(uint32_t(answer->number));
        return answer->number >= 0;
    }
    choice.before = rgb_word(*in);
    take_colour(choice.before);
    const DialogPtr dialog = make_colour_dialog(usable_place(where), prompt);
    if (!dialog)
        return false;
    GrafPort* const previous = qd.thePort;
    show_numbers(dialog);
    SelectDialogItemText(dialog, kRed, 0, 32767);
    MacShowWindow(dialog);
    int16_t item = 0;
    while (item != kOk && item != kCancel) {
        ModalDialog(nullptr, &item);
        if (item == kField || item == kHues)
            follow_mouse(dialog, item);
        else if (item >= kRed && item <= kBlue)
            read_numbers(dialog);
    }
    DisposeDialog(dialog);
    qd.thePort = previous;
    if (item == kOk)
        *out = rgb_colour(choice.colour);
    return item == kOk;
}
