#pragma once

// For programs that want the same large blocks again and again: they stay with the program, since
// fresh ones from the system cost more than a pass over them.
void keepFreedMemory();
