// The options that set a run's settings, and the log lines that print the settings. Programs
// combine these groups.
#pragma once

#include "lib/program/option_lines.h"
#include "registration/engine/settings.h"

// The help text of -s.
std::string subsampling(const RunSettings &settings);

// The options point into the settings, which must outlive them.

// Options of all programs that use RunSettings.
OptionLines searchOptions(RunSettings &settings);
// Options of pair and sequence registrations: searchOptions and more.
OptionLines volumeOptions(RunSettings &settings);
// Options of pair registrations: volumeOptions and more.
OptionLines basicOptions(RunSettings &settings);
OptionLine forcesOption(MatchingSettings &settings);
OptionLine temporaryOption(char letter, RunSettings &settings);
// Options -B for large ventricles and -Y for young brains.
OptionLines brainOptions(RunSettings &settings);
// Option -E. With more than OverSmoothTimes passes, grey matter next to ventricles gets the same
// edge code as white matter next to ventricles.
OptionLine edgeSmoothingOption(SmoothingSettings &settings);
// For programs that call hierarchicalSmoothing.
OptionLine hierarchicalOption(char letter, int &AdditionalSmth);
// The number of frames.
OptionLine framesOption(char letter, RunSettings &settings);
// For heart cycles and grey-level series. Not all of these programs have the adaptive option.
OptionLines smoothingOptions(SeriesSmoothing &settings);
OptionLine adaptiveOption(char letter, SeriesSmoothing &settings);
// For registrations driven by edges.
OptionLines edgeOptions(EdgeSettings &settings);

// `folder`: whether to print the model's folder.
void printFileSettings(const RunSettings &settings, bool folder = true);
void printBasicSettings(const RunSettings &settings, bool folder = true);
void printMatchingSettings(const RunSettings &settings);
void printFurtherSettings(const RunSettings &settings);
void printEdgeSettings(const EdgeSettings &settings, bool most = true);
