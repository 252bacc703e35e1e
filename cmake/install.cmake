# cmake --install build/release [--prefix FOLDER]
#
# The program looks beside itself for all that it reads, so it gets a folder of its own; bin/ holds a link to it.
include(GNUInstallDirs)
set(folder ${CMAKE_INSTALL_LIBDIR}/tavolin)
set(binaries tavolin tavolin_code bristlon ostro riplib nxcore mvxtheme platform)
set_target_properties(${binaries} PROPERTIES INSTALL_RPATH $ORIGIN)
install(TARGETS ${binaries} DESTINATION ${folder})
install(DIRECTORY ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/Resources DESTINATION ${folder})
install(FILES content/ostro/Message.policy DESTINATION ${folder})

file(RELATIVE_PATH program ${CMAKE_INSTALL_FULL_BINDIR} ${CMAKE_INSTALL_FULL_LIBDIR}/tavolin/tavolin)
file(MAKE_DIRECTORY ${PROJECT_BINARY_DIR}/link)
file(CREATE_LINK ${program} ${PROJECT_BINARY_DIR}/link/tavolin SYMBOLIC)
install(FILES ${PROJECT_BINARY_DIR}/link/tavolin DESTINATION ${CMAKE_INSTALL_BINDIR})

set(data ${CMAKE_INSTALL_DATADIR})
install(FILES cmake/desktop/tavolin.desktop DESTINATION ${data}/applications)
install(FILES cmake/desktop/tavolin.xml DESTINATION ${data}/mime/packages)
install(FILES content/app/files/EN/Resources.dll/AppIcon.svg DESTINATION ${data}/icons/hicolor/scalable/apps
        RENAME tavolin.svg)
install(CODE "
  # its list of installed files: of an administrator, nobody else could write it again
  file(REMOVE \"${PROJECT_BINARY_DIR}/install_manifest.txt\")
  if(NOT DEFINED ENV{DESTDIR}) # packages leave this to the system that they come to
    execute_process(COMMAND update-mime-database \${CMAKE_INSTALL_PREFIX}/${data}/mime ERROR_QUIET)
    execute_process(COMMAND update-desktop-database \${CMAKE_INSTALL_PREFIX}/${data}/applications ERROR_QUIET)
  endif()")
