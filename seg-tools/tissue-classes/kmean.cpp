/*
 * Divides the labelled voxels into classes by k-means, using one or two echoes together. It starts
 * with one class for everything and adds one class at a time. After each addition, it alternates
 * between relabelling all voxels with fixed means and computing new means from the sums that the
 * relabelling collected, until the total energy hardly falls. Voxels with label 0 are skipped
 * throughout and stay 0. Labels are changed in place and start at 1, whereas the vectors of means,
 * sums and counts start at 0.
 */
#include "seg-tools/tissue-classes/kmean.h"

#include <algorithm>
#include <cstdlib>

namespace {

// The state of one echo. A voxel has the same class in all echoes, so the counts agree between
// them, but the sums and means differ.
struct KmeanClasses {
  float TotalMean = 0;
  std::vector<float> K_Mean;
  std::vector<double> Kmean_Sum;
  std::vector<int> Kmean_Count;
};

// Counts the neighbours of a voxel that have a label other than `label`. Neighbours displaced along
// two axes count as 0.707, and those displaced along all three are ignored. Neighbours outside the
// volume are replaced by the nearest voxel inside.
double otherNeighbours(const Labels &labels, int slice, int row, int column, int label,
                       bool throughPlane) {
  int near = 0, far = 0;
  // The bool becomes an int before the minus sign applies, so z runs from -1 to 1 if it is true,
  // and is only 0 otherwise.
  for (int z = -throughPlane; z <= throughPlane; z++)
    for (int x = -1; x <= 1; x++)
      for (int y = -1; y <= 1; y++) {
        // At a border, a neighbour can be replaced by the voxel itself, which then counts with its
        // current label.
        const int k = std::clamp(slice + z, 0, labels.slices() - 1),
                  i = std::clamp(row + x, 0, labels.rows() - 1),
                  j = std::clamp(column + y, 0, labels.columns() - 1);
        const int steps = std::abs(z) + std::abs(x) + std::abs(y);
        near += steps == 1 && labels[k][i][j] != label;
        far += steps == 2 && labels[k][i][j] != label;
      }
  // If all neighbours differ, the result is 4 + 0.707 * 4 = 6.828 within the slice, and 6 + 0.707
  // * 12 = 14.484 across slices.
  return near + 0.707 * far;
}

class Classifier {
 public:
  Classifier(const Echoes &echoes, Labels &labels, const KmeanSettings &settings)
      : echoes_(echoes),
        labels_(labels),
        settings_(settings),
        classes_(echoes.size(),
                 {0, std::vector<float>(settings.NoRegion), std::vector<double>(settings.NoRegion),
                  std::vector<int>(settings.NoRegion)}) {}

  const std::vector<float> &run() {
    measureAll();
    for (int n = 2; n <= settings_.NoRegion; n++) {
      split_Kmean(n);
      // The huge start value makes the first gain large, so that the means of the new class are
      // normally updated at least once.
      double error = 1e25;
      for (int pass = 1; pass <= 20; pass++) {
        const double errorBefore = error;
        printMeans(n);
        error = relabel(n);
        // The gain is relative to the new error: a fall from 1000 to 800 gives 0.25.
        const float gain = (errorBefore - error) / error;
        printf("(%d): err_old, err_new, threshold = %e %e %e\n", pass, errorBefore, error, gain);
        // Negated so that it also stops when the gain is not a number, which happens when both
        // errors are 0.
        if (!(gain > settings_.Epsilon)) break;
        update_Kmean(n);
      }
    }
    return classes_[0].K_Mean;
  }

 private:
  // Calls visit(slice, row, column) for all labelled voxels.
  template <class Visit>
  void forEachVoxel(Visit visit) {
    for (int k = 0; k < labels_.slices(); k++)
      for (int i = 0; i < labels_.rows(); i++)
        for (int j = 0; j < labels_.columns(); j++)
          if (labels_[k][i][j]) visit(k, i, j);
  }

  void addToClass(int n, int slice, int row, int column) {
    for (size_t e = 0; e < echoes_.size(); e++) {
      classes_[e].Kmean_Sum[n] += echoes_[e][slice][row][column];
      classes_[e].Kmean_Count[n]++;
    }
  }

  void measureAll() {
    forEachVoxel([&](int k, int i, int j) { addToClass(0, k, i, j); });
    for (KmeanClasses &echo : classes_)
      echo.TotalMean = echo.K_Mean[0] = echo.Kmean_Sum[0] / echo.Kmean_Count[0];
    if (classes_.size() == 1)
      printf("Kmean3D_1echo: Total mean = %f\n", classes_[0].TotalMean);
    else
      printf("Kmean3D_2echo: TotalMean_1, TotalMean_2 = %f, %f\n", classes_[0].TotalMean,
             classes_[1].TotalMean);
  }

  void printMeans(int n) const {
    for (int i = 0; i < n; i++)
      if (classes_.size() == 1)
        printf("Kmean3D_1echo: K_Mean[%d] = %f\n", i + 1, classes_[0].K_Mean[i]);
      else
        printf("Kmean3D_2echo: Kmean_1[%d],Kmean_2[%d] = %f,%f\n", i + 1, i + 1,
               classes_[0].K_Mean[i], classes_[1].K_Mean[i]);
  }

  void split_Kmean(int n) {
    // The new mean must differ from that of the first class, since ties go to the lower class and
    // the new one would stay empty. A mean of 100 and a Perturb of 0.01 give 101.
    for (KmeanClasses &echo : classes_)
      echo.K_Mean[n - 1] = echo.K_Mean[0] * (1 + settings_.Perturb);
  }

  void update_Kmean(int n) {
    for (KmeanClasses &echo : classes_)
      for (int i = 0; i < n; i++) {
        printf("update_Kmean: Kmean_Count[%d] = %d\n", i + 1, echo.Kmean_Count[i]);
        // A class that lost all its voxels restarts near the total mean, which also avoids a
        // division by 0.
        echo.K_Mean[i] = echo.Kmean_Count[i] ? echo.Kmean_Sum[i] / echo.Kmean_Count[i]
                                             : echo.TotalMean * (1 + settings_.Perturb);
      }
  }

  // Assigns the voxel to the class with the lowest energy, and returns that energy.
  float minerr(int slice, int row, int column, int n) {
    float least = 0;
    int winner = 0;
    for (int i = 0; i < n; i++) {
      float energy = dataEnergy(echoes_, slice, row, column,
                                [&](size_t echo) { return classes_[echo].K_Mean[i]; });
      if (settings_.GibbsPotential != 0)
        energy += settings_.GibbsPotential *
                  otherNeighbours(labels_, slice, row, column, i + 1, settings_.throughPlane);
      // The first class is always accepted, so `least` needs no special start value. Later ones
      // must be strictly lower.
      if (i > 0 && !(energy < least)) continue;
      least = energy;
      winner = i;
    }
    // Written at once, so voxels later in the same sweep already see the new label when they count
    // their neighbours.
    labels_[slice][row][column] = winner + 1;
    addToClass(winner, slice, row, column);
    return least;
  }

  // Reclassifies all voxels and returns the sum of their energies.
  double relabel(int n) {
    const int tolerated = std::max(labels_.rows(), labels_.columns()) * labels_.slices() / 10;
    double error;
    int changed;
    do {
      // Error, sums and counts start again in each sweep, so that they describe only the final
      // labels.
      error = changed = 0;
      for (KmeanClasses &echo : classes_) {
        std::fill_n(echo.Kmean_Sum.begin(), n, 0);
        std::fill_n(echo.Kmean_Count.begin(), n, 0);
      }
      forEachVoxel([&](int k, int i, int j) {
        const int before = labels_[k][i][j];
        error += minerr(k, i, j, n);
        changed += labels_[k][i][j] != before;
      });
      // Without the neighbour term, the energies depend only on the means, which are fixed here,
      // so another sweep would change nothing. With it, sweeps repeat until few labels change: at
      // most 2560 for 100 slices of 256 x 256.
      printf("No. of Pixels changed = %d\n", changed);
    } while (settings_.GibbsPotential != 0 && changed > tolerated);
    return error;
  }

  const Echoes &echoes_;
  Labels &labels_;
  const KmeanSettings &settings_;
  std::vector<KmeanClasses> classes_;
};

}  // namespace

std::vector<float> Kmean3D(const Echoes &echoes, Labels &labels, const KmeanSettings &settings) {
  // The means are those of the first echo. They are copied into the return value before the
  // temporary classifier that owns them is destroyed.
  return Classifier(echoes, labels, settings).run();
}
