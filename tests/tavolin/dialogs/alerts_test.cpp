#include "dialog_fixture.h"

#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/base/toolbox/alerts.h"

namespace
{

TEST_F(DialogsOnScreen, EscapeAgreesToNothing)
{
    struct {
        int16_t alert, cancel;
    } const cases[] = {{302, 1}, {531, 1}, {537, 2}, {28, 2}, {110, 2}};
    set_alerts_silenced(false);
    for (const auto& [alert, cancel] : cases) {
        screen.TypeKey(VK_ESCAPE);
        EXPECT_EQ(caution_alert(alert), cancel) << alert;
    }
}

} // namespace
