// Options and log lines for the settings, in groups that programs combine.
#pragma once

#include "lib/program/option_lines.h"
#include "registration/engine/settings.h"

// For all registrations, for those of pairs and sequences in 3-D, and for 3-D pairs. The settings
// must outlive them.
OptionLines searchOptions(RunSettings &settings);
OptionLines volumeOptions(RunSettings &settings);
OptionLines basicOptions(RunSettings &settings);
OptionLine forcesOption(MatchingSettings &settings);
OptionLine temporaryOption(char letter, RunSettings &settings);
// For large ventricles and young brains.
OptionLines brainOptions(RunSettings &settings);
// -E: above OverSmoothTimes passes, grey matter next to ventricles counts like white matter there.
OptionLine edgeSmoothingOption(SmoothingSettings &settings);
// For programs that call hierarchicalSmoothing.
OptionLine hierarchicalOption(char letter, int &AdditionalSmth);
// For series. Not all programs have the adaptive option.
OptionLines smoothingOptions(SeriesSmoothing &settings);
OptionLine adaptiveOption(char letter, SeriesSmoothing &settings);
// For registrations driven by edges.
OptionLines edgeOptions(EdgeSettings &settings);

// `folder`: whether the program has a model folder.
void printFileSettings(const RunSettings &settings, bool folder = true);
void printBasicSettings(const RunSettings &settings, bool folder = true);
void printMatchingSettings(const RunSettings &settings);
void printFurtherSettings(const RunSettings &settings);
void printEdgeSettings(const EdgeSettings &settings, bool most = true);
