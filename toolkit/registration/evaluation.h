// How far a field of a tissue registration has brought the labels together.
#pragma once

#include "lib/volume/volume.h"

// Writes to "Diff.sample<rate>.<iteration>" how many of the model's labels differ from the
// subject's where the field leads. Beyond the volume labels are 0.
void EvaluationOfRegistration(const Volume<unsigned char> &model,
                              const Volume<unsigned char> &subject, const Volume<Fvector3d> &field,
                              int rate, int iteration);
