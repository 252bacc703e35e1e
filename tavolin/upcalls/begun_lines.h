#pragma once

struct canvas;

// Before places of a document come to mean others: the next straight stroke begins with a click of its own, not where
// the last one ended.
void forget_begun_line(const canvas& document);
