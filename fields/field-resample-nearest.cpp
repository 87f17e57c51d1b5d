#include "fields/field_resample.h"

int main(int argc, char **argv) {
  return resampleOntoField(argc, argv, 0);
}
