#include "pressure-warp/boundary_pull.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "lib/numeric/vector_geometry.h"
#include "lib/volume/voxel_value.h"

namespace {

float dot(Lanes a, Lanes b) {
  return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

float w(float x) {
  return x > 0 ? x : 0;
}

float facing(const Volume<unsigned char> &mask, int slice, int row, int column,
             const Fvector3d &normal) {
  const Fvector3d g = forwardDifferences(mask, slice, row, column);
  return w(dot(toLanes(normal), toLanes(dividedByLength(g, Fvector3dmag(g)))));
}

// The normal of the ventricles' boundary in the deformed body; 0 if the body is folded flat there.
Fvector3d deformedNormal(const Volume<Lanes> &position, int k, int i, int j, Lanes slope) {
  const Lanes here = position[k][i][j];
  const Lanes steps[3] = {position[k][i + 1][j] - here, position[k][i][j + 1] - here,
                          position[k + 1][i][j] - here};
  double m[3][3];
  for (int a = 0; a < 3; a++)
    for (int b = 0; b < 3; b++) m[a][b] = steps[a][b];
  if (!inverse(m)) return {0, 0, 0};
  const auto along = [&](int a) {
    return float(m[a][0] * slope[0] + m[a][1] * slope[1] + m[a][2] * slope[2]);
  };
  const Fvector3d normal = {along(0), along(1), along(2)};
  return dividedByLength(normal, Fvector3dmag(normal));
}

// Finds the pull on grid points near the source's boundary. Each thread has its own object.
class BoundarySearch {
 public:
  BoundarySearch(const Body &body, const Ventricles &ventricles, const Shells &shells)
      : settings_(body.settings),
        position_(body.position),
        ventricles_(ventricles),
        shells_(shells) {}

  Pull operator()(int k, int i, int j, Lanes slope) {
    const Ivector3d voxel = boundaryVoxel(k, i, j, slope);
    if (settings_.useNormals) {
      const Fvector3d normal = deformedNormal(position_, k, i, j, slope);
      return center_dist(settings_, ventricles_, shells_, voxel, &normal);
    }
    // Results are cached, because grid points map to the same voxels in many sweeps.
    const long long key = (voxel.z * 4194304LL + voxel.x) * 4194304LL + voxel.y;
    const auto known = known_.find(key);
    if (known != known_.end()) return known->second;
    return known_[key] = center_dist(settings_, ventricles_, shells_, voxel, nullptr);
  }

 private:
  // Returns the target voxel to which the source's boundary near this grid point is mapped. The
  // boundary is where the fraction of ventricle voxels is 0.5. The fraction is the mean over the
  // block of voxels that starts at the grid point. It therefore applies to the centre of the block,
  // (d - 1) / 2 voxels farther on.
  Ivector3d boundaryVoxel(int k, int i, int j, Lanes slope) const {
    const float d = settings_.spacing,
                distance = (0.5f - ventricles_.fraction[k][i][j]) / dot(slope, slope);
    const Lanes onGrid = position_[k][i][j] - Lanes{0, 0, float(settings_.offset)},
                place = (onGrid + distance * slope) * d + (d - 1) / 2;
    // The clamp avoids integer overflow; there is no boundary that far outside.
    const auto nearest = [&](int axis) {
      return limitToVoxel<int>(std::floor(std::clamp(place[axis], -1e6f, 1e6f) + 0.5f));
    };
    return {nearest(0), nearest(1), nearest(2)};
  }

  const Settings &settings_;
  const Volume<Lanes> &position_;
  const Ventricles &ventricles_;
  const Shells &shells_;
  std::unordered_map<long long, Pull> known_;
};

}  // namespace

Shells makeShells(int largestRadius, float sliceRatio, int slices) {
  Shells shells(std::max(largestRadius + 1, 0));
  int slice = 0;
  for (int height = 0; height <= largestRadius; height++)
    // The slices whose distance from the centre, rounded up to whole voxel widths, is `height`.
    for (; slice < slices && slice <= height / sliceRatio; slice++)
      for (int a = -largestRadius; a <= largestRadius; a++)
        for (int b = -largestRadius; b <= largestRadius; b++) {
          const double radius =
              std::ceil(std::sqrt(double(a) * a + double(b) * b + double(height) * height));
          if (radius > largestRadius) continue;
          shells[int(radius)].push_back({a, b, slice});
          if (slice > 0) shells[int(radius)].push_back({a, b, -slice});
        }
  return shells;
}

Pull center_dist(const Settings &s, const Ventricles &ventricles, const Shells &shells,
                 const Ivector3d &voxel, const Fvector3d *normal) {
  const Volume<unsigned char> &marks = ventricles.marks;
  double mass = 0, rows = 0, columns = 0, slices = 0;
  int next = 0;
  const auto growTo = [&](int radius) {
    for (; next <= radius; next++)
      for (const Ivector3d &o : shells[next]) {
        const int slice = voxel.z + o.z, row = voxel.x + o.x, column = voxel.y + o.y;
        if (!marks.contains(slice, row, column) || !marks[slice][row][column]) continue;
        const float weight = normal ? facing(ventricles.target, slice, row, column, *normal) : 1;
        mass += weight;
        rows += o.x * weight;
        columns += o.y * weight;
        slices += o.z * weight;
      }
  };
  int radius = s.smallestRadius;
  for (; radius <= s.largestRadius; radius++) {
    growTo(radius);
    if (mass >= s.smallestMass) break;
  }
  // If the largest radius was not enough, `radius` is now one voxel larger. Include that shell,
  // too.
  growTo(radius);
  if (mass == 0) return {{0, 0, 0}, false};
  return {{float(rows / mass), float(columns / mass), float(slices / mass)}, true};
}

bool inverse(double (&m)[3][3]) {
  double cofactors[3][3];
  for (int a = 0; a < 3; a++)
    for (int b = 0; b < 3; b++) {
      const int a1 = (a + 1) % 3, a2 = (a + 2) % 3, b1 = (b + 1) % 3, b2 = (b + 2) % 3;
      cofactors[a][b] = m[a1][b1] * m[a2][b2] - m[a1][b2] * m[a2][b1];
    }
  const double determinant =
      m[0][0] * cofactors[0][0] + m[0][1] * cofactors[0][1] + m[0][2] * cofactors[0][2];
  if (determinant == 0 || !std::isfinite(1 / determinant)) return false;
  for (int a = 0; a < 3; a++)
    for (int b = 0; b < 3; b++) m[b][a] = cofactors[a][b] / determinant;
  return true;
}

void pullBoundary(int counter, const Ventricles &ventricles, float strain, Body &body) {
  puts("**Now entering the gradient force module**");
  const Settings &s = body.settings;
  const int first = counter, last = 3 * s.sweeps;
  if (first < 6 || first >= last) return;
  const auto announce = [&](int n) {
    if (isFifth(first + n, s.sweeps)) printf("COUNTER=%d\n", first + n);
  };

  const Shells shells =
      makeShells(std::max(s.smallestRadius, s.largestRadius + 1), s.sliceRatio, s.otherSlices);
  const float L = s.laplacian, M = L / 2, pressure = -(2 * L + 3 * M) * strain;
  relax<double>(body, last - first, announce, [&] {
    return
        [&, search = BoundarySearch(body, ventricles, shells)](int, int k, int i, int j) mutable {
          const Lanes slope = ventricles.slope[k][i][j];
          PointTerms terms;
          terms.force = pressure * slope / Lanes{1, 1, s.voxelRatio, 1};
          const bool isData = k > s.offset && k < s.gridSlices - s.offset - 1;
          if (!isData || dot(slope, slope) <= 0.25) return terms;
          const Pull pull = search(k, i, j, slope);
          if (!pull.found) return terms;
          terms.hold = s.pullWeight;
          terms.force += s.pullWeight / s.spacing * toLanes(pull.offset);
          return terms;
        };
  });
}
