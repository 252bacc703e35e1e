#pragma once

struct PlanePoint {
    double x = 0, y = 0;
};
