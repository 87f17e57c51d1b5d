// Registers a segmented subject volume to a segmented model volume. Also writes histograms of the
// tissue mixtures around the subject's tissue boundaries.
#include "registration/tissue-pair/tissue_pair.h"

struct Trial final : RasterSearch<TissuePair> {
  Trial() {
    files +=
        "\n\tThe histograms hist_GMCSFBG.img, hist_WMVN.img and hist_WMGM.img have 64 x 64 x 64 "
        "bytes. They count the subject's boundary voxels, up to 255 per entry. The indices of an "
        "entry, divided by 77, are fractions of the voxel's neighbourhood, up to 0.82: slice for "
        "all but white matter, row for ventricles, column for CSF and background.";
    files += standardIsBetter;
  }
  Volume<ImgAttribute> describe(const Volume<unsigned char> &labels, Role role) override {
    auto attributes = computeAttributes(labels);
    puts("histogram ...\nhistogram ...");
    writeHistogram("hist_GMCSFBG.img", attributes, tissue::greyNextToFluid);
    writeHistogram("hist_WMVN.img", attributes, tissue::whiteNextToVentricle);
    writeHistogram("hist_WMGM.img", attributes, tissue::whiteNextToGrey);
    puts("histogram ...");
    WriteImgAttribute(filePrefix(role), attributes);
    return attributes;
  }

 private:
  // Writes the joint histogram of Geom, VNvlm and CSFBG, with 64 bins along each axis, for one kind
  // of boundary voxel. Counts are capped at 255. The subject's histograms replace those of the
  // model, which is described first.
  void writeHistogram(const char *path, const Volume<ImgAttribute> &attributes,
                      tissue::Edge edge) const {
    const Margins margins = marginsOf(ballRadius(tissueBallRadius), {1, 1, 1.5});
    Volume<unsigned char> counts(64, 64, 64);
    for (int k = margins.slices; k < attributes.slices() - margins.slices; k++)
      for (int i = margins.inSlice; i < attributes.rows() - margins.inSlice; i++)
        for (int j = margins.inSlice; j < attributes.columns() - margins.inSlice; j++) {
          const ImgAttribute &a = attributes[k][i][j];
          if (a.Edge != edge) continue;
          unsigned char &count = counts[a.Geom / 4][a.VNvlm / 4][a.CSFBG / 4];
          if (count < 255) count++;
        }
    WriteImg(path, counts);
  }
};

int main(int argc, char **argv) {
  PairRegistration<Trial>().run(argc, argv);
}
