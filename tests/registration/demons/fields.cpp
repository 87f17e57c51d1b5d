// Compares the registration's fast loops with ITK's filters, and the force with a plain
// implementation.
#include <itkExponentialDisplacementFieldImageFilter.h>
#include <itkGaussianOperator.h>
#include <itkMultiResolutionPyramidImageFilter.h>
#include <itkVectorNeighborhoodOperatorImageFilter.h>
#include <itkWarpImageFilter.h>
#include <vnl/algo/vnl_symmetric_eigensystem.h>

#include <cmath>
#include <random>

#include "registration/demons/LabelESMDemonsRegistrationFunction.h"
#include "registration/demons/MultiChannelMultiResolution.h"
#include "tests/support/support.h"

using Image = ScalarImage<3>;
using Field = DisplacementField<3>;

// An image or field of noise on a rotated grid with different spacings.
template <class Result>
static typename Result::Pointer makeNoise(unsigned seed, double strength) {
  const auto image = Result::New();
  image->SetRegions(itk::Size<3>{{9, 8, 7}});
  image->Allocate();
  const double spacing[] = {1, 1.5, 2};
  image->SetSpacing(spacing);
  // The matrix swaps the first two axes and mirrors the third, so code that ignores the direction
  // gives different results.
  typename Result::DirectionType direction;
  direction.Fill(0);
  direction[0][1] = direction[1][0] = 1;
  direction[2][2] = -1;
  image->SetDirection(direction);
  std::mt19937 random(seed);
  // Fields are filled like images, float by float: a vector pixel is three floats in a row, which
  // makes 504 * 3 = 1512 values between -strength and strength.
  float *values = reinterpret_cast<float *>(image->GetBufferPointer());
  for (size_t i = 0; i < 9 * 8 * 7 * sizeof(typename Result::PixelType) / sizeof(float); i++)
    values[i] = float(strength * (random() % 2001 / 1000.0 - 1));
  return image;
}

// Compares values exactly over the region of a. The region of b must cover it, because GetPixel
// does not check bounds. A failed ASSERT leaves only this function, so the calling test goes on.
template <class Result>
static void expectSame(const Result &a, const Result &b) {
  for (itk::ImageRegionConstIteratorWithIndex<Result> voxel(&a, a.GetLargestPossibleRegion());
       !voxel.IsAtEnd(); ++voxel)
    ASSERT_EQ(voxel.Get(), b.GetPixel(voxel.GetIndex())) << voxel.GetIndex();
}

// Creates a histogram field in which a random half of the values are 0, so that the channels with
// values other than 0 differ from voxel to voxel.
static MultiChannelImage<3> makeChannels(unsigned count, unsigned seed, double strength) {
  MultiChannelImage<3> field;
  std::mt19937 random(seed);
  for (unsigned n = 0; n < count; n++) {
    const auto channel = makeNoise<Image>(seed + n, strength);
    for (size_t i = 0; i < 9 * 8 * 7; i++)
      if (random() % 2) channel->GetBufferPointer()[i] = 0;
    field.PendChannels({channel});
  }
  return field;
}

static std::vector<Image::Pointer> channelsOf(const MultiChannelImage<3> &field) {
  std::vector<Image::Pointer> channels;
  for (size_t n = 0; n < field.GetNumberOfChannels(); n++)
    channels.push_back(field.GetNthChannel(n));
  return channels;
}

TEST(Fields, WarpedChannelsEqualThoseOfItk) {
  const MultiChannelImage<3> channels = makeChannels(3, 0, 10);
  MultiChannelImage<3> warped;
  const Field::Pointer field = makeNoise<Field>(9, 3);
  // A NaN displacement leads to no position in the image. The result must still be an ordinary
  // number, because a NaN would not equal itself in expectSame.
  field->GetBufferPointer()[5][1] = std::numeric_limits<float>::quiet_NaN();
  channels.WarpHistogramField(*field, warped);
  for (unsigned n = 0; n < 3; n++) {
    const auto warper = itk::WarpImageFilter<Image, Image, Field>::New();
    warper->SetInput(channels.GetNthChannel(n));
    warper->SetDisplacementField(field);
    warper->SetOutputParametersFromImage(field);
    warper->SetEdgePaddingValue(outsideValue);
    warper->Update();
    expectSame(*warper->GetOutput(), *warped.GetNthChannel(n));
  }
}

TEST(Fields, TheExponentialEqualsThatOfItk) {
  const Field::Pointer update = makeNoise<Field>(1, 2);
  // The longest step, and the corresponding number of compositions in ITK; -1 lets ITK choose.
  const struct {
    double longestStep;
    // The smallest number of halvings that brings the longest step to 0.25 or less: 2 / 2^3 =
    // 0.25, and 10 / 2^6 = 0.16, as 10 / 2^5 is still 0.31.
    int compositions;
  } cases[] = {{2, 3}, {0.5, 1}, {0.25, 0}, {0.1, 0}, {10, 6}, {0, -1}};
  for (const auto &c : cases) {
    const auto exponentiator = itk::ExponentialDisplacementFieldImageFilter<Field, Field>::New();
    exponentiator->SetInput(update);
    exponentiator->SetAutomaticNumberOfIterations(c.compositions < 0);
    // With the automatic choice off, ITK takes this maximum as the exact number; with it on, only
    // as an upper bound.
    exponentiator->SetMaximumNumberOfIterations(c.compositions < 0 ? 2000 : c.compositions);
    exponentiator->Update();
    SCOPED_TRACE(c.longestStep);
    expectSame(*exponentiator->GetOutput(), *exponentiateField<3>(*update, c.longestStep));
  }
}

TEST(Fields, SmoothingEqualsThatOfItk) {
  const Field::Pointer field = makeNoise<Field>(2, 5);
  // The Gaussian is separable, so each pass smooths the previous result along one axis. The order
  // of the axes matters for exact equality, because each pass rounds to float.
  Field::Pointer expected = field;
  for (unsigned axis = 0; axis < 3; axis++) {
    itk::GaussianOperator<float, 3> kernel;
    kernel.SetDirection(axis);
    // The operator takes a variance in voxels, whereas smoothField takes the sigma.
    kernel.SetVariance(1.5 * 1.5);
    kernel.SetMaximumError(0.1);
    kernel.SetMaximumKernelWidth(30);
    kernel.CreateDirectional();
    const auto smoother = itk::VectorNeighborhoodOperatorImageFilter<Field, Field>::New();
    smoother->SetOperator(kernel);
    smoother->SetInput(expected);
    smoother->Update();
    expected = smoother->GetOutput();
  }
  expectSame(*expected, *smoothField<3>(*field, 1.5));
  // For this sigma, the weights of ITK's own kernel overflow.
  EXPECT_LT(smoothField<3>(*field, 40)->GetBufferPointer()->GetNorm(), 5);
}

TEST(Fields, ResolutionLevelsEqualThoseOfItk) {
  const MultiChannelImage<3> channels = makeChannels(3, 0, 10);
  MultiChannelPyramid<3> pyramid(channels, 3);
  for (unsigned level = 0; level < 3; level++) {
    const MultiChannelImage<3> field = pyramid.RetrieveLevel(level);
    for (unsigned n = 0; n < 3; n++) {
      const auto expected = itk::MultiResolutionPyramidImageFilter<Image, Image>::New();
      expected->SetInput(channels.GetNthChannel(n));
      expected->SetNumberOfLevels(3);
      expected->UpdateLargestPossibleRegion();
      const Image &image = *expected->GetOutput(level);
      // expectSame compares voxels by index only, so a shifted grid would go unnoticed without
      // this check.
      EXPECT_EQ(field.GetGrid().GetOrigin(), image.GetOrigin());
      expectSame(image, *field.GetNthChannel(n));
    }
  }
}

// The derivative along an axis of the grid, by central differences. At a border it is 0 for the
// fixed image and one-sided for the moving image. In the moving image, neighbours that came from
// outside the image are treated like a border.
static double derivative(const Image &image, itk::Index<3> index, unsigned axis, bool moving) {
  // The caller must skip voxels where the moving image itself is outsideValue, since the centre is
  // used unchecked.
  const double spacing = image.GetSpacing()[axis], centre = image.GetPixel(index);
  double value[2] = {};
  bool there[2];
  for (int side : {0, 1}) {
    itk::Index<3> neighbour = index;
    neighbour[axis] += side ? 1 : -1;
    there[side] = image.GetLargestPossibleRegion().IsInside(neighbour);
    if (there[side]) value[side] = image.GetPixel(neighbour);
    if (there[side] && value[side] == outsideValue) there[side] = false;
  }
  if (there[0] && there[1]) return (value[1] - value[0]) / (2 * spacing);
  if (moving && there[1]) return (value[1] - centre) / spacing;
  if (moving && there[0]) return (centre - value[0]) / spacing;
  return 0;
}

TEST(Fields, TheForceEqualsThatOfAPlainImplementation) {
  const int channels = 4;
  for (const double longestStep : {2.0, 0.0}) {
    const MultiChannelImage<3> fixed = makeChannels(channels, 0, 1),
                               moving = makeChannels(channels, 50, 1);
    const Field::Pointer field = makeNoise<Field>(50, 1);
    LabelESMDemonsRegistrationFunction<3> force;
    force.MaximumUpdateStepLength = longestStep;
    force.SetInputs(fixed, moving, makeNoise<Image>(99, 1).GetPointer());
    const Field::Pointer update = force.ComputeUpdate(*field);

    MultiChannelImage<3> warped;
    // This is the registration's own warping, which an earlier test compares with ITK. Only the
    // force is computed independently here.
    moving.WarpHistogramField(*field, warped);
    const auto fixedChannels = channelsOf(fixed), warpedChannels = channelsOf(warped);
    // The mean squared spacing times the squared step: 7.25 / 3 * 4 = 9.67 for a step of 2. For a
    // step of 0, the -1 drops the term from the steepness.
    const double normalizer = longestStep > 0 ? (1 + 2.25 + 4) * longestStep * longestStep / 3 : -1;
    double squares = 0;
    int counted = 0;
    for (itk::ImageRegionConstIteratorWithIndex<Field> voxel(update,
                                                             update->GetLargestPossibleRegion());
         !voxel.IsAtEnd(); ++voxel) {
      itk::Vector<float, 3> expected(0.f);
      // All channels are warped by the same field on the same grid, so the first one shows whether
      // the voxel came from outside. The expected update then stays 0.
      if (warpedChannels[0]->GetPixel(voxel.GetIndex()) != outsideValue) {
        vnl_matrix<double> tensor(3, 3, 0.0);
        vnl_vector<double> push(3, 0.0);
        double weighted = 0;
        for (int n = 0; n < channels; n++) {
          const Image &f = *fixedChannels[n], &m = *warpedChannels[n];
          const double difference =
              double(f.GetPixel(voxel.GetIndex())) - m.GetPixel(voxel.GetIndex());
          vnl_vector<double> gradient(3);
          // The gradients are added, not averaged, and the factor 2 in the update makes up for it.
          // With slopes of 1 and 1, a difference of 3 and no step limit, the push is 6 and the
          // tensor 4, so the step is 2 * 6 / 4 = 3, as for a mean slope of 1.
          for (unsigned a = 0; a < 3; a++)
            gradient[a] = derivative(f, voxel.GetIndex(), a, false) +
                          derivative(m, voxel.GetIndex(), a, true);
          // Turns the derivatives from the axes of the grid to physical axes, in which
          // displacements are given.
          gradient = f.GetDirection().GetVnlMatrix().as_ref() * gradient;
          tensor += outer_product(gradient, gradient) / double(channels);
          push += gradient * difference / double(channels);
          weighted += difference * difference / channels;
          // Unlike weighted, this is not divided by the number of channels, because the metric
          // sums over them.
          squares += difference * difference;
        }
        counted++;
        // Solving along the eigenvectors also works for a singular tensor. The sign of an
        // eigenvector is arbitrary, but it enters the product twice and cancels.
        const vnl_symmetric_eigensystem<double> axes(tensor);
        for (unsigned k = 0; k < 3; k++) {
          const vnl_vector<double> axis = axes.get_eigenvector(k);
          // The added term keeps the step along each axis below about sqrt(normalizer), which is
          // 3.1 for a longest step of 2.
          const double steepness =
              axes.get_eigenvalue(k) + (normalizer > 0 ? weighted / normalizer : 0);
          // An axis without any slope would lead to a division by almost 0, so it adds nothing.
          if (steepness <= 1e-9) continue;
          // Rounded after each addition, as in the program.
          for (unsigned a = 0; a < 3; a++)
            expected[a] = float(expected[a] + axis[a] * 2 * dot_product(axis, push) / steepness);
        }
      }
      ASSERT_EQ(voxel.Get(), expected) << voxel.GetIndex();
    }
    // Both kinds of voxels must occur, those inside the moving image and those from outside, or
    // one branch would go untested.
    EXPECT_GT(counted, 100);
    EXPECT_LT(counted, 9 * 8 * 7);
    EXPECT_NEAR(force.GetMetric(), squares / counted, 1e-9);
  }
}
