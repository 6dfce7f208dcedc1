#include "phong.frag"
