#pragma once

struct cruiser;

// Who changes the pixels of a hidden layer sees nothing of it: a message says why, and comes again only after a change
// of another layer, or of this one while it is shown. Scripts go on without a word.
void remind_of_hidden_layer(const cruiser& changed);
