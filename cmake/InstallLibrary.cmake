# Kv3DView for other projects: find_package(Kv3DView), then Kv3DView::Kv3DView; for a window Kv3DView::Interaction.
include(CMakePackageConfigHelpers)
include(GNUInstallDirs)

set(header_folder ${CMAKE_INSTALL_INCLUDEDIR}/Kv3DView)
set(package_folder ${CMAKE_INSTALL_LIBDIR}/cmake/Kv3DView)

# The same name serves a project that finds the package and one that takes this folder in with add_subdirectory.
function(vnb_export name public_name)
  add_library(Kv3DView::${public_name} ALIAS vnb_${name})
  set_target_properties(vnb_${name} PROPERTIES
    EXPORT_NAME ${public_name} VERSION ${PROJECT_VERSION} SOVERSION ${PROJECT_VERSION_MAJOR} INSTALL_RPATH $ORIGIN)
  install(TARGETS vnb_${name} EXPORT Kv3DView INCLUDES DESTINATION ${header_folder})
endfunction()

vnb_export(base Base)
vnb_export(math Math)
vnb_export(shapes Shapes)
vnb_export(modelfiles ModelFiles)
vnb_export(physics Physics)
vnb_export(graphics Graphics)
vnb_export(view3d Kv3DView)
vnb_export(interaction Interaction)
install(DIRECTORY foundation view3d interaction DESTINATION ${header_folder}
  FILES_MATCHING PATTERN *.h PATTERN glsl EXCLUDE)

install(EXPORT Kv3DView NAMESPACE Kv3DView:: FILE Kv3DViewTargets.cmake DESTINATION ${package_folder})
write_basic_package_version_file(Kv3DViewConfigVersion.cmake COMPATIBILITY SameMajorVersion)
install(FILES cmake/Kv3DViewConfig.cmake ${PROJECT_BINARY_DIR}/Kv3DViewConfigVersion.cmake DESTINATION ${package_folder})
