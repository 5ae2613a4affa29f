# What every part of the build shares.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_AUTOMOC ON)
set(CMAKE_AUTOGEN_ORIGIN_DEPENDS OFF)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)

set(CMAKE_CXX_FLAGS_CHECK "-O1 -g1 -fno-omit-frame-pointer -fsanitize=address,undefined -fno-sanitize-recover=undefined")
# Elsewhere a new compiler's warning would stop an installation. Newer libraries deprecate what Debian 12 needs.
string(APPEND CMAKE_CXX_FLAGS_CHECK " -Werror -Wno-error=deprecated-declarations -DQT_FORCE_ASSERTS -D_GLIBCXX_ASSERTIONS")
set(CMAKE_C_FLAGS_CHECK ${CMAKE_CXX_FLAGS_CHECK})
set(CMAKE_CXX_FLAGS_QUICK "-O0") # a third of the compile time of the others
set(CMAKE_C_FLAGS_QUICK ${CMAKE_CXX_FLAGS_QUICK})
find_program(MOLD mold)
if(MOLD)
  set(CMAKE_EXE_LINKER_FLAGS_QUICK "-fuse-ld=mold")
endif()
set(CMAKE_EXE_LINKER_FLAGS_CHECK "-fsanitize=address,undefined")
set(CMAKE_SHARED_LINKER_FLAGS_CHECK "-fsanitize=address,undefined")

if(MSVC)
  add_compile_options(/W4 /utf-8)
else()
  add_compile_options(-Wall -Wextra $<$<COMPILE_LANG_AND_ID:CXX,GNU>:-Wno-dangling-reference>) # false alarms of GCC 13 and 14
endif()
# A text literal becomes a QString where its reader can see it, and bytes never turn into text by themselves.
add_compile_definitions(QT_NO_CAST_FROM_BYTEARRAY QT_NO_FOREACH)

find_program(CCACHE ccache)
if(CCACHE)
  # Build folders side by side share what they compile.
  set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_COMMAND} -E env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 ${CCACHE})
endif()

# The folders of this checkout stand in a header of their own: what doesn't include it is compiled once for all checkouts.
file(CONFIGURE OUTPUT folders/folders.h CONTENT
  "#define SOURCE_FOLDER \"${CMAKE_SOURCE_DIR}\"\n#define BUILD_FOLDER \"${CMAKE_BINARY_DIR}\"\n")

# lumivarta_library(store USES platform host formats [WITH PkgConfig::libzip])
# A part of the system: every source in the folder, and its own include folder, which only the parts that use it see.
# So a layer can include what stands above it in the list of its folder, and nothing else. WITH names outside
# libraries that no header of the part shows. FOLDER names its folder where core has a part of that name too.
function(lumivarta_library name)
  cmake_parse_arguments(PART "" "FOLDER" "USES;WITH" ${ARGN})
  if(NOT PART_FOLDER)
    set(PART_FOLDER ${name})
  endif()
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${PART_FOLDER}/*.cpp)
  file(GLOB_RECURSE headers CONFIGURE_DEPENDS ${PART_FOLDER}/*.h)
  add_library(${name} STATIC ${sources} ${headers})
  target_include_directories(${name} PUBLIC ${PART_FOLDER}/include PRIVATE ${PART_FOLDER})
  target_link_libraries(${name} PUBLIC ${PART_USES} PRIVATE ${PART_WITH})
endfunction()

# lumivarta_program(lvrun USES output)
# A program: every source in its folder.
function(lumivarta_program name)
  cmake_parse_arguments(PART "" "" "USES" ${ARGN})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${name}/*.cpp ${name}/*.h)
  add_executable(${name} ${sources})
  target_include_directories(${name} PRIVATE ${name})
  target_link_libraries(${name} PRIVATE ${PART_USES})
  add_dependencies(${name} tables) # its program folder is the one with TABLES
endfunction()

# lumivarta_tests(core/store USES store)
# Every "..._test.cpp" of the folder is a test program of its own; the other sources of the folder belong to all.
function(lumivarta_tests folder)
  cmake_parse_arguments(PART "" "" "USES" ${ARGN})
  file(GLOB sources CONFIGURE_DEPENDS ${folder}/*_test.cpp)
  file(GLOB shared CONFIGURE_DEPENDS ${folder}/*.cpp ${folder}/*.h)
  list(FILTER shared EXCLUDE REGEX "_test\\.cpp$")
  foreach(source ${sources})
    get_filename_component(name ${source} NAME_WE)
    add_executable(${name} ${source} ${shared})
    target_include_directories(${name} PRIVATE ${folder} ${CMAKE_CURRENT_FUNCTION_LIST_DIR}/../tests/support
      ${CMAKE_BINARY_DIR}/folders)
    target_link_libraries(${name} PRIVATE ${PART_USES} Qt6::Test)
    add_test(NAME ${name} COMMAND ${name})
    # TIMEOUT is the only limit: Qt would have one of its own for each function.
    set(environment QT_QPA_PLATFORM=offscreen QTEST_FUNCTION_TIMEOUT=3600000 ASAN_OPTIONS=detect_leaks=0
      UBSAN_OPTIONS=print_stacktrace=1 LUMIVARTA_HOME=${CMAKE_BINARY_DIR}/home)
    set_tests_properties(${name} PROPERTIES TIMEOUT 1800 ENVIRONMENT "${environment}")
  endforeach()
endfunction()
