#include "tavolin/brushes/tilt_mapping.h"

TEST(TiltMapping, FollowsTheTransition)
{
    struct Case {
        double start, finish;
        double responses[7]; // at sixths of the tilt
    };
    const Case cases[] = {
        {0, 1.571, {0, 1 / 6.0, 1 / 3.0, 0.5, 2 / 3.0, 5 / 6.0, 1}},
        {0.5, 1.2, {0.0002, 0.0025, 0.0346, 0.3412, 0.8822, 0.9909, 0.9994}},
        {0.1, 1.0, {0.004, 0.2025, 0.4889, 0.7952, 0.9811, 0.9976, 0.9997}},
    };
    for (const Case& example : cases) {
        for (int i = 0; i < 7; ++i)
            EXPECT_NEAR(tilt_response(i / 6.0, example.start, example.finish), example.responses[i], 0.0006)
                << example.start << " at " << i;
    }
}
