#include "seg-tools/tissue-classes/adaptive_kmean.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>

#include "lib/program/ordered_pipeline.h"

void WindowMeanGrid::Total_Mn(int classes) {
  std::vector<double> sums(classes + 1);
  std::vector<int> counts(classes + 1);
  for (int k = 0; k < labels_.slices(); k++)
    for (int i = 0; i < labels_.rows(); i++)
      for (int j = 0; j < labels_.columns(); j++) {
        sums[labels_[k][i][j]] += echo_[k][i][j];
        counts[labels_[k][i][j]]++;
      }
  totals_.resize(classes);
  for (int c = 0; c < classes; c++) totals_[c] = counts[c + 1] ? sums[c + 1] / counts[c + 1] : 0;
}

float WindowMeanGrid::Likelihood(int classes) {
  Total_Mn(classes);
  float sum = 0;
  for (int k = 0; k < labels_.slices(); k++)
    for (int i = 0; i < labels_.rows(); i++)
      for (int j = 0; j < labels_.columns(); j++) {
        if (!labels_[k][i][j]) continue;
        const float difference = echo_[k][i][j] - totals_[labels_[k][i][j] - 1];
        sum += difference * difference;
      }
  return echo_.weight * sum;
}

void WindowMeanGrid::Update_Mn(int halfSize, int halfSlices) {
  spacing_ = std::max(halfSize, 1);
  sliceSpacing_ = std::max(halfSlices, 1);
  rows_ = (labels_.rows() - 1) / spacing_ + 1;
  columns_ = (labels_.columns() - 1) / spacing_ + 1;
  const int points = ((labels_.slices() - 1) / sliceSpacing_ + 1) * rows_ * columns_;
  means_.assign(points * totals_.size(), 0);
#pragma omp parallel for schedule(dynamic)
  for (int p = 0; p < points; p++)
    measureWindow(p / columns_ / rows_ * sliceSpacing_, p / columns_ % rows_ * spacing_,
                  p % columns_ * spacing_, halfSize, halfSlices, &means_[p * totals_.size()]);
}

void WindowMeanGrid::measureWindow(int slice, int row, int column, int halfSize, int halfSlices,
                                   float *means) {
  const int classes = totals_.size();
  if (!labels_[slice][row][column]) {
    std::fill_n(means, classes, -1);
    return;
  }
  // On the stack, since memory on the heap could share cache lines with other threads' data.
  double sums[256];
  int counts[256];
  std::fill_n(sums, classes + 1, 0);
  std::fill_n(counts, classes + 1, 0);
  const int firstColumn = std::max(column - halfSize, 0),
            endColumn = std::min(column + halfSize + 1, labels_.columns());
  for (int k = std::max(slice - halfSlices, 0);
       k < std::min(slice + halfSlices + 1, labels_.slices()); k++)
    for (int i = std::max(row - halfSize, 0); i < std::min(row + halfSize + 1, labels_.rows()); i++)
      for (int j = firstColumn; j < endColumn; j++) {
        sums[labels_[k][i][j]] += echo_[k][i][j];
        counts[labels_[k][i][j]]++;
      }
  for (int c = 0; c < classes; c++)
    means[c] = counts[c + 1] >= spacing_ + 4 ? sums[c + 1] / counts[c + 1] : totals_[c];
}

void WindowMeanGrid::Interp_Mn(int slice, int row, int column, float *means) const {
  interpolate(slice, row, column, column + 1, means);
}

void WindowMeanGrid::interpolate(int slice, int row, int begin, int end, float *means) const {
  const int classes = totals_.size(), n = end - begin;
  struct Axis {
    int cell, next;  // nearest grid points before and after the voxel
    float fraction;
    Axis(int voxel, int spacing, int n)
        : cell(voxel / spacing),
          next((cell + 1) * spacing < n ? cell + 1 : cell),
          fraction(float(voxel - cell * spacing) / spacing) {}
  };
  const Axis z(slice, sliceSpacing_, labels_.slices()), x(row, spacing_, labels_.rows());
  // One grid cell at a time: within a cell, only the weight along the columns changes.
  for (int first = begin, last; first < end; first = last) {
    const Axis y(first, spacing_, labels_.columns());
    last = std::min(end, (y.cell + 1) * spacing_);
    const float *corners[8], *firstLabelled = nullptr;
    float weights[8];  // weights along slices and rows only
    int corner = 0;
    for (bool upper : {false, true})
      for (const auto &[right, behind] :
           {std::pair{false, false}, {false, true}, {true, true}, {true, false}}) {
        const int gz = upper ? z.next : z.cell, gx = right ? x.next : x.cell,
                  gy = behind ? y.next : y.cell;
        const bool isLabelled = labels_[gz * sliceSpacing_][gx * spacing_][gy * spacing_];
        corners[corner] = isLabelled ? at(gz, gx, gy) : nullptr;
        if (isLabelled && !firstLabelled) firstLabelled = corners[corner];
        weights[corner++] =
            (upper ? z.fraction : 1 - z.fraction) * (right ? x.fraction : 1 - x.fraction);
      }
    for (const float *&means : corners)
      if (!means) means = firstLabelled;
    for (int c = 0; c < classes; c++) {
      float *const result = means + c * n - begin;
      if (!firstLabelled) {
        std::fill(result + first, result + last, totals_[c]);
        continue;
      }
      float values[8];
      for (int k = 0; k < 8; k++) values[k] = corners[k][c];
      for (int j = first; j < last; j++) {
        const float behind = float(j - y.cell * spacing_) / spacing_, before = 1 - behind;
        result[j] = weights[0] * before * values[0] + weights[1] * behind * values[1] +
                    weights[2] * behind * values[2] + weights[3] * before * values[3] +
                    weights[4] * before * values[4] + weights[5] * behind * values[5] +
                    weights[6] * behind * values[6] + weights[7] * before * values[7];
      }
    }
  }
}

namespace {

// Settings that differ between one echo and two.
struct Rules {
  int minimum;               // windows shrink until their half-size is at most this
  double throughPlaneShare;  // weight of neighbours in other slices if slices are thick
  int passes;                // maximum number of times that the means are measured per window size
  unsigned char merged[6];   // new label for each old one when five classes are merged into three
  const char *name;
};
constexpr Rules rulesByEchoes[] = {
    {3, 0.9, 30, {0, 1, 2, 3, 3, 1}, "in adpKmean3D_1"},
    {7, 0.3, 50, {0, 2, 1, 3, 3, 2}, "in adpKmean3D_2"},
};

// Counts how many neighbours of each voxel in a row have each label. Processes the whole row at
// once. Neighbours outside the volume are replaced by the nearest voxel inside.
class NeighbourCounts {
 public:
  // Two counts are packed into one number: `nearer` times the number of face neighbours, plus the
  // number of neighbours displaced along two axes. Those displaced along all three are ignored.
  static constexpr int nearer = 9;

  NeighbourCounts(int columns, int classes)
      : columns_(columns), classes_(classes), line_(columns + 2), counts_(2 * classes * columns) {}

  void take(const Labels &labels, int slice, int row) {
    // The index is the number of axes along which a neighbour is displaced from the voxel.
    constexpr int weights[] = {0, nearer, 1, 0};
    std::fill(counts_.begin(), counts_.end(), 0);
    ofNext_[false] = ofNext_[true] = 0;
    for (int z : {-1, 0, 1})
      for (int x : {-1, 0, 1}) {
        const int k = std::clamp(slice + z, 0, labels.slices() - 1),
                  i = std::clamp(row + x, 0, labels.rows() - 1);
        std::copy_n(labels[k][i], columns_, &line_[1]);
        line_.front() = line_[1];
        line_.back() = line_[columns_];
        const int steps = std::abs(z) + std::abs(x), same = weights[steps],
                  next = weights[steps + 1];
        for (int label = 1; label <= classes_; label++) add(label, same, next, of(label, z != 0));
        if (k == slice && i == row) ofNext_[z != 0] += next;
      }
  }

  // Call this when the label in this column has changed: it updates the counts of the next voxel in
  // the row.
  void change(int column, int before, int after) {
    if (column + 1 == columns_) return;
    for (bool acrossSlices : {false, true}) {
      of(before, acrossSlices)[column + 1] -= ofNext_[acrossSlices];
      of(after, acrossSlices)[column + 1] += ofNext_[acrossSlices];
    }
  }

  // Returns the counts of a label for all columns, either among neighbours in the same slice or
  // among those in the two adjacent slices.
  unsigned char *of(int label, bool acrossSlices) {
    return &counts_[(2 * (label - 1) + acrossSlices) * columns_];
  }

 private:
  // Adds the neighbours in one line that have this label to the count of each column: `same` for
  // the voxel in the same column, `next` for each of the two next to it.
  void add(unsigned char label, unsigned char same, unsigned char next,
           unsigned char *counts) const {
    const unsigned char *const line = &line_[1];
    // A copy, so that the compiler knows that it doesn't change in the loop.
    const int columns = columns_;
    for (int j = 0; j < columns; j++) {
      const unsigned char here = line[j] == label ? same : 0,
                          before = line[j - 1] == label ? next : 0,
                          after = line[j + 1] == label ? next : 0;
      counts[j] = counts[j] + here + before + after;
    }
  }

  int columns_, classes_;
  // The weight of a voxel in the counts of the next voxel in its row: first in the counts within
  // the slice, then in those across slices. The latter is only above 0 in the first and last slice,
  // where the row also replaces its missing neighbours.
  int ofNext_[2];
  std::vector<unsigned char> line_, counts_;
};

// Energy added for neighbours with other labels. The tables are indexed by the packed count of
// neighbours with the same label.
struct NeighbourCosts {
  static constexpr int nearer = NeighbourCounts::nearer;
  double inSlice[5 * nearer], acrossSlices[3 * nearer];

  NeighbourCosts(float beta, float betaZ) {
    for (int n = 0; n < 5 * nearer; n++)
      inSlice[n] = beta * ((4 - n / nearer) + 0.707 * (4 - n % nearer));
    for (int n = 0; n < 3 * nearer; n++)
      acrossSlices[n] = betaZ * ((2 - n / nearer) + 0.707 * (8 - n % nearer));
  }
};

class AdaptiveClassifier {
 public:
  AdaptiveClassifier(const Echoes &echoes, Labels &labels, std::vector<WindowMeanGrid> &grids,
                     int classes, const VoxelSize &voxel)
      : echoes_(echoes),
        labels_(labels),
        grids_(grids),
        classes_(classes),
        voxel_(voxel),
        rules_(rulesByEchoes[echoes.size() - 1]),
        rowStarts_{0} {
    for (int k = 0; k < labels.slices(); k++)
      for (int i = 0; i < labels.rows(); i++) {
        const unsigned char *row = labels[k][i];
        rowStarts_.push_back(rowStarts_.back() + labels.columns() -
                             std::count(row, row + labels.columns(), 0));
      }
  }

  int run() {
    const int side = std::max(labels_.rows(), labels_.columns());
    int halfSize = (side - 1) / 2, halfSlices = labels_.slices() - 1;
    float before = startBeta();
    do {
      halfSize /= 2;
      halfSlices /= 2;
      printf("%s\nUpdate means with window size = %dX%dX%d (%e)\n", rules_.name, 2 * halfSize + 1,
             2 * halfSize + 1, 2 * halfSlices + 1, beta_);
      const auto measure = [&](WindowMeanGrid &grid) {
        grid.Total_Mn(classes_);
        grid.Update_Mn(halfSize, halfSlices);
      };
      const auto measureAll = [&] { std::for_each(grids_.begin(), grids_.end(), measure); };

      int pass = 0, sweeps;
      do {
        pass++;
        measureAll();
        if (isSingle()) puts("do");
        sweeps = sweep(pass, isSingle());
      } while (sweeps > 1 && pass < rules_.passes);

      if (halfSize <= rules_.minimum && classes_ == 5) {
        for (unsigned char &label : labels_) label = rules_.merged[label];
        classes_ = 3;
        measureAll();
        sweep(pass + 1, false);
        measure(grids_[0]);
      }
      // `before` is 0 in a volume without noise. The weight of the neighbours then stays the same.
      if (before != 0) beta_ *= likelihood_ / before;
      before = likelihood_;
    } while (halfSize > rules_.minimum);
    return classes_;
  }

 private:
  bool isSingle() const { return echoes_.size() == 1; }

  // Sets the initial weight of the neighbours from the likelihood of the first stage's labels, and
  // returns this likelihood.
  float startBeta() {
    std::vector<float> fits;
    for (WindowMeanGrid &grid : grids_) fits.push_back(grid.Likelihood(classes_));
    const float all = std::accumulate(fits.begin(), fits.end(), 0.0f);
    if (isSingle())
      printf("Likelihood from initial (ML) = %e\n", all);
    else
      printf("Likelihood of image 1 & 2 from initial (ML) -- \n%e, %e (%e)\n", fits[0], fits[1],
             all);
    const double factor = !isSingle() ? 10 : voxel_.thickness == 1.5 ? 1.2 : 2;
    beta_ = all / (factor * rowStarts_.back() * voxel_.volume());
    return all;
  }

  // Relabels the volume until few voxels change, at most ten times. Returns the number of sweeps.
  int sweep(int pass, bool announces) {
    computeDataEnergies();
    const int tolerated = std::max(labels_.rows(), labels_.columns()) * labels_.slices() / 10;
    int sweeps = 0, changed;
    do {
      sweeps++;
      if (announces) printf("inside iteration %d\n", pass);
      changed = Update_Seg();
      printf("(%d--%d): Pixels changed (Likelihood) = %d  (%e)\n", pass, sweeps, changed,
             likelihood_);
    } while (beta_ != 0 && changed > tolerated && sweeps < 10);
    return sweeps;
  }

  // Computes the energies once for all sweeps: they depend only on the class means, which don't
  // change during the sweeps.
  void computeDataEnergies() {
    energies_.resize(rowStarts_.back() * classes_);
#pragma omp parallel
    {
      const int columns = labels_.columns();
      std::vector<std::vector<float>> means(echoes_.size(), std::vector<float>(classes_ * columns));
#pragma omp for schedule(dynamic)
      for (int k = 0; k < labels_.slices(); k++)
        for (int i = 0; i < labels_.rows(); i++) {
          float *energy = energiesOf(k, i);
          if (energy == energiesOf(k, i, 1)) continue;
          for (size_t e = 0; e < echoes_.size(); e++)
            grids_[e].interpolate(k, i, 0, columns, means[e].data());
          for (int j = 0; j < columns; j++) {
            if (!labels_[k][i][j]) continue;
            for (int c = 0; c < classes_; c++)
              *energy++ = dataEnergy(echoes_, k, i, j,
                                     [&](size_t echo) { return means[echo][c * columns + j]; });
          }
        }
    }
  }

  float *energiesOf(int slice, int row, int rowsLater = 0) {
    return energies_.data() +
           rowStarts_[size_t(slice) * labels_.rows() + row + rowsLater] * classes_;
  }

  // Relabels all voxels in order, so that each one uses the new labels of those before it. Returns
  // the number of changed labels.
  int Update_Seg() {
    const bool isThrough = voxel_.thickness / voxel_.inPlane < 1.5;
    const float betaZ = isThrough ? beta_ : rules_.throughPlaneShare * beta_;
    const NeighbourCosts costs(beta_, betaZ);
    std::vector<int> changed(labels_.slices());
    orderedPipeline(labels_.slices(), labels_.rows(), 1, [&] {
      return
          [&, counts = NeighbourCounts(labels_.columns(), classes_)](int slice, int row) mutable {
            const float *energies = energiesOf(slice, row);
            if (energies == energiesOf(slice, row, 1)) return;
            counts.take(labels_, slice, row);
            unsigned char *labels = labels_[slice][row];
            int changedHere = 0;
            for (int j = 0; j < labels_.columns(); j++) {
              const int label = labels[j];
              if (!label) continue;
              double least = 0;
              int winner = 0;
              for (int c = 1; c <= classes_; c++) {
                const double energy = costs.acrossSlices[counts.of(c, true)[j]] +
                                      costs.inSlice[counts.of(c, false)[j]] + energies[c - 1];
                const bool isLess = c == 1 || energy < least;
                least = isLess ? energy : least;
                winner = isLess ? c : winner;
              }
              energies += classes_;
              if (winner == label) continue;
              changedHere++;
              labels[j] = winner;
              counts.change(j, label, winner);
            }
            changed[slice] += changedHere;
          };
    });

    // Summed in the order of the voxels, since the result in single precision depends on it.
    likelihood_ = 0;
    const float *energies = energies_.data();
    for (unsigned char label : labels_) {
      if (!label) continue;
      likelihood_ += energies[label - 1];
      energies += classes_;
    }
    return std::accumulate(changed.begin(), changed.end(), 0);
  }

  const Echoes &echoes_;
  Labels &labels_;
  std::vector<WindowMeanGrid> &grids_;
  int classes_;
  const VoxelSize &voxel_;
  const Rules &rules_;
  std::vector<size_t> rowStarts_;  // number of labelled voxels before each row
  std::vector<float> energies_;    // for each labelled voxel, one per class
  float beta_ = 0, likelihood_ = 0;
};

}  // namespace

int adpKmean3D(const Echoes &echoes, Labels &labels, std::vector<WindowMeanGrid> &grids,
               int classes, const VoxelSize &voxel) {
  return AdaptiveClassifier(echoes, labels, grids, classes, voxel).run();
}
