#include "tavolin/io/print/postscript_annotations.h"

#include "tavolin/document/canvas.h"
#include "tavolin/io/print/postscript.h"
#include "tavolin/layers/annotations.h"

#include <cmath>
#include <sstream>

std::string annotations_to_postscript(canvas& document, double pixels_per_point)
{
    if (!annotations_shown() || !picture_has_annotations(document))
        return {};
    const double unit = 0.75 * pixels_per_point; // ten of them are the height of the letters
    std::ostringstream text;
    text << "0 setgray\n0.5 setlinewidth\n/Helvetica findfont " << 10 * unit << " scalefont setfont\n";
    for_each_annotation(document, [&](const picture& owner, const annotation& note) {
        const auto [from, to] = annotation_line(owner, note);
        const Rect label = annotation_label(from, to, int(std::lround(annotation_text_width(note) * unit)), unit);
        text << "newpath " << from.h << ' ' << from.v << " moveto\n"
             << to.h << ' ' << to.v << " lineto stroke\n"
             << label.left + 2 * unit << ' ' << label.top + 9 * unit << " moveto gsave 1 -1 scale "
             << ps_string(note.text) << " show grestore\n";
    });
    return text.str();
}
