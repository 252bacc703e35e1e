#include "tests/end_to_end/replay/outcome.h"

#include <utility>
#include <zlib.h>

namespace
{

template <class Items, class Visit>
void each_item(Items& items, Visit&& visit)
{
    size_t count = items.size();
    visit(&count, sizeof count);
    items.resize(count);
    visit(items.data(), count * sizeof *items.data());
}

template <class Visit>
void each_part(Outcome& outcome, Visit&& visit)
{
    for (std::string* const text : {&outcome.steps, &outcome.layers, &outcome.recording})
        each_item(*text, visit);
    size_t count = outcome.planes.size();
    visit(&count, sizeof count);
    outcome.planes.resize(count);
    for (PixelPlane& plane : outcome.planes) {
        each_item(plane.name, visit);
        visit(&plane.width, sizeof plane.width);
        each_item(plane.pixels, visit);
    }
}

} // namespace

void keep_outcome(const std::string& path, Outcome outcome)
{
    const gzFile file = gzopen(path.c_str(), "wb1");
    each_part(outcome, [file](void* bytes, size_t count) { gzwrite(file, bytes, unsigned(count)); });
    gzclose(file);
}

Outcome read_outcome(const std::string& path)
{
    Outcome outcome;
    const gzFile file = gzopen(path.c_str(), "rb");
    each_part(outcome, [file](void* bytes, size_t count) { gzread(file, bytes, unsigned(count)); });
    gzclose(file);
    return outcome;
}
