#include "tavolin/base/toolbox/alert_silence.h"

#include "tavolin/base/content/features.h"

#include <utility>

namespace
{

bool silenced = false;

} // namespace

bool alerts_silenced()
{
    return silenced || feature_enabled("Chromeless-Mode");
}

void set_alerts_silenced(bool silence)
{
    silenced = silence;
}

AlertSilence::AlertSilence() : m_before(std::exchange(silenced, true)) {}

AlertSilence::~AlertSilence()
{
    silenced = m_before;
}
