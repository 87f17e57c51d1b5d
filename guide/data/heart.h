// A synthetic beating heart whose motion is known. Positions are in mm, relative to a point on the
// axis of the left ventricle; x, y and z increase with the row, column and slice. Slices run from
// the apex to the base.
#pragma once

#include <cmath>

struct HeartPoint {
  double x, y, z;
};

// How far the heart has contracted, from 0 to 1. Frames are numbered from 0.
inline double heartContraction(int frame, int frames) {
  const double wave = std::sin(std::acos(-1.0) * frame / frames);
  return wave * wave;
}

// Maps a position in the contracted heart to the position of the same tissue in the relaxed heart.
// The heart contracts towards its axis, shortens and twists.
inline HeartPoint relaxedPosition(const HeartPoint &p, double contraction) {
  const double strength = contraction * std::exp(-(p.x * p.x + p.y * p.y + 0.3 * p.z * p.z) / 400),
               widening = 1 + 0.6 * strength, lengthening = 1 + 0.15 * strength,
               twist = 0.01 * strength * p.z;
  return {widening * (std::cos(twist) * p.x - std::sin(twist) * p.y),
          widening * (std::sin(twist) * p.x + std::cos(twist) * p.y), lengthening * p.z};
}

// The inverse of relaxedPosition, by fixed-point iteration.
inline HeartPoint contractedPosition(const HeartPoint &relaxed, double contraction) {
  HeartPoint p = relaxed;
  for (int i = 0; i < 60; i++) {
    const HeartPoint back = relaxedPosition(p, contraction);
    p = {p.x + relaxed.x - back.x, p.y + relaxed.y - back.y, p.z + relaxed.z - back.z};
  }
  return p;
}

enum class HeartTissue { air, body, muscle, leftBlood, rightBlood };

// The tissue at a position in the relaxed heart.
inline HeartTissue heartTissue(const HeartPoint &p) {
  constexpr double base = 18;
  const auto inVentricle = [&](double centre, double radius, double length) {
    return p.z < base &&
           std::hypot(p.x / radius, (p.y - centre) / radius, (p.z - base) / length) < 1;
  };
  if (inVentricle(0, 13, 38)) return HeartTissue::leftBlood;
  if (inVentricle(0, 20, 45)) return HeartTissue::muscle;
  if (inVentricle(-13, 17, 33)) return HeartTissue::rightBlood;
  if (inVentricle(-13, 20, 36)) return HeartTissue::muscle;
  return std::hypot(p.x, p.y) < 40 ? HeartTissue::body : HeartTissue::air;
}

// The intensity at a position in the relaxed heart. It varies within each tissue, but not in air.
inline double heartIntensity(const HeartPoint &p) {
  const double texture = std::sin(0.7 * p.x + 0.3 * p.z) * std::sin(0.6 * p.y - 0.2 * p.z + 1) +
                         std::sin(0.35 * p.x - 0.3 * p.y + 0.25 * p.z);
  switch (heartTissue(p)) {
    case HeartTissue::leftBlood:
    case HeartTissue::rightBlood:
      return 760 + 15 * texture;
    case HeartTissue::muscle:
      return 380 + 50 * texture;
    case HeartTissue::body:
      return 200 + 40 * texture;
    default:
      return 20;
  }
}
