// What happens in a program besides its own work: at the start, when it calls another program, when
// a signal arrives, and at the end.
//
// Start (program_start.cpp)
//   1. Before main: missing standard streams are opened, and handleSignals() installs the signal
//      handler. Signals that the caller ignores, as nohup does, stay ignored.
//   2. `--help` becomes a call without arguments that ends with status 0.
//   3. If a program calls letWaitingThreadsSleep() and has several threads, it is started again,
//      once, by execv. The process stays the same, but begins again at step 1.
//
// Calling another program (start_program.cpp)
//   1. A SignalsWait defers signals until step 4 is done.
//   2. Standard output is flushed, and the program is started. handOnTo() registers it, so that a
//      signal can stop it as well.
//   3. This thread waits for the program to end.
//   4. Finished files are moved into place, and half-written ones are removed.
//
// A signal arrives (leftovers.cpp)
//   - No thread has a SignalsWait: the handler removes all that removeAtEnd() has listed, and the
//     signal ends the program.
//   - Some thread has one: the handler only notes the signal and stops the called programs. No
//     further ones are started. When the last SignalsWait ends, the signal is raised again, and the
//     first case applies.
//   - SIGABRT is never deferred. SIGKILL cannot be handled: temporary files remain.
//
// End, by exit() or return from main
//   1. The destructors of static objects run. One of them removes what removeAtEnd() has listed.
//   2. Standard output is flushed. If that fails, the status is 1, unless nobody can read the
//      output any more.
//   3. The status is also 1 if a command has failed (hasFailed). After any failure the process ends
//      here, without the clean-up of the libraries.
#pragma once

#include <atomic>

// Set by --help: the usage text is printed without a complaint about missing arguments.
inline bool isHelpWanted = false;

// Set when a command of a CommandSequence has failed or was skipped. The program then ends with
// status 1.
inline std::atomic<bool> hasFailed{false};

// Set when a command of a CommandSequence has written all its files, but did not end with status 0.
// Unless something else fails, this program then ends with `doubtfulStatus`, which means that its
// own files are complete.
inline std::atomic<bool> isDoubtful{false};
constexpr int doubtfulStatus = 4;
