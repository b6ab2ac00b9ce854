# wayland_library(NAME PROTOCOL...): the words of these protocols, for what Qt doesn't say to a Wayland desktop.
function(wayland_library name)
  find_program(WAYLAND_SCANNER wayland-scanner REQUIRED)
  set(folder ${CMAKE_BINARY_DIR}/wayland)
  foreach(protocol ${ARGN})
    file(GLOB_RECURSE description ${CMAKE_SOURCE_DIR}/cmake/${protocol}.xml /usr/share/wayland-protocols/${protocol}.xml /usr/share/plasma-wayland-protocols/${protocol}.xml)
    if(NOT description)
      message(FATAL_ERROR "The Wayland protocol ${protocol} is missing: packages.txt names its package.")
    endif()
    add_custom_command(OUTPUT ${folder}/${protocol}.c ${folder}/${protocol}.h DEPENDS ${description} VERBATIM
      COMMAND ${WAYLAND_SCANNER} private-code ${description} ${folder}/${protocol}.c
      COMMAND ${WAYLAND_SCANNER} client-header ${description} ${folder}/${protocol}.h)
    list(APPEND sources ${folder}/${protocol}.c ${folder}/${protocol}.h)
  endforeach()
  file(MAKE_DIRECTORY ${folder})
  add_library(${name} STATIC ${sources})
  set_target_properties(${name} PROPERTIES AUTOMOC OFF AUTORCC OFF COMPILE_OPTIONS "") # which are for C++
  target_include_directories(${name} INTERFACE ${folder})
  target_link_libraries(${name} PUBLIC wayland-client)
endfunction()
