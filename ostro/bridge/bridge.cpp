#include "ostro/bridge/bridge.h"

std::unique_ptr<Mivex::Ostro::IBridge> OstroCreateBridge()
{
    return nullptr;
}
