#pragma once

struct canvas;

// Takes the newest step of a document away when it holds pixels, and every one is as it was before. False: it stays.
bool drop_newest_step_without_change(canvas& document);
