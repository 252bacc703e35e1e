#pragma once

#include <functional>
#include <string>

// Makes a page of the web one that stands alone. `fetch` brings a picture and answers its new name, or an empty one.
// Links become whole addresses; those of unknown kinds go, and so does everything that would run or load by itself.
std::string make_page_stand_alone(const std::string& html, const std::string& address,
                                  const std::function<std::string(const std::string& picture)>& fetch,
                                  const char* encoding = nullptr); // as the page says
