#include "tavolin/effects/pattern_shift.h"
#include "tavolin/views/tools/view_drags.h"

namespace Tools
{

namespace
{

class ShiftPattern : public ViewDrag
{
public:
    explicit ShiftPattern(const DocMouseEvent& start)
        : ViewDrag(start), m_shift(*start.picture), m_last(start.picturePoint)
    {
    }

    void Move(const DocMouseEvent& event) override
    {
        const TNxPoint to = event.picturePoint;
        m_shift.MoveBy(to.x - m_last.x, to.y - m_last.y);
        m_last = to;
    }

    void End(const DocMouseEvent&) override {}

private:
    PatternShift m_shift;
    TNxPoint m_last;
};

} // namespace

std::unique_ptr<ViewDrag> begin_pattern_shift(const DocMouseEvent& event)
{
    return std::make_unique<ShiftPattern>(event);
}

} // namespace Tools
