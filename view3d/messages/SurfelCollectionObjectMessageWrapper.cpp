#include "view3d/messages/SurfelCollectionObjectMessageWrapper.h"

#include "view3d/objects/SurfelCollectionObject.h"
#include "view3d/objects/SurfelMaterials.h"

const CbRTTI KvSurfelCollectionObjectMessageWrapper::RTTI{"KvSurfelCollectionObjectMessageWrapper",
                                                          {&KvSceneObjectMessageWrapper::RTTI}};

bool KvSurfelCollectionObjectMessageWrapper::Create(const KvNodePtr& father) const {
  return hasData<KvSurfelCollectionBase>() && create(father, [this](KvSceneGraph& graph) {
           auto object = std::make_unique<KvSurfelCollectionObject>(getNode());
           UseSurfelEffect(graph, *object, nullptr);
           return object;
         });
}
