# Language level, warnings and output folders of every target, and the functions that collect sources by folder.
include(GNUInstallDirs)

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_CXX_VISIBILITY_PRESET hidden)
set(CMAKE_VISIBILITY_INLINES_HIDDEN ON)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)

# Libraries that are loaded by name are looked for beside the main library, so all go to one folder.
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/lib)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)

add_library(HalvornOptions INTERFACE)
# Results are compared exactly and NaN and infinity are data: no contraction, no fast maths.
target_compile_options(HalvornOptions INTERFACE
  -Wall -Wextra -Woverloaded-virtual -Wsuggest-override -ffp-contract=off -fno-semantic-interposition)

if(PROJECT_IS_TOP_LEVEL)
  find_program(HALVORN_MOLD mold)
  if(HALVORN_MOLD)
    add_link_options(-fuse-ld=mold)
  endif()
  find_program(HALVORN_CCACHE ccache)
  if(HALVORN_CCACHE AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
    # One cache serves checkouts in different folders.
    set(CMAKE_CXX_COMPILER_LAUNCHER
      ${CMAKE_COMMAND} -E env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 ${HALVORN_CCACHE})
  endif()
endif()

# halvorn_collect(VARIABLE FOLDER...): the sources below the folders, looked up again at every build.
function(halvorn_collect variable)
  set(all)
  foreach(folder IN LISTS ARGN)
    file(GLOB_RECURSE found CONFIGURE_DEPENDS ${folder}/*.cpp)
    list(APPEND all ${found})
  endforeach()
  set(${variable} ${all} PARENT_SCOPE)
endfunction()
