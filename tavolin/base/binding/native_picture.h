#pragma once

#include "tavolin/base/pictures/native_picture.h" // where it is now
