#include "tavolin/base/toolbox/alert_silence.h"

// Nobody would answer an alert during the tests.
static const AlertSilence silence;
