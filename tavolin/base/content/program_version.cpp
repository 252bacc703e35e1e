#include "tavolin/base/content/program_version.h"

const wchar_t program_version[] = L"" PROGRAM_VERSION;
