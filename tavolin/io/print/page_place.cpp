#include "tavolin/io/print/page_place.h"

#include <algorithm>
#include <cmath>

namespace
{

// In inches
constexpr double marks_across = 1.5, marks_down = 2, least_left = 0.6, marks_below = 1, marks_beside = 0.6;

double inches_per_pixel(const PagePicture& picture, const PrintRecord& page)
{
    constexpr double nearly_whole = 0.995;
    const double own = 1 / picture.resolution;
    if (!picture.fits_page)
        return own;
    const auto room = [&](int units, int resolution, double marks) {
        return double(units) / resolution - (picture.leaves_marks ? marks : 0);
    };
    const double fitting =
        std::min(room(page.page.right - page.page.left, page.horizontalResolution, marks_across) / picture.width,
                 room(page.page.bottom - page.page.top, page.verticalResolution, marks_down) / picture.height);
    return nearly_whole * (picture.may_grow ? fitting : std::min(fitting, own));
}

} // namespace

double printed_resolution(const PagePicture& picture, const PrintRecord& page)
{
    return 1 / inches_per_pixel(picture, page);
}

PagePlace place_on_page(const PagePicture& picture, const PrintRecord& page)
{
    const double scale = inches_per_pixel(picture, page);
    PagePlace place;
    place.across = scale * page.horizontalResolution;
    place.down = scale * page.verticalResolution;
    place.width = std::max(int(std::lround(picture.width * place.across)), 1);
    place.height = std::max(int(std::lround(picture.height * place.down)), 1);

    const int page_width = page.page.right - page.page.left, page_height = page.page.bottom - page.page.top;
    place.left = (page_width - place.width) / 2;
    place.top = (page_height - place.height) / 2;
    if (picture.leaves_marks) {
        place.left = std::max(place.left, int(least_left * page.horizontalResolution));
        place.top = std::min(place.top, page_height - place.height - int(marks_below * page.verticalResolution));
    } else {
        const int least = page.noMargins ? 0 : 1;
        place.left = std::max(place.left, least);
        place.top = std::max(std::min(place.top, page_height - place.height), least);
    }
    return place;
}

PageFit fit_on_page(const PagePicture& picture, const PagePlace& place, const PrintRecord& page)
{
    // A picture of the paper's size is a whole number of pixels, which the paper may not be.
    const double slack = page.noMargins ? 1.0 / 72 : 0;
    const auto fits = [&](double marks) {
        return place.right() + (marks - slack) * page.horizontalResolution <= page.page.right - page.page.left &&
               place.bottom() - slack * page.verticalResolution <= page.page.bottom - page.page.top &&
               place.top - marks * page.verticalResolution >= 0;
    };
    if (picture.leaves_marks && fits(marks_beside))
        return PageFit::Fits;
    if (!fits(0))
        return PageFit::TooLarge;
    return picture.leaves_marks ? PageFit::WithoutMarks : PageFit::Fits;
}
