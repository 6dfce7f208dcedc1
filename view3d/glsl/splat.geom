#include "surfel.geom"
