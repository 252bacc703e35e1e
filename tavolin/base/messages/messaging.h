#pragma once

#include "ostro/bridge/bridge.h"

// The service that brings news and updates, from its start to its end. It runs without a server too, for the names that
// addresses hold; nothing of it shows then.

bool start_messaging();                    // start-up step; the program goes on without
Mivex::Ostro::IBridge* messaging_bridge(); // null: it does not run
void end_messaging(bool quit);             // when the windows are gone; what nobody quit may not wait for anybody

bool has_message_server(); // a distributor named one

// What the painter ticks in the preferences and the welcome book.
bool painter_wants_messages();
void set_painter_wants_messages(bool wants); // tells when it could not be kept
bool painter_agrees_to_messages();           // asks, saying what the server gets to know
void choose_messages(bool wants);            // all of it
