# One folder, one target, one name: foundation/shapes is vnb::shapes, its tests are tests_shapes.
# Sources are found by themselves, so that a new file needs no entry here.

# vnb_library(shapes SHARED LINKS vnb::math): a library of the sources in this folder.
# What view3d stands on is shared like itself, so that a process has each of its single instances once.
function(vnb_library name)
  cmake_parse_arguments(arg "SHARED" "" "LINKS;PRIVATE_LINKS" ${ARGN})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp *.h)
  list(FILTER sources EXCLUDE REGEX "/main\\.cpp$")  # belongs to a program
  if(arg_SHARED)
    add_library(vnb_${name} SHARED ${sources})
  else()
    add_library(vnb_${name} STATIC ${sources})
  endif()
  add_library(vnb::${name} ALIAS vnb_${name})
  target_link_libraries(vnb_${name} PUBLIC ${arg_LINKS} PRIVATE ${arg_PRIVATE_LINKS} $<BUILD_INTERFACE:vnb_options>)
  target_include_directories(vnb_${name} PUBLIC $<BUILD_INTERFACE:${PROJECT_SOURCE_DIR}>)
  target_compile_features(vnb_${name} PUBLIC cxx_std_20)
endfunction()

# vnb_program(view_model SOURCES view_model.cpp LINKS vnb::view3d): a program in build/<preset>/bin.
function(vnb_program name)
  cmake_parse_arguments(arg "" "" "SOURCES;LINKS" ${ARGN})
  add_executable(${name} ${arg_SOURCES})
  target_link_libraries(${name} PRIVATE vnb_options ${arg_LINKS})
endfunction()

# vnb_add_test(shapes tests_shapes): a command that ctest runs.
function(vnb_add_test name)
  add_test(NAME ${name} COMMAND ${ARGN})
  set_tests_properties(${name} PROPERTIES TIMEOUT 600 ENVIRONMENT
    "LSAN_OPTIONS=suppressions=${PROJECT_SOURCE_DIR}/cmake/LeakSuppressions.txt:print_suppressions=0")
endfunction()

# vnb_tests(shapes LINKS vnb::shapes): the tests in this folder, or in its subfolder FOLDER, as one program.
# It gives itself a home of its own: tests/support/main.cpp.
function(vnb_tests name)
  cmake_parse_arguments(arg "" "FOLDER" "LINKS" ${ARGN})
  get_filename_component(folder "./${arg_FOLDER}" ABSOLUTE)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${folder}/*.cpp ${folder}/*.h)
  add_executable(tests_${name} ${sources})
  if(VNB_SANITIZE STREQUAL thread)
    target_sources(tests_${name} PRIVATE ${PROJECT_SOURCE_DIR}/tests/ThreadSanitizer.cpp)
  endif()
  target_link_libraries(tests_${name} PRIVATE vnb_options ${arg_LINKS} vnb::test_support vnb_test_main)
  vnb_add_test(${name} tests_${name})
endfunction()

# vnb_effects(view3d): the programs and technique files in this folder's glsl/ as resources of its library: ":/view3d/...".
function(vnb_effects name)
  file(GLOB effects CONFIGURE_DEPENDS glsl/*.effect glsl/*.glsl glsl/*.vert glsl/*.geom glsl/*.frag)
  qt_add_resources(vnb_${name} ${name}_effects PREFIX /${name} BASE glsl FILES ${effects})
endfunction()
