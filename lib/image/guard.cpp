/*
 * Turns exceptions into readable messages, and ends the program with the status that the caller
 * chose.
 */
#include "lib/image/guard.h"

#include <itkMacro.h>
#include <unistd.h>

#include <cstdlib>
#include <new>
#include <sstream>

static std::string describe(const std::exception &error, bool withPlace) {
  if (dynamic_cast<const std::bad_alloc *>(&error)) return "Not enough memory.";
  const auto *thrown = dynamic_cast<const itk::ExceptionObject *>(&error);
  if (!thrown) return error.what();
  // The description alone leaves out the source file and line, which the stream operator below
  // prints too.
  if (!withPlace) return thrown->GetDescription();
  std::ostringstream text;
  text << *thrown;
  return text.str();
}

void printError(const std::exception &error) {
  fprintf(stderr, "%s\n", describe(error, false).c_str());
}

void complain(const Complaint &complaint, const std::exception &error) {
  // Flushed first, so that earlier output precedes the message if both streams go to the same
  // place.
  fflush(stdout);
  if (*complaint.heading) fprintf(complaint.stream, "%s\n", complaint.heading);
  fprintf(complaint.stream, "%s\n", describe(error, complaint.withPlace).c_str());
  // If standard output is redirected to a log, users must still see the error.
  if (complaint.stream == stdout && !isatty(STDOUT_FILENO)) printError(error);
  exit(complaint.status);
}
