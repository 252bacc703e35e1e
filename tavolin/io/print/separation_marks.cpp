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
    Marks(const PagePlace& picture, const PrintRecord& page, int plate) : plate_(plate)
    {
        inch_across_ = page.horizontalResolution;
        inch_down_ = page.verticalResolution;
        left_ = std::max(picture.left, 0);
        top_ = std::max(picture.top, 0);
        right_ = std::min<int>(picture.right(), page.page.right);
        bottom_ = std::min<int>(picture.bottom(), page.page.bottom);
        patch_width_ = 0.1875 * inch_across_;
        patch_height_ = 0.1875 * inch_down_;
        text_ << procedures << "/pw " << patch_width_ << " def /ph " << patch_height_ << " def\n";
    }

    std::string Write(const TNxStringUTF8& name)
    {
        const double middle = (left_ + right_) / 2, mark_across = 0.375 * inch_across_, mark_down = 0.375 * inch_down_;
        AddTarget(right_ + mark_across, (top_ + bottom_) / 2);
        AddTarget(left_ - mark_across, (top_ + bottom_) / 2);
        AddTarget(middle, top_ - mark_down);
        AddPatches(middle - 2.25 * inch_across_, bottom_ + 0.75 * inch_down_, name);
        for (const double side : {-2.625, 2.625})
            AddTarget(middle + side * inch_across_, bottom_ + mark_down);
        return text_.str();
    }

private:
    void AddTarget(double x, double y)
    {
        text_ << x << ' ' << y << ' ' << 0.375 * inch_across_ << ' ' << 0.375 * inch_down_ << " target\n";
    }

    void AddPatch(double level, double x, double y) { text_ << level << ' ' << x << ' ' << y << " patch\n"; }

    void AddLabel(const std::string& text, double x, double y)
    {
        constexpr double foot = 0.7; // of the letters, in a row of patches
        text_ << text << ' ' << x + 0.2 * patch_width_ << ' ' << y + foot * patch_height_ << " label\n";
    }

    // Greys, which move on from plate to plate; the inks above them, and what each is called.
    void AddPatches(double x, double y, const TNxStringUTF8& name)
    {
        constexpr std::array<double, 6> greys = {1, 1, 0.05, 0.25, 0.5, 0.75};
        constexpr std::array<std::array<double, 3>, 4> inks = {{{0.5, 0.5, 0.55}, {0.5, 0.5, 0.45}, {0.5, 0.4, 0.35}}};
        constexpr int black = 3;
        const double group = double(greys.size()) * patch_width_;
        for (size_t i = 0; i < greys.size(); i++)
            AddPatch(greys[i], x + group * plate_ + double(i) * patch_width_, y);
        if (plate_ == black)
            AddPatch(0.5, x + 3 * group, y - patch_height_);
        else
            for (size_t i = 0; i < 3; i++)
                AddPatch(inks[size_t(plate_)][i], x + double(i) * group, y - patch_height_);
        for (size_t i = 0; i < plate_names.size(); i++)
            AddLabel(std::string("(") + plate_names[i] + ')', x + double(i) * group, y - 2 * patch_height_);
        AddLabel(Caption(name), x, y + patch_height_);
    }

    std::string Caption(const TNxStringUTF8& name) const
    {
        uint8_t date[256], time[256];
        const uint32_t now = GetDateTime(nullptr);
        IUDateString(now, kShortDate, date);
        IUTimeString(now, true, time);
        return ps_string(name + L"   " + TNxStringUTF8(date) + L"   " + TNxStringUTF8(time) + L"   " +
                         plate_names[size_t(plate_)]);
    }

    const int plate_;
    double inch_across_, inch_down_;
    double left_, top_, right_, bottom_;
    double patch_width_, patch_height_;
    std::ostringstream text_;
};

} // namespace

std::string separation_marks(const PagePlace& picture, const PrintRecord& page, int plate, const TNxStringUTF8& name)
{
    return Marks(picture, page, plate).Write(name);
}
