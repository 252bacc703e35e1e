#pragma once

#include "tavolin/app/preferences/preference_page.h"

// The Preferences commands: shows one page after the other, as the user goes to them. What they hold takes effect when
// the user accepts; keys are kept already when their page is left.
void run_preference_pages(PreferencePageNumber first);
