#include "tavolin/effects/float_field_filter.h"

#include "riplib/picture_database.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <vector>

namespace
{

using Run = std::vector<uint32_t>;

double value_of(uint32_t word)
{
    return std::bit_cast<float>(word);
}

uint32_t word_of(double value)
{
    return std::bit_cast<uint32_t>(float(value));
}

// Weights 1, 2, 1 for pixels `step` apart.
void smooth_run(const Run& run, int step, Run& smoothed)
{
    const int last = int(run.size()) - 1;
    for (int i = 0; i <= last; ++i) {
        const double sum =
            value_of(run[std::max(i - step, 0)]) + 2 * value_of(run[i]) + value_of(run[std::min(i + step, last)]);
        smoothed[i] = word_of(sum / 4);
    }
}

} // namespace

FloatFieldFilter::FloatFieldFilter(IPictureDatabase& field, const Rect& area, Progress progress)
    : field_(field),
      area_(area),
      width_(std::max(area.right - area.left, 0)),
      height_(std::max(area.bottom - area.top, 0)),
      progress_(std::move(progress))
{
}

void FloatFieldFilter::StartStages(int count)
{
    stage_step_ = 1.0 / count;
    stage_base_ = 0;
}

void FloatFieldFilter::Report(double fraction) const
{
    if (progress_)
        progress_(float(fraction * stage_step_ + stage_base_));
}

// Passes double their reach; a part of the last one makes up for what is missing. The reach of the widest pass stays
// within half of the rectangle.
FloatFieldFilter::Smoothing FloatFieldFilter::SmoothingFor(float radius) const
{
    const int smaller_side = std::min(width_, height_);
    if (!(radius >= 1) || smaller_side < 2)
        return {0, 0};
    const double doublings = std::log2(double(radius));
    const int most_passes = int(std::bit_width(unsigned(smaller_side / 2))) - 1;
    const int passes = int(std::min(doublings, double(most_passes)));
    return {passes, doublings - passes};
}

void FloatFieldFilter::SmoothColumns(IPictureDatabase& scratch, int step)
{
    Run run(height_), smoothed(height_);
    for (int h = 0; h < width_; ++h) {
        field_.pb_get_column(area_.top, area_.left + h, height_, run.data());
        smooth_run(run, step, smoothed);
        scratch.pb_put_column(area_.top, area_.left + h, height_, smoothed.data());
        Report(double(h) / (width_ + height_));
    }
}

void FloatFieldFilter::SmoothRows(const IPictureDatabase& scratch, int step, double amount)
{
    Run run(width_), smoothed(width_);
    for (int v = 0; v < height_; ++v) {
        scratch.pb_get(area_.top + v, area_.left, width_, run.data());
        smooth_run(run, step, smoothed);
        if (amount != 1) {
            field_.pb_get(area_.top + v, area_.left, width_, run.data());
            for (int h = 0; h < width_; ++h)
                smoothed[h] = word_of(value_of(run[h]) + amount * (value_of(smoothed[h]) - value_of(run[h])));
        }
        field_.pb_put(area_.top + v, area_.left, width_, smoothed.data());
        Report(double(width_ + v) / (width_ + height_));
    }
}

void FloatFieldFilter::Smooth(IPictureDatabase& scratch, const Smoothing& smoothing)
{
    for (int pass = 0; pass < smoothing.full_passes; ++pass) {
        SmoothColumns(scratch, 1 << pass);
        SmoothRows(scratch, 1 << pass, 1);
        stage_base_ += stage_step_;
    }
    if (smoothing.last_amount == 0)
        return;
    SmoothColumns(scratch, 1 << smoothing.full_passes);
    SmoothRows(scratch, 1 << smoothing.full_passes, smoothing.last_amount);
}

void FloatFieldFilter::Blur(IPictureDatabase& scratch, float radius)
{
    const Smoothing smoothing = SmoothingFor(radius);
    StartStages(smoothing.full_passes + 1);
    Smooth(scratch, smoothing);
}

void FloatFieldFilter::LocalContrast(IPictureDatabase& scratch, IPictureDatabase& copy, float radius, float amount)
{
    if (radius == 0)
        return;
    const Smoothing smoothing = SmoothingFor(radius);
    StartStages(smoothing.full_passes + 3);
    Run original(width_), blurred(width_);
    for (int v = 0; v < height_; ++v) {
        field_.pb_get(area_.top + v, area_.left, width_, original.data());
        copy.pb_put(area_.top + v, area_.left, width_, original.data());
        Report(double(v) / height_);
    }
    stage_base_ += stage_step_;

    Smooth(scratch, smoothing);
    stage_base_ += stage_step_;

    for (int v = 0; v < height_; ++v) {
        copy.pb_get(area_.top + v, area_.left, width_, original.data());
        field_.pb_get(area_.top + v, area_.left, width_, blurred.data());
        for (int h = 0; h < width_; ++h)
            blurred[h] = word_of(value_of(original[h]) + amount * (0.5 - value_of(blurred[h])));
        field_.pb_put(area_.top + v, area_.left, width_, blurred.data());
        Report(double(v) / height_);
    }
}

template <class Change>
void FloatFieldFilter::ChangeByNeighbours(Change change)
{
    if (width_ == 0 || height_ == 0)
        return;
    StartStages(1);
    // With one pixel more at both ends.
    const auto read = [this](int v) {
        Run run(width_ + 2);
        field_.pb_get(area_.top + std::min(v, height_ - 1), area_.left, width_, run.data() + 1);
        run.front() = run[1];
        run.back() = run[width_];
        return run;
    };
    std::array<Run, 3> rows = {read(0), read(0), read(1)};
    Run changed(width_);
    for (int v = 0; v < height_; ++v) {
        for (int h = 0; h < width_; ++h) {
            double sum = -value_of(rows[1][h + 1]);
            double least = HUGE_VAL;
            for (int row = 0; row < 3; ++row) {
                for (int column = 0; column < 3; ++column) {
                    const double value = value_of(rows[row][h + column]);
                    sum += value;
                    if (row != 1 || column != 1)
                        least = std::min(least, value);
                }
            }
            changed[h] = word_of(change(value_of(rows[1][h + 1]), sum, least));
        }
        field_.pb_put(area_.top + v, area_.left, width_, changed.data());
        std::rotate(rows.begin(), rows.begin() + 1, rows.end());
        rows[2] = read(v + 2);
        Report(double(v) / (width_ + height_));
    }
}

void FloatFieldFilter::EdgeLines(float amount)
{
    if (amount == 0)
        return;
    ChangeByNeighbours([amount](double pixel, double neighbours, double) {
        const double edge = amount * (8 * pixel - neighbours);
        return std::clamp(edge <= 0.62 ? edge + 1 : edge, 0.0, 1.0);
    });
}

void FloatFieldFilter::FillSurrounded(float pixel_threshold, float neighbour_threshold)
{
    ChangeByNeighbours([=](double pixel, double, double least) {
        return pixel > pixel_threshold && least > neighbour_threshold ? 1.0 : pixel;
    });
}
