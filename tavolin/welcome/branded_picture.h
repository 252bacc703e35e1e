#pragma once

#include "platform/drawing/bitmap.h"
#include "platform/drawing/graphics.h"

#include <array>
#include <memory>
#include <string>

class XmlElement;

// A picture with up to four lines of text on it, which a layout in the same folder styles and places. The splash and
// the welcome book are made of one. Places are in pixels of the picture, which is made for dense displays.
class CBrandedWindow
{
public:
    CBrandedWindow();
    virtual ~CBrandedWindow();
    CBrandedWindow(const CBrandedWindow&) = delete;
    CBrandedWindow& operator=(const CBrandedWindow&) = delete;

    bool Initialize(bool edition = false); // with the pictures of the edition; false: there is no picture
    void SetMessages(const std::wstring& major, const std::wstring& minor); // an empty one keeps what is shown
    virtual bool Present(uint8_t opacity) = 0;

protected:
    enum class File { Layout, Picture };
    virtual std::wstring GetImageFolder() const = 0; // ends with "/"; empty: there is none
    virtual std::wstring GetFileName(File file) const = 0;
    virtual void LoadImage();
    virtual void ParseLayout(const XmlElement& root);
    virtual void DrawMessages(Graphics& graphics) const;

    NativeBitmap Composed(float scale) const;

    bool m_edition = false;
    std::unique_ptr<NativeBitmap> m_picture;

private:
    bool LoadLayout();

    struct Message {
        const char* element; // of the layout
        FRect place = {};
        std::wstring text = {};
        NativeFont font = {{}, 14};
        uint32_t colour = 0;
    };
    std::array<Message, 4> m_messages;
};

// How many pixels of the screen one of such a picture takes.
float branded_picture_scale();

// The first child of that name that is for this platform, else the one behind it; null: none.
const XmlElement* platform_element(const XmlElement& root, const char* name);
float layout_number(const XmlElement& element, const char* attribute); // 0 when it is missing
FRect layout_place(const XmlElement& element);                         // "x", "y", "width" and "height"
