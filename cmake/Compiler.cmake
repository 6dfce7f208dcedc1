# Warnings, sanitizers, compiler cache and linker, for every target from this one place.
add_library(vnb_options INTERFACE)
target_compile_options(vnb_options INTERFACE
  -Wall -Wextra -Wpedantic -Wnon-virtual-dtor -Woverloaded-virtual -Wimplicit-fallthrough -Wcast-qual -Wno-missing-field-initializers
  $<$<BOOL:${VNB_WERROR}>:-Werror>)
target_compile_definitions(vnb_options INTERFACE QT_NO_KEYWORDS)  # "emit" is a function of oneTBB: write Q_EMIT
target_include_directories(vnb_options INTERFACE ${PROJECT_SOURCE_DIR})

if(VNB_SANITIZE)
  set(VNB_SANITIZERS -fsanitize=${VNB_SANITIZE})
  add_compile_options(${VNB_SANITIZERS} -fno-sanitize-recover=undefined -fno-omit-frame-pointer)
  add_link_options(${VNB_SANITIZERS})
endif()

# Fast enough for real meshes, with line numbers and checked containers for whoever develops.
set(CMAKE_CXX_FLAGS_DEBUG "-O1 -g1 -D_GLIBCXX_ASSERTIONS")
# Line numbers and the build id let the stack of a crash dump be resolved.
set(CMAKE_CXX_FLAGS_RELEASE "-O3 -g1 -DNDEBUG")
add_link_options(LINKER:--build-id)

find_program(VNB_CCACHE ccache)
if(VNB_CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER ${VNB_CCACHE})
endif()
find_program(VNB_MOLD mold)
if(VNB_MOLD)
  add_link_options(-fuse-ld=mold)
endif()
