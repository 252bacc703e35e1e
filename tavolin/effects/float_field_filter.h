#pragma once

#include "platform/toolbox/types.h"

#include <functional>

class IPictureDatabase;

// Smooths, and finds edges in, a rectangle of a picture whose words are floats from 0, black, to 1, white. Beyond the
// rectangle its outermost pixels go on.
class FloatFieldFilter
{
public:
    using Progress = std::function<void(float)>; // from 0 to 1

    FloatFieldFilter(IPictureDatabase& field, const Rect& area, Progress progress = {});

    // `scratch` has the field's size; its pixels are lost. Radii below 1 leave the field as it is.
    void Blur(IPictureDatabase& scratch, float radius);

    // Moves every pixel away from its surroundings: by `amount` times the difference of their blur from a middle grey.
    // `copy` has the field's size, too. A radius of 0 does nothing.
    void LocalContrast(IPictureDatabase& scratch, IPictureDatabase& copy, float radius, float amount);

    void EdgeLines(float amount); // dark lines on white

    // Whitens pixels above the first threshold whose neighbours are all above the second one.
    void FillSurrounded(float pixel_threshold, float neighbour_threshold);

private:
    struct Smoothing {
        int full_passes;
        double last_amount;
    };
    Smoothing SmoothingFor(float radius) const;
    void Smooth(IPictureDatabase& scratch, const Smoothing& smoothing);
    void SmoothColumns(IPictureDatabase& scratch, int step);
    void SmoothRows(const IPictureDatabase& scratch, int step, double amount);

    // `change` gets a pixel and the sum and least of its eight neighbours.
    template <class Change>
    void ChangeByNeighbours(Change change);

    void StartStages(int count);
    void Report(double fraction) const; // of this stage

    IPictureDatabase& field_;
    Rect area_;
    int width_;
    int height_;
    Progress progress_;
    double stage_step_ = 1;
    double stage_base_ = 0;
};
