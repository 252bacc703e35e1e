#pragma once

// Work for moments in which the user does nothing. Each call does one piece; true: there may be more.
bool do_background_work();
