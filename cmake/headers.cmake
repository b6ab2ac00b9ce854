# Most of the time that a source file takes to compile goes into the headers of Qt and the standard library. They are
# compiled once, in two sets: with and without windows. Sources still include what they use.

# Two checkouts compile alike only without the paths that Qt adds for tests, which nothing here reads.
get_target_property(definitions Qt6::Test INTERFACE_COMPILE_DEFINITIONS)
list(FILTER definitions EXCLUDE REGEX "QT_TESTCASE_")
set_target_properties(Qt6::Test PROPERTIES INTERFACE_COMPILE_DEFINITIONS "${definitions}")

set(standard_headers <algorithm> <array> <chrono> <cmath> <functional> <memory> <optional> <utility> <vector>)
set(core_headers ${standard_headers} <QDateTime> <QDir> <QFile> <QFileInfo> <QHash> <QJsonArray> <QJsonObject> <QList> <QMap>
  <QObject> <QSet> <QString> <QStringList> <QTemporaryDir> <QTest> <QTimer>)

function(headers_library name)
  cmake_parse_arguments(PARSE_ARGV 1 given "" "" "LIBRARIES;HEADERS")
  file(WRITE ${CMAKE_BINARY_DIR}/${name}.cpp.new "")
  file(COPY_FILE ${CMAKE_BINARY_DIR}/${name}.cpp.new ${CMAKE_BINARY_DIR}/${name}.cpp ONLY_IF_DIFFERENT)
  add_library(${name} OBJECT ${CMAKE_BINARY_DIR}/${name}.cpp)
  set_target_properties(${name} PROPERTIES AUTOMOC OFF)
  target_link_libraries(${name} PRIVATE ${given_LIBRARIES})
  # Not linked: its definition would be missing where no test is compiled.
  target_include_directories(${name} SYSTEM PRIVATE $<TARGET_PROPERTY:Qt6::Test,INTERFACE_INCLUDE_DIRECTORIES>)
  target_precompile_headers(${name} PRIVATE ${given_HEADERS})
endfunction()

headers_library(core-headers LIBRARIES Qt6::Network HEADERS ${core_headers})
headers_library(window-headers LIBRARIES Qt6::Widgets Qt6::Network
  HEADERS ${core_headers} <QApplication> <QKeyEvent> <QMenu> <QMouseEvent> <QPainter> <QScrollBar> <QWidget>)

function(use_compiled_headers target folder)
  if(folder MATCHES "^src/(base|core)")
    target_precompile_headers(${target} REUSE_FROM core-headers)
  else()
    target_precompile_headers(${target} REUSE_FROM window-headers)
  endif()
endfunction()
