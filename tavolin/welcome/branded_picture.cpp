#include "tavolin/welcome/branded_picture.h"

#include "nxcore/strings/wide_string.h"
#include "platform/drawing/theme.h"
#include "tavolin/base/content/program_version.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/texts/xml_tree.h"

#include <cstdlib>

namespace
{

constexpr char platform_name[] = "win"; // as the layouts call it

enum Message { kMajor, kMinor, kVersion, kCopyright };

} // namespace

float branded_picture_scale()
{
    constexpr float pixels_of_dense_display = 2;
    return float(theme::scale()) / pixels_of_dense_display;
}

const XmlElement* platform_element(const XmlElement& root, const char* name)
{
    const std::vector<const XmlElement*> elements = root.ChildrenNamed(name);
    if (elements.empty() || elements[0]->Attribute("platform") == platform_name)
        return elements.empty() ? nullptr : elements[0];
    return elements.size() > 1 ? elements[1] : nullptr;
}

float layout_number(const XmlElement& element, const char* attribute)
{
    return std::strtof(element.Attribute(attribute).c_str(), nullptr);
}

FRect layout_place(const XmlElement& element)
{
    return {layout_number(element, "x"), layout_number(element, "y"), layout_number(element, "width"),
            layout_number(element, "height")};
}

CBrandedWindow::CBrandedWindow()
    : m_messages{{{"major-message", {380, 320, 150, 20}},
                  {"minor-message", {380, 340, 150, 20}},
                  {"version", {530, 320, 75, 20}},
                  {"copyright", {30, 365, 575, 100}}}}
{
}

CBrandedWindow::~CBrandedWindow() = default;

bool CBrandedWindow::Initialize(bool edition)
{
    m_edition = edition;
    LoadLayout();
    LoadImage();
    m_messages[kVersion].text = program_version;
    return m_picture != nullptr;
}

void CBrandedWindow::LoadImage()
{
    const std::wstring folder = GetImageFolder();
    if (!folder.empty())
        m_picture = load_bitmap(folder + GetFileName(File::Picture));
}

bool CBrandedWindow::LoadLayout()
{
    XmlTreeReader reader;
    const std::wstring folder = GetImageFolder();
    if (folder.empty() || !reader.Load(TNxStringUTF8(folder + GetFileName(File::Layout))))
        return false;
    ParseLayout(*reader.Root());
    return true;
}

void CBrandedWindow::ParseLayout(const XmlElement& root)
{
    for (Message& message : m_messages) {
        const XmlElement* const element = platform_element(root, message.element);
        if (!element)
            continue;
        if (const XmlElement* const font = element->FirstChildNamed("font"))
            message.font = {utf8_to_w(font->Attribute("face")), layout_number(*font, "size")};
        if (const XmlElement* const colour = element->FirstChildNamed("color")) {
            message.colour = 0;
            for (const char* const channel : {"alpha", "red", "green", "blue"})
                message.colour = message.colour << 8 | uint32_t(layout_number(*colour, channel));
        }
        if (const XmlElement* const place = element->FirstChildNamed("layout"))
            message.place = layout_place(*place);
        if (&message == &m_messages[kCopyright])
            message.text = StringTable::Instance().Lookup(L"Branding", L"Copyright");
    }
}

void CBrandedWindow::SetMessages(const std::wstring& major, const std::wstring& minor)
{
    if (!major.empty())
        m_messages[kMajor].text = major;
    if (!minor.empty())
        m_messages[kMinor].text = minor;
    Present(255);
}

void CBrandedWindow::DrawMessages(Graphics& graphics) const
{
    constexpr int16_t branding_texts = 9880, usual_face = 12; // string list
    for (const Message& message : m_messages) {
        if (message.text.empty() || message.place.width <= 0 || message.place.height <= 0)
            continue;
        NativeFont font = message.font;
        if (font.family.empty())
            get_ind_string_w(font.family, branding_texts, usual_face);
        graphics.SetFont(font);
        graphics.DrawString(message.text, message.place, message.colour, {.horizontal = Align::Centre, .wrap = true});
    }
}

NativeBitmap CBrandedWindow::Composed(float scale) const
{
    const float width = float(m_picture->Width()), height = float(m_picture->Height());
    NativeBitmap composed(int32_t(width * scale), int32_t(height * scale));
    Graphics graphics(composed);
    graphics.Scale(scale, scale);
    graphics.DrawBitmap(*m_picture, {0, 0, width, height}, {0, 0, width, height});
    DrawMessages(graphics);
    return composed;
}
