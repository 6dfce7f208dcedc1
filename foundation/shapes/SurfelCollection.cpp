#include "foundation/shapes/SurfelCollection.h"

const CbRTTI KvSurfelCollectionBase::RTTI{"KvSurfelCollectionBase"};

KvSurfelCollectionBase::KvSurfelCollectionBase(std::initializer_list<ESurfelAttribute> attributes) {
  for (const ESurfelAttribute attribute : attributes) AddAttribute(attribute);
}
