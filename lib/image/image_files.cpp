#include "lib/image/image_files.h"

#include <itkImageFileReader.h>
#include <itkImageFileWriter.h>
#include <itkMetaImageIO.h>
#include <itkNiftiImageIO.h>
#include <nifti1_io.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <map>
#include <set>

#include "lib/program/files.h"

namespace fs = std::filesystem;

// Most functions in this file work around a bug in ITK 5.2, which their comments describe.

namespace {

// ITK bug: it writes .hdr and .img as NIfTI pairs, which Analyze programs misread, and warns
// about every Analyze file that it reads.
class AnalyzeImageIO : public itk::NiftiImageIO {
 public:
  using Self = AnalyzeImageIO;
  using Pointer = itk::SmartPointer<Self>;
  itkFactorylessNewMacro(Self);

 protected:
  AnalyzeImageIO() { SetLegacyAnalyze75Mode(itk::NiftiImageIOEnums::Analyze75Flavor::AnalyzeITK4); }
  bool GetUseLegacyModeForTwoFileWriting() const override { return true; }
};

// The files of a pair may be compressed: a.hdr.gz and a.img.gz.
bool isPair(const fs::path &name) {
  const fs::path extension = (name.extension() == ".gz" ? name.stem() : name).extension();
  return extension == ".hdr" || extension == ".img";
}

// The header or the voxel file of a pair. Any other image has one name for both.
fs::path pairFile(fs::path name, const char *extension) {
  if (!isPair(name)) return name;
  if (name.extension() != ".gz") return name.replace_extension(extension);
  return name.replace_extension().replace_extension(extension) += ".gz";
}

// Bug in ITK's NIfTI library: if scan.nii and scan.nii.gz are in one folder, it reads the header
// of scan.nii.gz and the voxels of scan.nii. Pairs are mixed up in the same way. So the compressed
// image is read through a symbolic link in an otherwise empty folder.
std::string withoutNeighbour(const fs::path &name, std::optional<ScratchFolder> &folder) {
  const fs::path voxels = pairFile(name, ".img");
  if (voxels.extension() != ".gz" || !canOpen(voxels) ||
      access((voxels.parent_path() / voxels.stem()).c_str(), F_OK) != 0)
    return name;
  folder.emplace(temporaryFolder() + "/scan");
  for (const fs::path &file : std::set{voxels, pairFile(name, ".hdr")})
    fs::create_symlink(fs::absolute(file), folder->path() / file.filename());
  return folder->path() / name.filename();
}

// Returns the ITK object that reads or writes this file, or null if the format is unknown. Vectors
// are written as NIfTI pairs, because Analyze pairs cannot store them.
itk::ImageIOBase::Pointer chooseForm(const std::string &name, itk::IOFileModeEnum mode,
                                     unsigned components = 1) {
  const auto pair = AnalyzeImageIO::New();
  if (mode == itk::IOFileModeEnum::ReadMode ? pair->CanReadFile(name.c_str())
                                            : isPair(name) && components == 1)
    return pair.GetPointer();
  return itk::ImageIOFactory::CreateImageIO(name.c_str(), mode);
}

// ITK bug: when a MetaImage or NIfTI file is too short, or the disk is full, its readers and
// writers may print a message, but they report success. requireComplete() therefore compares the
// length of the file with the length that follows from the header.

// The entries of a MetaImage header, up to the last one, after which the voxels may begin.
struct MetaHeader {
  explicit MetaHeader(const fs::path &name) {
    std::ifstream file(name, std::ios::binary);
    for (std::string line; !entries.count("ElementDataFile") && std::getline(file, line);) {
      char key[64], value[4096];
      if (sscanf(line.c_str(), " %63[^ \t=:]%*[ \t=:]%4095[^\r]", key, value) == 2)
        entries[key] = value;
    }
    length = file.tellg();
  }
  long long number(const std::string &key) { return atoll(entries[key].c_str()); }
  bool begins(const std::string &key, const char *letters) {
    return entries.count(key) && strchr(letters, entries[key][0]);
  }

  std::map<std::string, std::string> entries;
  long long length;
};

// The file with the voxels, and the position in it where they end.
using VoxelsEnd = std::pair<fs::path, long long>;

VoxelsEnd endOfMetaImage(const fs::path &name, long long bytes) {
  MetaHeader header(name);
  if (!header.entries.count("ElementDataFile") || header.begins("BinaryData", "Ff0")) return {};
  if (header.begins("CompressedData", "Tt1")) bytes = header.number("CompressedDataSize");
  const std::string place = header.entries["ElementDataFile"];
  if (place == "LOCAL") return {name, header.length + bytes};
  return {name.parent_path() / place, std::max(0LL, header.number("HeaderSize")) + bytes};
}

// ITK bug: it does not check the number of dimensions in a MetaImage header. It crashes if that
// is 0, and tries to store billions of sizes if it is negative.
void requireDimensions(const std::string &name, const itk::ImageIOBase &form) {
  if (!dynamic_cast<const itk::MetaImageIO *>(&form)) return;
  const long long dimensions = MetaHeader(name).number("NDims");
  if (dimensions < 1 || dimensions > 10)
    itkGenericExceptionMacro(<< name << ": an image cannot have " << dimensions << " dimensions");
}

// Whether a file has at least `count` bytes, after decompression if it is compressed.
bool hasBytes(const fs::path &name, long long count) {
  znzFile file = znzopen(name.c_str(), "rb", nifti_is_gzfile(name.c_str()));
  char last;
  bool found = file && znzseek(file, count - 1, SEEK_SET) >= 0 && znzread(&last, 1, 1, file) == 1;
  znzclose(file);
  return found;
}

// Asks the NIfTI library where the voxels are: it knows how the files may be named and compressed.
VoxelsEnd endOfNifti(const std::string &name) {
  nifti_image *const image = nifti_image_read(name.c_str(), 0);
  if (!image) return {};
  char *const voxels = nifti_findimgname(image->iname, image->nifti_type);
  const VoxelsEnd end = {voxels ? voxels : "",
                         image->iname_offset + (long long)image->nvox * image->nbyper};
  free(voxels);
  nifti_image_free(image);
  return end;
}

// ITK bugs: it reads only the first of several volumes in a file, and reports success for sizes
// of 0 and for sizes whose product overflows.
void requireSizes(const std::string &name, const itk::ImageIOBase &form, unsigned dimensions) {
  for (unsigned d = dimensions; d < form.GetNumberOfDimensions(); d++)
    if (form.GetDimensions(d) > 1)
      itkGenericExceptionMacro(<< name << ": " << form.GetNumberOfDimensions()
                               << " dimensions instead of " << dimensions);
  size_t bytes = 8 * form.GetNumberOfComponents();
  bool fits = true;
  for (unsigned d = 0; d < form.GetNumberOfDimensions(); d++)
    fits = fits && !__builtin_mul_overflow(bytes, size_t(form.GetDimensions(d)), &bytes);
  if (!fits || bytes == 0) itkGenericExceptionMacro(<< name << ": invalid image size");
}

// Throws an exception if the file is too short for its voxels. Returns the path of the voxel file,
// or an empty path if it is unknown. ITK itself reports a missing input file.
fs::path requireComplete(const std::string &name, const itk::ImageIOBase &form,
                         bool isNew = false) {
  const auto [file, end] = dynamic_cast<const itk::MetaImageIO *>(&form)
                               ? endOfMetaImage(form.GetFileName(), form.GetImageSizeInBytes())
                           : dynamic_cast<const itk::NiftiImageIO *>(&form)
                               ? endOfNifti(form.GetFileName())
                               : VoxelsEnd();
  if ((isNew || fs::is_regular_file(file) || fs::is_directory(file)) && end > 0 &&
      !hasBytes(file, end))
    itkGenericExceptionMacro(<< name << ": the file is too short");
  return end > 0 ? file : "";
}

// Whether a new file contains these voxels. If the end of the voxels is known, only the length is
// checked. Throws an exception if the file cannot be read.
bool contains(const std::string &name, const void *voxels, size_t bytes) {
  const itk::ImageIOBase::Pointer form = readImageHeader(name);
  // ITK writes .nia files, which start with text, but cannot read them.
  if (form ? !requireComplete(name, *form, true).empty() : fs::file_size(name) > bytes) return true;
  if (!form || size_t(form->GetImageSizeInBytes()) != bytes) return false;
  std::vector<char> found(bytes);
  itk::ImageIORegion region(form->GetNumberOfDimensions());
  for (unsigned d = 0; d < region.GetImageDimension(); d++)
    region.SetSize(d, form->GetDimensions(d));
  form->SetIORegion(region);
  form->Read(found.data());
  return memcmp(found.data(), voxels, bytes) == 0;
}

// ITK bug: writers of other formats, too, may report success when the disk is full, or when the
// format cannot store such images. So every new file is checked. It still has a temporary name;
// `name` is the final one.
void requireWritten(const std::string &file, const std::string &name, const void *voxels,
                    size_t bytes) {
  try {
    if (contains(file, voxels, bytes)) return;
  } catch (const itk::ExceptionObject &) {
    // The message of this exception contains the temporary name, so another one is thrown below.
  }
  itkGenericExceptionMacro(<< name
                           << ": could not be written completely. Either the disk is full, or the "
                              "format does not support such images");
}

// Whether a name has two of the endings .hdr, .img and .nii, as in scan.img.nii.gz.
bool hasTwoEndings(const std::string &name) {
  const char *const ending = nifti_find_file_extension(name.c_str());
  return ending && nifti_find_file_extension(std::string(name.c_str(), ending).c_str());
}

std::string replaceAll(std::string text, const std::string &old, const std::string &replacement) {
  for (size_t at = 0; (at = text.find(old, at)) != text.npos; at += replacement.size())
    text.replace(at, old.size(), replacement);
  return text;
}

// ITK bug: .spr and .nia files contain the path of the folder they were written to, here a
// temporary one.
void forgetFolder(const std::string &name) {
  const fs::path extension = fs::path(name).extension();
  if (extension != ".spr" && extension != ".nia") return;
  const std::vector<char> bytes = readItems<char>(name);
  const std::string text =
      replaceAll({bytes.begin(), bytes.end()}, (fs::path(name).parent_path() / "").string(), "");
  OutputFile(name).write(text.data(), text.size());
}

// Vectors of bytes count as colours, because MetaImage files don't distinguish them.
bool isColoured(const itk::ImageIOBase &form) {
  return form.GetPixelType() == itk::IOPixelEnum::RGB ||
         form.GetPixelType() == itk::IOPixelEnum::RGBA ||
         form.GetComponentType() == itk::IOComponentEnum::UCHAR;
}

// ITK bug: it reads vectors even from images with another number of components, and invents their
// values. It also converts vectors to grey levels, as if they were colours.
template <class Image>
void requireComponents(const std::string &name, const itk::ImageIOBase &form) {
  using Pixel = typename Image::PixelType;
  const unsigned wanted = itk::NumericTraits<Pixel>::GetLength({});
  if (wanted > 0 && form.GetNumberOfComponents() != wanted && !(wanted == 1 && isColoured(form)))
    itkGenericExceptionMacro(<< name << ": " << form.GetNumberOfComponents()
                             << " components per voxel instead of " << wanted);
}

// The headers that this run has read, with their voxel files. No other image may overwrite these.
std::map<fs::path, fs::path> inputs;

}  // namespace

itk::ImageIOBase::Pointer readImageHeader(const std::string &name) {
  const itk::ImageIOBase::Pointer form = chooseForm(name, itk::IOFileModeEnum::ReadMode);
  // ITK bug: if only the voxel file of a pair exists, ITK's message does not mention the missing
  // header.
  if (!form && fs::exists(name) && !fs::exists(pairFile(name, ".hdr")))
    itkGenericExceptionMacro(<< name << ": there is no header " << pairFile(name, ".hdr").string());
  // ITK's NIfTI library adds an ending to a name without one, and then reads another file.
  if (dynamic_cast<const itk::NiftiImageIO *>(form.GetPointer()) && fs::is_regular_file(name) &&
      !nifti_find_file_extension(name.c_str()))
    itkGenericExceptionMacro(
        << name << ": image files need an ending, such as .img or .nii, see guide/files.md");
  if (form) {
    requireDimensions(name, *form);
    form->SetFileName(name);
    form->ReadImageInformation();
  }
  return form;
}

template <class Image>
typename Image::Pointer readImage(const std::string &name) {
  const auto reader = itk::ImageFileReader<Image>::New();
  std::optional<ScratchFolder> folder;
  const std::string file = withoutNeighbour(name, folder);
  reader->SetFileName(file);
  if (const itk::ImageIOBase::Pointer form = readImageHeader(file)) {
    requireSizes(name, *form, Image::ImageDimension);
    fs::path voxels = requireComplete(name, *form);
    // ITK does not say where the voxels of a .nhdr file are. Normally they are in a .raw file next
    // to it.
    if (fs::path(name).extension() == ".nhdr") voxels = fs::path(name).replace_extension(".raw");
#pragma omp critical
    inputs[fs::weakly_canonical(pairFile(name, ".hdr"))] = fs::weakly_canonical(voxels);
    requireComponents<Image>(name, *form);
    reader->SetImageIO(form);
  }
  reader->Update();
  const typename Image::Pointer image = reader->GetOutput();
  image->DisconnectPipeline();
  return image;
}

template <class Image>
void writeImageFile(const std::string &name, const Image &image, Voxels voxels) {
  auto writer = itk::ImageFileWriter<Image>::New();
  writer->SetInput(&image);
  writer->SetUseCompression(voxels == Voxels::compressed || fs::path(name).extension() == ".gz");
  writer->SetImageIO(
      chooseForm(name, itk::IOFileModeEnum::WriteMode, image.GetNumberOfComponentsPerPixel()));
  if (!writer->GetImageIO() || (fs::exists(name) && !fs::is_regular_file(name))) {
    // A pipe, a device, or a name that ITK refuses.
    writer->SetFileName(name);
    return writer->Update();
  }
  // ITK bug: it treats a % as a pattern for file names, and writes one file per slice.
  if (fs::path(name).extension() == ".mhd" && name.find('%') != name.npos)
    itkGenericExceptionMacro(<< name << ": ITK cannot write .mhd files with a % in their names");
  // Bug in ITK's NIfTI library: it writes another file than the one that ITK expects.
  if (hasTwoEndings(name))
    itkGenericExceptionMacro(<< name << ": ITK cannot write files with two endings; use only "
                             << nifti_find_file_extension(name.c_str()));
  // The files already have their final names in this folder, since headers name their voxel file.
  PartFolder part(name);
  writer->SetFileName(part.newFile());
  try {
    writer->Update();
  } catch (itk::ExceptionObject &error) {
    error.SetDescription(replaceAll(error.GetDescription(), part.newFile(), name));
    throw;
  }
  const size_t bytes = writer->GetImageIO()->GetImageSizeInBytes();
  writer = nullptr;  // ITK bug: some formats are only completed when the writer is destroyed
  requireWritten(part.newFile(), name, image.GetBufferPointer(), bytes);
  forgetFolder(part.newFile());
  std::map<fs::path, fs::path> others;
#pragma omp critical
  others = inputs;
  others.erase(fs::weakly_canonical(pairFile(name, ".hdr")));
  part.handOver(others);
}

// These templates are compiled only here, because each takes seconds. A new image type needs a line
// here.
#define READ(...) template __VA_ARGS__::Pointer readImage<__VA_ARGS__>(const std::string &)
#define WRITE(...) template void writeImageFile(const std::string &, const __VA_ARGS__ &, Voxels)

READ(itk::Image<float, 2>);
READ(itk::Image<float, 3>);
READ(itk::Image<double, 3>);
READ(itk::Image<itk::Vector<float, 2>, 2>);
READ(itk::Image<itk::Vector<float, 3>, 3>);
READ(itk::Image<itk::Vector<double, 3>, 3>);
READ(itk::VectorImage<double, 3>);

WRITE(itk::Image<unsigned char, 2>);
WRITE(itk::Image<float, 2>);
WRITE(itk::Image<unsigned char, 3>);
WRITE(itk::Image<short, 3>);
WRITE(itk::Image<int, 3>);
WRITE(itk::Image<float, 3>);
WRITE(itk::Image<double, 3>);
WRITE(itk::Image<itk::Vector<float, 2>, 2>);
WRITE(itk::Image<itk::Vector<float, 3>, 3>);
WRITE(itk::VectorImage<unsigned char, 3>);
WRITE(itk::VectorImage<short, 3>);
WRITE(itk::VectorImage<int, 3>);
WRITE(itk::VectorImage<float, 3>);
WRITE(itk::VectorImage<double, 3>);
