#pragma once

// Lets threads sleep while they wait for others. By default they keep their processor busy, so that
// a program with many short parallel loops becomes several times slower on a machine that others
// use as well. Call it first thing in main: the program may be started anew.
void letWaitingThreadsSleep(char **argv);
