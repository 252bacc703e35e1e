#pragma once

#include <string>

// The two effects that were used last, by their command keys; empty before there were any.

void store_last_effect(const std::string& key); // every effect tells when it has run
const std::string& last_effect();
const std::string& second_last_effect();

void repeat_last_effect();
void repeat_second_last_effect();
