#include "tavolin/welcome/splash_screen.h"

#include "nxcore/strings/wide_string.h"
#include "platform/drawing/graphics.h"
#include "platform/drawing/theme.h"
#include "platform/screen/screen.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/content/resource_folders.h"
#include "tavolin/base/texts/xml_tree.h"

#include <array>
#include <cstdlib>
#include <memory>

namespace
{

constexpr char folder[] = "Splash Screen/Default/";
constexpr float picture_scale = 0.5F; // the picture is made for dense displays

struct Message {
    const char* element; // of the layout
    std::wstring text = {};
    FRect place = {};
    NativeFont font = {};
    uint32_t colour = 0;
};

struct Splash {
    std::unique_ptr<NativeBitmap> picture;
    std::array<Message, 2> messages = {{{"major-message"}, {"minor-message"}}};
};

std::unique_ptr<Splash> splash;

std::wstring find_file(const char* name)
{
    TNxStringUTF8 path;
    return find_resource_folder(TNxStringUTF8(utf8_to_w(std::string(folder) + name)), path) ? std::wstring(path)
                                                                                            : std::wstring();
}

float number_of(const XmlElement& element, const char* attribute)
{
    return std::strtof(element.Attribute(attribute).c_str(), nullptr);
}

void read_style(const XmlElement& element, Message& message)
{
    if (const XmlElement* const font = element.FirstChildNamed("font")) {
        message.font.family = utf8_to_w(font->Attribute("face"));
        message.font.size = number_of(*font, "size");
    }
    if (const XmlElement* const colour = element.FirstChildNamed("color")) {
        message.colour = 0;
        for (const char* const channel : {"alpha", "red", "green", "blue"})
            message.colour = message.colour << 8 | uint32_t(number_of(*colour, channel));
    }
    if (const XmlElement* const place = element.FirstChildNamed("layout"))
        message.place = {number_of(*place, "x"), number_of(*place, "y"), number_of(*place, "width"),
                         number_of(*place, "height")};
}

void read_layout(Splash& shown)
{
    XmlTreeReader layout;
    if (!layout.Load(TNxStringUTF8(find_file("splash.layout"))) || !layout.Root())
        return;
    for (Message& message : shown.messages)
        if (const XmlElement* const element = layout.Root()->FirstChildNamed(message.element))
            read_style(*element, message);
}

void present(const Splash& shown)
{
    const float scale = picture_scale * float(theme::scaled(100)) / 100;
    const float width = float(shown.picture->Width()), height = float(shown.picture->Height());
    NativeBitmap composed(int32_t(width * scale), int32_t(height * scale));
    Graphics graphics(composed);
    graphics.Scale(scale, scale);
    graphics.DrawBitmap(*shown.picture, {0, 0, width, height}, {0, 0, width, height});
    for (const Message& message : shown.messages) {
        graphics.SetFont(message.font);
        graphics.DrawString(message.text, message.place, message.colour, {.horizontal = Align::Centre});
    }
    show_splash(composed.Pixels());
}

} // namespace

void splash_open()
{
    if (feature_enabled("Chromeless-Mode"))
        return;
    auto opened = std::make_unique<Splash>();
    opened->picture = load_bitmap(find_file("splash.png"));
    if (!opened->picture)
        return;
    read_layout(*opened);
    splash = std::move(opened);
}

void splash_set_messages(const std::wstring& major, const std::wstring& minor)
{
    if (!splash)
        return;
    if (!major.empty())
        splash->messages[0].text = major;
    if (!minor.empty())
        splash->messages[1].text = minor;
    present(*splash);
}

void close_splash_screen()
{
    if (splash)
        hide_splash();
    splash.reset();
}
