include(CMakeFindDependencyMacro)
find_dependency(Qt6 6.4 COMPONENTS Core Gui Widgets)
find_dependency(TBB)
include(${CMAKE_CURRENT_LIST_DIR}/Kv3DViewTargets.cmake)
