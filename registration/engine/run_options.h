// Options and the settings in the log, in the groups that the programs put together.
#pragma once

#include "lib/program/option_lines.h"
#include "registration/engine/settings.h"

// Options of all registrations, of those in space, and of pairs. The settings must outlive them.
OptionLines searchOptions(RunSettings &settings);
OptionLines volumeOptions(RunSettings &settings);
OptionLines basicOptions(RunSettings &settings);
OptionLine forcesOption(MatchingSettings &settings);
OptionLine temporaryOption(char letter, RunSettings &settings);
// For brains that differ from others.
OptionLines brainOptions(RunSettings &settings);
// -E: from some number of passes on, grey matter next to ventricle counts like white matter there.
OptionLine edgeSmoothingOption(SmoothingSettings &settings);
// For programs that smooth after each step as often as hierarchicalSmoothing says.
OptionLine hierarchicalOption(char letter, int &AdditionalSmth);
// Of the smoothing of a series; the option for weaker smoothing on edges is not in all programs.
OptionLines smoothingOptions(SeriesSmoothing &settings);
OptionLine adaptiveOption(char letter, SeriesSmoothing &settings);
// Of registrations that are driven by edges.
OptionLines edgeOptions(EdgeSettings &settings);

// Not all programs have a model folder.
void printFileSettings(const RunSettings &settings, bool folder = true);
void printBasicSettings(const RunSettings &settings, bool folder = true);
void printMatchingSettings(const RunSettings &settings);
void printFurtherSettings(const RunSettings &settings);
void printEdgeSettings(const EdgeSettings &settings, bool most = true);
