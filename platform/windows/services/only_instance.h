#pragma once

// The program ends, and only says goodbye: a later start is the first one again. See become_only_instance.
void leave_only_instance();
