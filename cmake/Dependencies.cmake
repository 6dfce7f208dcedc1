# Everything comes from Debian; scripts/packages.txt lists the packages.
find_package(Qt6 6.4 REQUIRED COMPONENTS Core Gui Network Widgets)
find_package(PkgConfig REQUIRED)
find_package(ZLIB REQUIRED)
find_package(CURL REQUIRED)
find_package(TBB REQUIRED)
find_package(embree REQUIRED)  # 3 or 4
find_package(pugixml REQUIRED)
pkg_check_modules(epoxy REQUIRED IMPORTED_TARGET epoxy)
pkg_check_modules(bullet REQUIRED IMPORTED_TARGET bullet)
pkg_check_modules(spnav REQUIRED spnav)
pkg_check_modules(xxhash REQUIRED libxxhash)  # its header alone

find_library(VNB_ZINT zint REQUIRED)
add_library(zint INTERFACE)
target_link_libraries(zint INTERFACE ${VNB_ZINT})

if(NOT VNB_LIBRARY_ONLY)
  find_package(Qt6 6.4 REQUIRED COMPONENTS Svg Test)
  find_package(nlohmann_json REQUIRED)
  find_package(GTest REQUIRED)
  find_package(benchmark REQUIRED)
endif()
