#pragma once

struct SuiteTable;

// The functions that plug-ins may call.
const SuiteTable& plugin_suites();
