# VNBuilder under any prefix. All its paths are relative, so the installed tree may be moved.
# It needs VNS.ini beside it, which has no place among the commands: bin/ holds a link to the program.
set(program_folder ${CMAKE_INSTALL_LIBEXECDIR}/vnbuilder)
set(data_folder ${CMAKE_INSTALL_DATADIR}/vnbuilder)
set(staging ${PROJECT_BINARY_DIR}/install)

file(RELATIVE_PATH libraries /${program_folder} /${CMAKE_INSTALL_LIBDIR})
set_target_properties(VNBuilder PROPERTIES INSTALL_RPATH $ORIGIN/${libraries})
install(TARGETS VNBuilder DESTINATION ${program_folder})

file(RELATIVE_PATH data /${program_folder} /${data_folder})
file(WRITE ${staging}/VNS.ini "[VNS]\ndata=${data}\nservice=\n")
install(FILES ${staging}/VNS.ini DESTINATION ${program_folder})
install(DIRECTORY data/Baseplates data/ReferenceBlocks data/Examples data/Help DESTINATION ${data_folder})

file(RELATIVE_PATH program /${CMAKE_INSTALL_BINDIR} /${program_folder}/VNBuilder)
file(CREATE_LINK ${program} ${staging}/VNBuilder SYMBOLIC)
install(FILES ${staging}/VNBuilder DESTINATION ${CMAKE_INSTALL_BINDIR})

install(FILES data/vantrel-builder.desktop DESTINATION ${CMAKE_INSTALL_DATADIR}/applications)
install(FILES builder/reactivemfc/icons/16/Application.svg RENAME vantrel-builder.svg
  DESTINATION ${CMAKE_INSTALL_DATADIR}/icons/hicolor/scalable/apps)
