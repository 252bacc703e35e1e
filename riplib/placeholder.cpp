// Placeholder until the first topic of this library lands.
