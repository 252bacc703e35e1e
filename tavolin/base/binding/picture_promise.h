#pragma once

#include "tavolin/base/pictures/picture_promise.h" // where it is now
