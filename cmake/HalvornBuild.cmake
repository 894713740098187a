# Language level, warnings and output folders of every target, and the functions that collect sources by folder.
include(GNUInstallDirs)

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_CXX_VISIBILITY_PRESET hidden)
set(CMAKE_VISIBILITY_INLINES_HIDDEN ON)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_LINK_DEPENDS_NO_SHARED ON)  # a change inside a library links no program anew

# Libraries that are loaded by name are looked for beside the main library, so all go to one folder.
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/lib)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)

add_library(HalvornOptions INTERFACE)
# Results are compared exactly and NaN and infinity are data: no contraction, no fast maths.
target_compile_options(HalvornOptions INTERFACE
  -Wall -Wextra -Woverloaded-virtual -Wsuggest-override -ffp-contract=off -fno-semantic-interposition
  # Fully optimised, GCC 12 warns of variants and strings in its own headers.
  $<$<CONFIG:Release>:-Wno-maybe-uninitialized$<SEMICOLON>-Wno-array-bounds>)

# Libraries that one compiler checks find its runtime only in the program.
if(NOT (CMAKE_CXX_COMPILER_ID STREQUAL "Clang" AND CMAKE_CXX_FLAGS MATCHES "-fsanitize"))
  add_link_options(-Wl,--no-undefined)
endif()

if(PROJECT_IS_TOP_LEVEL)
  if(CMAKE_BUILD_TYPE STREQUAL "Release")
    install(CODE "set(CMAKE_INSTALL_DO_STRIP 1)")  # the first rule, so that it holds for all others
  endif()
  find_program(HALVORN_MOLD mold)
  if(HALVORN_MOLD)
    add_link_options(-fuse-ld=mold)
  endif()
  find_program(HALVORN_CCACHE ccache)
  if(HALVORN_CCACHE AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
    # One cache serves checkouts in different folders. No two precompiled headers are equal, so it knows them by
    # the sum that halvorn_precompile puts beside them.
    set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_DEPEND=1
      CCACHE_SLOPPINESS=pch_defines,time_macros CCACHE_PCH_EXTSUM=1
      ${HALVORN_CCACHE})
    # Else messages and failing tests would name the sources of the checkout that was built first.
    add_compile_options(-fmacro-prefix-map=${CMAKE_SOURCE_DIR}/=)
  endif()
  add_compile_options(-pipe)
endif()

# halvorn_precompile(TARGET HEADER): a target that holds a header of cmake/ in precompiled form.
function(halvorn_precompile target header)
  set(header ${PROJECT_SOURCE_DIR}/cmake/${header})
  set(source ${CMAKE_CURRENT_BINARY_DIR}/${target}.cpp)
  file(CONFIGURE OUTPUT ${source} CONTENT "")
  add_library(${target} OBJECT ${source})
  target_link_libraries(${target} PRIVATE HalvornOptions)
  # The headers are named one by one, since a path into this checkout would keep others from the cache.
  set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${header})
  file(STRINGS ${header} includes REGEX "^#include")
  list(TRANSFORM includes REPLACE "^#include " "")
  target_precompile_headers(${target} PRIVATE ${includes})
  string(SHA256 sum "${includes}")
  file(CONFIGURE OUTPUT ${CMAKE_CURRENT_BINARY_DIR}/CMakeFiles/${target}.dir/cmake_pch.hxx.gch.sum CONTENT ${sum})
endfunction()

# halvorn_reuse(TARGET [PRECOMPILED]): compiles a target with the standard headers precompiled, or with others.
function(halvorn_reuse target)
  set(precompiled StandardHeaders)
  if(ARGN)
    set(precompiled ${ARGN})
  endif()
  target_precompile_headers(${target} REUSE_FROM ${precompiled})
  # The header serves only code that is compiled alike: no -fPIE for programs, no macro for libraries.
  set_target_properties(${target} PROPERTIES POSITION_INDEPENDENT_CODE OFF DEFINE_SYMBOL "")
  target_compile_options(${target} PRIVATE -fPIC)
endfunction()

halvorn_precompile(StandardHeaders StandardHeaders.h)

# halvorn_collect(VARIABLE FOLDER...): the sources below the folders, looked up again at every build.
function(halvorn_collect variable)
  set(all)
  foreach(folder IN LISTS ARGN)
    file(GLOB_RECURSE found CONFIGURE_DEPENDS ${folder}/*.cpp)
    list(APPEND all ${found})
  endforeach()
  set(${variable} ${all} PARENT_SCOPE)
endfunction()

# Nobody who only builds waits for a thousand compilers: sources that keep no name from each other compile together.
# Whoever edits is quicker without.
option(HALVORN_GROUP_SOURCES "Compile sources in groups" OFF)

# halvorn_group(TARGET): compiles the sources of a target in groups, if that option is on.
function(halvorn_group target)
  if(NOT HALVORN_GROUP_SOURCES)
    return()
  endif()
  find_package(Python3 REQUIRED COMPONENTS Interpreter)
  get_target_property(sources ${target} SOURCES)
  list(FILTER sources INCLUDE REGEX "\\.cpp$")
  set(script ${PROJECT_SOURCE_DIR}/cmake/group_sources.py)
  set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${script} ${sources})
  execute_process(COMMAND ${Python3_EXECUTABLE} ${script} ${sources}
    WORKING_DIRECTORY ${CMAKE_CURRENT_SOURCE_DIR} OUTPUT_VARIABLE groups COMMAND_ERROR_IS_FATAL ANY)
  string(REGEX MATCHALL "[^\n]+" groups "${groups}")
  foreach(line IN LISTS groups)
    string(REGEX MATCH "^([0-9]+) (.+)$" line "${line}")
    set_source_files_properties(${CMAKE_MATCH_2} PROPERTIES UNITY_GROUP ${CMAKE_MATCH_1})
  endforeach()
  set_target_properties(${target} PROPERTIES UNITY_BUILD ON UNITY_BUILD_MODE GROUP)
  if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
    # To them a group is a header, an operator that is inlined another one, and some texts overrun their strings.
    target_compile_options(${target} PRIVATE -Wno-subobject-linkage -Wno-mismatched-new-delete -Wno-stringop-overflow)
  endif()
endfunction()
