// See program_start.h for what happens before and after.
#pragma once

// Lets threads sleep while they wait for each other. By default they spin, which makes programs
// with many short parallel loops several times slower on a busy machine. Call it first in main: it
// may start the program again.
void letWaitingThreadsSleep(char **argv);
