#pragma once

// Scripts choose tools also for pictures that are missing where they play. Those that change a picture as soon as they
// are taken up wait for one that is there.
void take_waiting_tool();
