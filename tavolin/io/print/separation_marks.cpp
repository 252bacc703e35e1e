#include "tavolin/io/print/separation_marks.h"

#include "platform/toolbox/text.h"
#include "tavolin/io/print/postscript.h"

#include <algorithm>
#include <array>
#include <sstream>

namespace
{

constexpr std::array<const char*, 4> plate_names = {"Cyan", "Magenta", "Yellow", "Black"};

// x y width height target: lines across a disc with a white cross.
// level x y patch: a rectangle as dark as the level.
// (text) x y label: letters in the middle of a row of patches.
constexpr char procedures[] = "/line { moveto lineto stroke } bind def\n"
                              "/target { 2 dict begin /h exch def /w exch def gsave translate 0 setgray\n"
                              "  w 2 div 0 w -2 div 0 line 0 h 2 div 0 h -2 div line\n"
                              "  newpath 0 0 w 0.2 mul 0 360 arc fill 1 setgray\n"
                              "  w 0.2 mul 0 w -0.2 mul 0 line 0 h 0.2 mul 0 h -0.2 mul line grestore end } bind def\n"
                              "/patch { gsave translate 1 exch sub setgray 0 0 pw ph rectfill grestore } bind def\n"
                              "/label { gsave 0 setgray moveto show grestore } bind def\n";

class Marks
{
public:
    Marks(const PagePlace& picture, const PrintRecord& page, int plate) : m_plate(plate)
    {
        m_inch_across = page.horizontalResolution;
        m_inch_down = page.verticalResolution;
        m_left = std::max(picture.left, 0);
        m_top = std::max(picture.top, 0);
        m_right = std::min<int>(picture.right(), page.page.right);
        m_bottom = std::min<int>(picture.bottom(), page.page.bottom);
        m_patch_width = 0.1875 * m_inch_across;
        m_patch_height = 0.1875 * m_inch_down;
        m_text << procedures << "/pw " << m_patch_width << " def /ph " << m_patch_height << " def\n";
    }

    std::string Write(const TNxStringUTF8& name)
    {
        const double middle = (m_left + m_right) / 2, mark_across = 0.375 * m_inch_across,
                     mark_down = 0.375 * m_inch_down;
        AddTarget(m_right + mark_across, (m_top + m_bottom) / 2);
        AddTarget(m_left - mark_across, (m_top + m_bottom) / 2);
        AddTarget(middle, m_top - mark_down);
        AddPatches(middle - 2.25 * m_inch_across, m_bottom + 0.75 * m_inch_down, name);
        for (const double side : {-2.625, 2.625})
            AddTarget(middle + side * m_inch_across, m_bottom + mark_down);
        return m_text.str();
    }

private:
    void AddTarget(double x, double y)
    {
        m_text << x << ' ' << y << ' ' << 0.375 * m_inch_across << ' ' << 0.375 * m_inch_down << " target\n";
    }

    void AddPatch(double level, double x, double y) { m_text << level << ' ' << x << ' ' << y << " patch\n"; }

    void AddLabel(const std::string& text, double x, double y)
    {
        constexpr double foot = 0.7; // of the letters, in a row of patches
        m_text << text << ' ' << x + 0.2 * m_patch_width << ' ' << y + foot * m_patch_height << " label\n";
    }

    // Greys, which move on from plate to plate; the inks above them, and what each is called.
    void AddPatches(double x, double y, const TNxStringUTF8& name)
    {
        constexpr std::array<double, 6> greys = {1, 1, 0.05, 0.25, 0.5, 0.75};
        constexpr std::array<std::array<double, 3>, 4> inks = {{{0.5, 0.5, 0.55}, {0.5, 0.5, 0.45}, {0.5, 0.4, 0.35}}};
        constexpr int black = 3;
        const double group = double(greys.size()) * m_patch_width;
        for (size_t i = 0; i < greys.size(); i++)
            AddPatch(greys[i], x + group * m_plate + double(i) * m_patch_width, y);
        if (m_plate == black)
            AddPatch(0.5, x + 3 * group, y - m_patch_height);
        else
            for (size_t i = 0; i < 3; i++)
                AddPatch(inks[size_t(m_plate)][i], x + double(i) * group, y - m_patch_height);
        for (size_t i = 0; i < plate_names.size(); i++)
            AddLabel(std::string("(") + plate_names[i] + ')', x + double(i) * group, y - 2 * m_patch_height);
        AddLabel(Caption(name), x, y + m_patch_height);
    }

    std::string Caption(const TNxStringUTF8& name) const
    {
        uint8_t date[256], time[256];
        const uint32_t now = GetDateTime(nullptr);
        IUDateString(now, kShortDate, date);
        IUTimeString(now, true, time);
        return ps_string(name + L"   " + TNxStringUTF8(date) + L"   " + TNxStringUTF8(time) + L"   " +
                         plate_names[size_t(m_plate)]);
    }

    const int m_plate;
    double m_inch_across, m_inch_down;
    double m_left, m_top, m_right, m_bottom;
    double m_patch_width, m_patch_height;
    std::ostringstream m_text;
};

} // namespace

std::string separation_marks(const PagePlace& picture, const PrintRecord& page, int plate, const TNxStringUTF8& name)
{
    return Marks(picture, page, plate).Write(name);
}
