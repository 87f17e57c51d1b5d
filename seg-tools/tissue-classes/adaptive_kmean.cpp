#include "seg-tools/tissue-classes/adaptive_kmean.h"

#include <algorithm>
#include <numeric>

#include "libfield/ordered_pipeline.h"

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
  std::vector<double> sums(classes + 1);
  std::vector<int> counts(classes + 1);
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
  const int classes = totals_.size();
  struct Axis {
    int cell, next;  // grid points on either side
    float fraction;
    Axis(int voxel, int spacing, int n)
        : cell(voxel / spacing),
          next((cell + 1) * spacing < n ? cell + 1 : cell),
          fraction(float(voxel - cell * spacing) / spacing) {}
  };
  const Axis z(slice, sliceSpacing_, labels_.slices()), x(row, spacing_, labels_.rows()),
      y(column, spacing_, labels_.columns());
  if (z.fraction == 0 && x.fraction == 0 && y.fraction == 0) {
    std::copy_n(at(z.cell, x.cell, y.cell), classes, means);
    return;
  }

  const float *corners[8], *firstLabelled = nullptr;
  float weights[8];
  int n = 0;
  for (bool upper : {false, true})
    for (const auto &[right, behind] :
         {std::pair{false, false}, {false, true}, {true, true}, {true, false}}) {
      const int gz = upper ? z.next : z.cell, gx = right ? x.next : x.cell,
                gy = behind ? y.next : y.cell;
      const bool isLabelled = labels_[gz * sliceSpacing_][gx * spacing_][gy * spacing_];
      corners[n] = isLabelled ? at(gz, gx, gy) : nullptr;
      if (isLabelled && !firstLabelled) firstLabelled = corners[n];
      weights[n++] = (upper ? z.fraction : 1 - z.fraction) * (right ? x.fraction : 1 - x.fraction) *
                     (behind ? y.fraction : 1 - y.fraction);
    }
  if (!firstLabelled) {
    std::copy_n(totals_.data(), classes, means);
    return;
  }
  std::fill_n(means, classes, 0);
  for (n = 0; n < 8; n++) {
    const float *corner = corners[n] ? corners[n] : firstLabelled;
    for (int c = 0; c < classes; c++) means[c] += weights[n] * corner[c];
  }
}

namespace {

// Where the segmentations of one echo and of two differ.
struct Rules {
  int minimum;               // half-size of the last windows
  double throughPlaneShare;  // weight of the neighbours in other slices when slices are thick
  int passes;                // at most so often the means are measured
  unsigned char merged[6];   // the new labels when five classes become three
  const char *name;
};
constexpr Rules rulesByEchoes[] = {
    {3, 0.9, 30, {0, 1, 2, 3, 3, 1}, "in adpKmean3D_1"},
    {7, 0.3, 50, {0, 2, 1, 3, 3, 2}, "in adpKmean3D_2"},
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
      // Without noise there is nothing to weigh the neighbours against.
      if (before != 0) beta_ *= likelihood_ / before;
      before = likelihood_;
    } while (halfSize > rules_.minimum);
    return classes_;
  }

 private:
  bool isSingle() const { return echoes_.size() == 1; }

  // Derives the weight of the neighbours from how well the first labels fit. Returns that measure.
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

  // Relabels until few voxels change, and returns how many sweeps that took.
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

  // They depend on the class means alone, which stay while the labels change.
  void computeDataEnergies() {
    energies_.resize(rowStarts_.back() * classes_);
#pragma omp parallel
    {
      std::vector<float> means(echoes_.size() * classes_);
#pragma omp for schedule(dynamic)
      for (int k = 0; k < labels_.slices(); k++)
        for (int i = 0; i < labels_.rows(); i++) {
          float *energy = energiesOf(k, i);
          for (int j = 0; j < labels_.columns(); j++) {
            if (!labels_[k][i][j]) continue;
            for (size_t e = 0; e < echoes_.size(); e++)
              grids_[e].Interp_Mn(k, i, j, &means[e * classes_]);
            for (int c = 0; c < classes_; c++)
              *energy++ = dataEnergy(echoes_, k, i, j,
                                     [&](size_t echo) { return means[echo * classes_ + c]; });
          }
        }
    }
  }

  float *energiesOf(int slice, int row) {
    return energies_.data() + rowStarts_[size_t(slice) * labels_.rows() + row] * classes_;
  }

  // Every voxel sees the new labels of those before it. Returns how many changed.
  int Update_Seg() {
    const bool isThrough = voxel_.thickness / voxel_.inPlane < 1.5;
    const float betaZ = isThrough ? beta_ : rules_.throughPlaneShare * beta_;
    std::vector<int> changed(labels_.slices());
    orderedPipeline(labels_.slices(), labels_.rows(), 1, [&] {
      return [&](int slice, int row) {
        const float *energies = energiesOf(slice, row);
        for (int j = 0; j < labels_.columns(); j++) {
          unsigned char &label = labels_[slice][row][j];
          if (!label) continue;
          const OtherNeighbours others(labels_, slice, row, j, classes_);
          double least = 0;
          int winner = 0;
          for (int c = 1; c <= classes_; c++) {
            const double energy = betaZ * (others.above(c) + 0.707 * others.slanted(c)) +
                                  beta_ * (others.beside(c) + 0.707 * others.diagonal(c)) +
                                  energies[c - 1];
            if (c > 1 && !(energy < least)) continue;
            least = energy;
            winner = c;
          }
          changed[slice] += winner != label;
          label = winner;
          energies += classes_;
        }
      };
    });

    // Added in the order of the voxels: single precision shows it.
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
  std::vector<size_t> rowStarts_;  // the labelled voxels before each row
  std::vector<float> energies_;    // of the labelled voxels, class by class
  float beta_ = 0, likelihood_ = 0;
};

}  // namespace

int adpKmean3D(const Echoes &echoes, Labels &labels, std::vector<WindowMeanGrid> &grids,
               int classes, const VoxelSize &voxel) {
  return AdaptiveClassifier(echoes, labels, grids, classes, voxel).run();
}
