#include "tavolin/io/print/postscript_shapes.h"

#include "tavolin/colour/separation_tables.h"
#include "tavolin/document/pixels/colour_blending.h"
#include "tavolin/document/shape.h"
#include "tavolin/io/print/composited_rows.h"
#include "tavolin/io/print/postscript.h"

#include <array>
#include <cstdarg>
#include <cstdio>

const char* const shape_procedures = "/bs { gsave newpath } bind def\r"
                                     "/es { grestore } bind def\r"
                                     "/m { moveto } bind def\r"
                                     "/c { curveto } bind def\r"
                                     "/cp { closepath } bind def\r"
                                     "/rgb { setrgbcolor } bind def\r"
                                     "/s { setlinewidth setlinejoin setlinecap stroke } bind def\r";

namespace
{

class ShapeWriter
{
public:
    explicit ShapeWriter(const VectorScale& scale) : m_scale(scale) {}

    void Add(const cruiser& item)
    {
        if (item.type == CruiserType::Group)
            for (const cruiser& member : list_members<cruiser>(static_cast<const cruiser_group&>(item).members))
                Add(member);
        else if (item.type == CruiserType::Shape)
            AddShape(static_cast<const shape&>(item));
    }

    std::string text;

private:
    __attribute__((format(printf, 2, 3))) void Line(const char* format, ...)
    {
        char line[400];
        va_list values;
        va_start(values, format);
        std::vsnprintf(line, sizeof line, format, values);
        va_end(values);
        text += line;
    }

    void AddShape(const shape& object)
    {
        if (object.name.Length() > 0)
            text += "% " + ps_comment_text(object.name) + '\r';
        text += "bs\r";
        AddPath(object);
        for (const shape& part : list_members<const shape>(object.children))
            AddParts(part);
        AddPaint(object);
        text += "es\r";
    }

    // Holes, and the islands in them.
    void AddParts(const shape& outline)
    {
        AddPath(outline);
        for (const shape& part : list_members<const shape>(outline.children))
            AddParts(part);
    }

    double X(TNxPoint point) const { return point.x / 65536.0 * m_scale.across; }
    double Y(TNxPoint point) const { return point.y / 65536.0 * m_scale.down; }

    void AddControls(const ShapePoint& from)
    {
        Line("  %6.4f %6.4f %6.4f %6.4f", X(from.c1), Y(from.c1), X(from.c2), Y(from.c2));
    }

    void AddPath(const shape& outline)
    {
        const auto& points = outline.points;
        if (points.size() < 2)
            return;
        const size_t curves = outline.IsOpen() ? points.size() - 1 : points.size();
        Line("  %6.4f %6.4f m\r", X(points[0].anchor), Y(points[0].anchor));
        for (size_t i = 0; i < curves; i++) {
            AddControls(points[i]);
            const TNxPoint end = points[(i + 1) % points.size()].anchor;
            Line(" %6.4f %6.4f c\r", X(end), Y(end));
        }
        if (!outline.IsOpen())
            text += "  cp\r";
    }

    std::string Colour(uint32_t colour) const
    {
        if (m_scale.printed)
            m_scale.printed->Translate({&colour, 1});
        char words[80];
        if (m_scale.plate == page_plate::colours) {
            std::snprintf(words, sizeof words, "%f %f %f rgb", (colour >> 16 & 0xFF) / 255.0,
                          (colour >> 8 & 0xFF) / 255.0, (colour & 0xFF) / 255.0);
            return words;
        }
        uint8_t ink = uint8_t(255 - luminance_of(colour));
        if (m_scale.plate != page_plate::greys)
            rgb_to_printed_plate({&colour, 1}, &ink, m_scale.plate);
        std::snprintf(words, sizeof words, "%f setgray", (255 - ink) / 255.0);
        return words;
    }

    void AddPaint(const shape& object)
    {
        const bool is_filled = object.IsFilled(), is_stroked = object.IsStroked();
        const char* const fill = object.flags & shape_flag::even_odd ? "eofill" : "fill";
        if (is_filled && is_stroked)
            Line("  gsave\r    %s %s\r  grestore\r", Colour(object.fill_color).c_str(), fill);
        else if (is_filled)
            Line("  %s %s\r", Colour(object.fill_color).c_str(), fill);
        if (is_stroked)
            Line("  %f setmiterlimit %s %d %d %f s\r", std::max(1.0, object.miter_limit / 65536.0),
                 Colour(object.stroke_color).c_str(), object.cap_and_join & 15, object.cap_and_join >> 4,
                 object.stroke_width / 65536.0 * m_scale.down);
    }

    const VectorScale m_scale;
};

} // namespace

std::string shapes_as_postscript(const cruiser& item, const VectorScale& scale)
{
    ShapeWriter writer(scale);
    writer.Add(item);
    return std::move(writer.text);
}
