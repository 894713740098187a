# The source text that the library writes of these environments is compiled, and must make them again.
if(NOT TARGET environments)  # without the examples
  set_source_files_properties(${folder}/DumpTest.cpp PROPERTIES HEADER_FILE_ONLY ON)
  return()
endif()
set(dumps ${CMAKE_CURRENT_BINARY_DIR}/dumps)
foreach(name Shiny Neon Outdoor)
  add_custom_command(OUTPUT ${dumps}/${name}.inc
    COMMAND ${CMAKE_COMMAND} -E make_directory ${dumps}
    COMMAND ${CMAKE_COMMAND} -E env ASAN_OPTIONS=detect_leaks=0 $<TARGET_FILE:environments> --dump ${name}
      > ${dumps}/${name}.inc
    DEPENDS environments VERBATIM)
  target_sources(environmentTests PRIVATE ${dumps}/${name}.inc)
endforeach()
target_include_directories(environmentTests PRIVATE ${dumps})
