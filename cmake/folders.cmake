# folder_library(NAME FOLDER DEPENDENCY...): the library of one folder, and the tests of the folder of the same name.
#
# src/core/notes/*.cpp      the library "notes"
# tests/core/notes/*Test.cpp  one Qt Test program each, run by ctest where `runs_tests` is set
# tests/core/notes/*Slow.cpp  the same, for the release build (label "slow")
# bench/core/notes/*.cpp    one benchmark program each, built on request (target "benchmarks")
add_custom_target(benchmarks)

# In seconds, for tests that hang: on a busy machine, those that don't may take five times as long as else.
set(test_patience 900)

function(folder_library name folder)
  file(GLOB sources CONFIGURE_DEPENDS ${folder}/*.cpp ${folder}/*.h ${folder}/*.qrc ${folder}/sections/*.cpp ${folder}/sweeps/*.cpp)
  if(sources MATCHES "\\.cpp")
    add_library(${name} STATIC ${sources})
    target_include_directories(${name} PUBLIC ${CMAKE_SOURCE_DIR}/src)
    target_link_libraries(${name} PUBLIC ${ARGN})
    use_compiled_headers(${name} ${folder})
    # Moc only watches the files of its last run: let it look again when a file may have been added.
    file(REMOVE ${CMAKE_BINARY_DIR}/${name}_autogen/timestamp)
  else()
    add_library(${name} INTERFACE)
    target_include_directories(${name} INTERFACE ${CMAKE_SOURCE_DIR}/src)
    target_link_libraries(${name} INTERFACE ${ARGN})
  endif()

  string(REGEX REPLACE "^src/" "" place ${folder})
  file(GLOB tests CONFIGURE_DEPENDS tests/${place}/*Test.cpp tests/${place}/*Slow.cpp)
  foreach(test ${tests})
    folder_test(${name} ${test})
    get_filename_component(program ${test} NAME_WE)
    use_compiled_headers(${program} ${folder})
  endforeach()

  file(GLOB benches CONFIGURE_DEPENDS bench/${place}/*.cpp)
  foreach(bench ${benches})
    get_filename_component(program ${bench} NAME_WE)
    add_executable(${program} EXCLUDE_FROM_ALL ${bench})
    target_include_directories(${program} PRIVATE ${CMAKE_SOURCE_DIR})
    target_link_libraries(${program} PRIVATE ${name} Qt6::Test)
    add_dependencies(benchmarks ${program})
  endforeach()
endfunction()

function(folder_test library source)
  get_filename_component(program ${source} NAME_WE)
  add_executable(${program} ${source})
  target_include_directories(${program} PRIVATE ${CMAKE_SOURCE_DIR} ${CMAKE_SOURCE_DIR}/tests/qt)
  target_link_libraries(${program} PRIVATE ${library} Qt6::Test)
  # What takes long counts on the speed of the release build.
  if(program MATCHES "Slow$" AND VANTU_SANITIZE)
    set(runs_tests OFF)
  elseif(program MATCHES "Slow$")
    set(runs_tests ON)
  endif()
  if(NOT runs_tests)
    set_target_properties(${program} PROPERTIES EXCLUDE_FROM_ALL ON)
    return()
  endif()
  add_test(NAME ${program} COMMAND ${program})
  # Tests never see the user's settings and caches, nor need a display.
  set_tests_properties(${program} PROPERTIES TIMEOUT ${test_patience} ENVIRONMENT
    "QT_QPA_PLATFORM=offscreen;HOME=${CMAKE_BINARY_DIR}/home/${program};XDG_CONFIG_HOME=${CMAKE_BINARY_DIR}/home/${program}/config;XDG_CACHE_HOME=${CMAKE_BINARY_DIR}/home/${program}/cache;XDG_DATA_HOME=${CMAKE_BINARY_DIR}/home/${program}/data;XDG_STATE_HOME=${CMAKE_BINARY_DIR}/home/${program}/state;ASAN_OPTIONS=detect_leaks=0;UBSAN_OPTIONS=print_stacktrace=1")
  if(program MATCHES "Slow$")
    set_tests_properties(${program} PROPERTIES LABELS slow)
  endif()
endfunction()

# late_library(USER FILE SOURCE DEPENDENCY...): what the library USER loads when it first needs it, from beside the program.
function(late_library user file source)
  get_filename_component(name ${file} NAME)
  get_filename_component(folder ${file} DIRECTORY)
  add_library(${name} MODULE ${source})
  set_target_properties(${name} PROPERTIES PREFIX "" LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/${folder} late_folder "${folder}")
  set_property(GLOBAL APPEND PROPERTY late_libraries ${name})
  target_include_directories(${name} PRIVATE ${CMAKE_SOURCE_DIR}/src)
  target_link_libraries(${name} PRIVATE ${ARGN})
  add_dependencies(${user} ${name})
endfunction()

# late_program(USER NAME SOURCE DEPENDENCY...): what the library USER starts as a program of its own, from beside this one.
function(late_program user name source)
  add_executable(${name} ${source})
  set_property(GLOBAL APPEND PROPERTY late_programs ${name})
  target_include_directories(${name} PRIVATE ${CMAKE_SOURCE_DIR}/src)
  target_link_libraries(${name} PRIVATE ${ARGN})
  add_dependencies(${user} ${name})
endfunction()
