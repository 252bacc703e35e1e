#pragma once

#include "tavolin/scripts/script_session.h"

#include <span>

// Values of scripts, between memory and the stream.

// Bytes that a value of `byte_count` bytes in memory takes in the stream.
int32_t stored_size(int32_t byte_count, ScriptValueType type);

void encode_script_value(const void* data, int32_t byte_count, ScriptValueType type, std::span<uint8_t> stored);
void decode_script_value(std::span<const uint8_t> stored, void* data, int32_t byte_count, ScriptValueType type);

// Numbers that a double cannot hold become infinite.
constexpr size_t extended_size = 12;
void encode_extended(double value, uint8_t* stored);
double decode_extended(const uint8_t* stored);
