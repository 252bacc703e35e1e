#pragma once

extern const wchar_t program_version[]; // "1.2.3.4", from the build
