/*
 * Compares points one coordinate at a time, so that a failure shows which coordinate differs.
 */
#pragma once

#include <gtest/gtest.h>

#include "lib/numeric/vectors.h"

inline void expectPoint(const Fvector3d &p, const Fvector3d &expected, float accuracy = 1e-5f) {
  EXPECT_NEAR(p.x, expected.x, accuracy);
  EXPECT_NEAR(p.y, expected.y, accuracy);
  EXPECT_NEAR(p.z, expected.z, accuracy);
}
