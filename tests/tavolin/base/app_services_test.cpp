#include "tavolin/base/content/app_services.h"

#include "nxcore/geometry/rect.h"

TEST(AppServices, LeaveOutTheScrollBarsOfAView)
{
    TNxRect view = TNxRect::kZero;
    view.right = view.bottom = 100;
    AppServices::Instance().AdjustViewRect(view);
    EXPECT_EQ(view.right, 85);
    EXPECT_EQ(view.bottom, 85);
    EXPECT_EQ(view.left, 0);
}
