# cmake --install build/release: for the user alone, without a password. The launcher, the task bar and "open with" of the
# file manager know the program then.
if(CMAKE_INSTALL_PREFIX_INITIALIZED_TO_DEFAULT)
  set(CMAKE_INSTALL_PREFIX $ENV{HOME}/.local CACHE PATH "Where the program is installed" FORCE)
endif()

# What the program loads late lies beside it.
get_property(programs GLOBAL PROPERTY late_programs)
install(TARGETS vantu ${programs} RUNTIME DESTINATION lib/vantu)
get_property(late GLOBAL PROPERTY late_libraries)
foreach(library ${late})
  get_property(folder TARGET ${library} PROPERTY late_folder)
  install(TARGETS ${library} LIBRARY DESTINATION lib/vantu/${folder})
endforeach()
install(FILES desktop/vantu.svg DESTINATION share/icons/hicolor/scalable/apps)
install(CODE [[
  file(MAKE_DIRECTORY $ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}/bin $ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}/share/applications)
  file(CREATE_LINK ../lib/vantu/vantu $ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}/bin/vantu SYMBOLIC)
]])
install(CODE "
  set(program \"\${CMAKE_INSTALL_PREFIX}/bin/vantu\")
  configure_file(${CMAKE_SOURCE_DIR}/desktop/vantu.desktop.in \$ENV{DESTDIR}\${CMAKE_INSTALL_PREFIX}/share/applications/vantu.desktop @ONLY)
  execute_process(COMMAND update-desktop-database \${CMAKE_INSTALL_PREFIX}/share/applications ERROR_QUIET)
")
