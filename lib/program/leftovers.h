// Files and folders that must not outlive the program, however it ends: by itself, after a failure,
// or because somebody stops it.
#pragma once

#include <string>

void removeAtEnd(const std::string &path);

// It has got its place, or is gone already.
void forgetLeftover(const std::string &path);
