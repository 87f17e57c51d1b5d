// Learns the typical shapes of a surface from samples, and corrects surfaces with them.
#include <iostream>

#include "lib/numeric/alignment.h"
#include "lib/numeric/vector_geometry.h"
#include "lib/program/command_line.h"
#include "surface-models/shape_training.h"
#include "surface-models/surface.h"

namespace {

const char usage[] =
    R"(USAGE: shape-mode-trainer
	 -h <int>               : maximum number of neighbours per vertex in the mesh files; default: 9
	 -n <int>               : align this many samples with MDL.ver.norm.nbr by affine maps and overwrite their files; also write their mean to average.sample
	 -t <int,float>         : learn the shapes of this many samples and write them to TraningResults.3D; the second number is the weight of every part other than the one with 2399 vertices, default: 1
	 -c                     : correct a surface with the shapes learnt; the program asks for the file name and writes NAME.Corrected
	 -p <int>               : test: correct this many samples without writing them
	 -e <float>             : test: vary the learnt shapes by up to this value; writes nothing
The samples must be named sample.ver.norm.nbr0, sample.ver.norm.nbr1 ...
Align them (-n) before you learn their shapes (-t).
-n and -c don't update the normals.
)";

struct Settings {
  int max_nbr = 9, SampleNum = 120;
  float ParticularWeig = 1, levelBound = 0;
};

std::string sampleFile(int i) {
  return "sample.ver.norm.nbr" + std::to_string(i);
}

// Later steps pair vertex v of a sample with vertex v of the model, so the counts must match; a
// difference ends the program.
MeshVertices readSample(int i, int vertices, const Settings &settings) {
  MeshVertices sample = readMeshVertices(sampleFile(i), settings.max_nbr);
  if (sample.count() != vertices)
    fail("%s: has %d vertices, but the model has %d", sampleFile(i).c_str(), sample.count(),
         vertices);
  return sample;
}

void NormalizingAllSamples(const Settings &settings) {
  const int n = settings.SampleNum;
  printf("This program will normalize %d object stored in sample.ver.nbr.\n", n);
  printf(" model file name: %s\n", modelVertexFile);
  const MeshVertices model = readMeshVertices(modelVertexFile, settings.max_nbr);
  printf("face file name of sample:  %s\n", modelFaceFile);
  const Faces faces = readFaces(modelFaceFile, model);
  printf("current_ver=%d\ncurrent_faces=%d\n", model.count(), int(faces.size()));

  std::vector<MeshVertices> samples;
  // All samples are read before the first is overwritten, so one with a wrong vertex count ends
  // the program while the files are still unchanged.
  for (int i = 0; i < n; i++) samples.push_back(readSample(i, model.count(), settings));
  std::vector<Fvector3d> mean(model.count());
  for (int i = 0; i < n; i++) {
    printf("i=%d\n\n %dth object, file name %s\n", i, i, sampleFile(i).c_str());
    std::vector<Fvector3d> &positions = samples[i].positions;
    // Changes the positions inside samples[i], so both the mean and the file written below get the
    // aligned points.
    alignPoints(model.positions.data(), positions.data(), model.count());
    for (int v = 0; v < model.count(); v++) mean[v] = mean[v] + positions[v] / float(n);
    writeMeshVertices(sampleFile(i), samples[i]);
  }
  // The last sample only carries the mean into average.sample. Its own file is already written, so
  // its positions are no longer needed.
  samples.back().positions = mean;
  writeMeshVertices("average.sample", samples.back());
}

void train(const Settings &settings) {
  const int n = settings.SampleNum;
  if (n < 3) fail("option -t: %d samples are too few; at least 3 are needed", n);
  printf("\n\nTraining procedure: %d samples used!\nfile name: %s\n", n, modelVertexFile);
  const MeshVertices model = readMeshVertices(modelVertexFile, settings.max_nbr);
  printf("\n\nGet the structure of the model!\n");
  const MeshParts parts = LabelRegionsInModel(model.neighbours);
  printf("PntNUMx3=%d\n", 3 * model.count());
  for (const char *matrix : {"sample", "Delt", "Ctemp", "EigenTEMP", "Eigen"})
    printf("pass: %s\n", matrix);
  printf("%f\n", settings.ParticularWeig);

  constexpr int Ventricle_Vertices_Size = 2399;
  std::vector<float> weights;
  // Gives each vertex a weight by the size of its part. With -t 40,0.5 a vertex in a part with
  // 2399 vertices gets 1 and any other vertex gets 0.5.
  for (int size : parts.VerNumInTheSameRegionOfCurrentVer)
    weights.push_back(size == Ventricle_Vertices_Size ? 1 : settings.ParticularWeig);
  std::vector<Shape> samples;
  // Index of the last sample whose mean position is 1 or more away from that of the model, or -1
  // if there is none. Later finds replace earlier ones, so there is one warning at most, and
  // training goes on after it.
  int unaligned = -1;
  for (int j = 0; j < n; j++) {
    printf(" the %dth file name: %s\n", j, sampleFile(j).c_str());
    samples.push_back(readSample(j, model.count(), settings).positions);
    // Alignment makes the mean positions equal.
    if (Fvector3dmag(meanPosition(samples.back()) - meanPosition(model.positions)) >= 1)
      unaligned = j;
  }
  if (unaligned >= 0)
    warn("%s: not aligned with %s; align all samples with -n first", sampleFile(unaligned).c_str(),
         modelVertexFile);
  Training_3D_BasedOnEigenVector_ImprovedAgain(samples, weights).write(shapeModelFile);
  puts("Statistical information saved!");
}

// Ends the program if the shape model could not be read.
void requireShapes(bool found) {
  if (!found) fail("%s: train a shape model first, with option -t", shapeModelFile);
}

void CorrectInputSurfaceByStatistics(const Settings &settings) {
  puts("Input file name like *.ver.norm.nbr*:");
  std::string name;
  if (!(std::cin >> name)) fail("standard input: no file name was given");
  printf("file name: %s\n", name.c_str());
  MeshVertices mesh = readMeshVertices(name, settings.max_nbr);
  printf("current_ver=%d\n", mesh.count());
  // Corrects the positions inside mesh, so its other data are written as they were read. If there
  // is no shape model, the program ends here, before it writes a file.
  requireShapes(StatisticalMapping(mesh.positions, {settings.max_nbr, 1}));
  name += ".Corrected";
  puts(name.c_str());
  writeMeshVertices(name, mesh);
}

// Runs the same correction as -c on each sample, but drops the corrected positions, so the sample
// files stay as they are.
void TestingStatisticsPerformace(const Settings &settings) {
  printf("\n\n\nTest performance: %d samples used!\n", settings.SampleNum);
  printf("model file name: %s\n", sampleFile(0).c_str());
  for (int i = 0; i < settings.SampleNum; i++) {
    printf(" the %dth file name: %s\n", i, sampleFile(i).c_str());
    std::vector<Fvector3d> positions = readMeshVertices(sampleFile(i), settings.max_nbr).positions;
    requireShapes(StatisticalMapping(positions, {settings.max_nbr, 1}));
  }
}

// Takes the rows of model.B in turn, adds one level to all values of the row and corrects the
// model surface with the result, while the other rows keep their learnt values.
void TestingOnIncreasingParametersForSelectedEigenvectorsBYT1andT2andT3(const Settings &settings) {
  printf("model file name: %s\n", modelVertexFile);
  const std::vector<Fvector3d> positions =
      readMeshVertices(modelVertexFile, settings.max_nbr).positions;
  const int n = int(positions.size());
  printf("current_ver=%d\n", n);
  ShapeModel model(n);
  requireShapes(Open_TrainingResults(shapeModelFile, model));
  puts("Beginning...");
  for (int q = 0; q < model.B.rows; q++) {
    printf("num=%d\n", q);
    const std::vector<double> mode(model.B[q], model.B[q] + model.B.cols);
    // With -e 1 the levels go from -1 in steps of 0.1 up to but not including 1, so there are
    // about 20. With a bound of 0 or less no level is run.
    for (float level = -settings.levelBound; level < settings.levelBound;
         level += settings.levelBound / 10.0) {
      printf("level=%f\n", level);
      // Starts from the saved row each time; adding to model.B[q] itself would sum up the levels.
      for (int k = 0; k < model.B.cols; k++) model.B[q][k] = mode[k] + level;
      // A fresh copy for each level, so that no correction builds on the one before.
      std::vector<Fvector3d> changed = positions;
      Correct_3DsurfacebyT1T2T3(changed.data(), n, model, 1);
    }
    // Puts the learnt values back, so that the next row is tested alone.
    std::copy(mode.begin(), mode.end(), model.B[q]);
  }
}

}  // namespace

int main(int argc, char **argv) {
  if (argc < 2) showUsage(usage);
  Settings settings;
  void (*mode)(const Settings &) = nullptr;
  // Wraps an option so that reading it also selects the function that main runs. Repeating the
  // same option gives no warning; a different one replaces the earlier choice.
  const auto choosing = [&](Option option, void (*chosen)(const Settings &)) {
    return followedBy(std::move(option), [&mode, chosen] {
      if (mode && mode != chosen)
        warn(
            "only the last of the options -n, -t, -c, -p and -e takes effect; use separate runs, "
            "-n first");
      mode = chosen;
    });
  };
  // The options -n, -t and -p share SampleNum, so the last number read counts. The chosen function
  // runs only after all options are read, so -h may come before or after it.
  readCommandLine(
      argc, argv, 0, usage,
      {{'h', &settings.max_nbr},
       choosing({'n', &settings.SampleNum, 1}, NormalizingAllSamples),
       followedBy(
           choosing(partialOption('t', &settings.SampleNum, &settings.ParticularWeig), train),
           [&] { requirePositive('t', settings.ParticularWeig); }),
       choosing({'p', &settings.SampleNum, 1}, TestingStatisticsPerformace),
       choosing({'c', [] {}}, CorrectInputSurfaceByStatistics),
       choosing({'e', &settings.levelBound},
                TestingOnIncreasingParametersForSelectedEigenvectorsBYT1andT2andT3)});
  printf("SampleNum=%d max_nbr=%d\n\n", settings.SampleNum, settings.max_nbr);
  // With -h alone no function is chosen, and the call below must not go through a null pointer.
  if (!mode) fail("one of the options -n, -t, -c, -p and -e is required");
  mode(settings);
  return 0;
}
