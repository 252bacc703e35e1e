#pragma once

struct EventRecord;

// A press on one of the selected layers' handles drags it. False: there was none.
bool transform_handle_mouse_down(const EventRecord& press);
