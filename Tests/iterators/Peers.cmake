if(TARGET stl)  # one of the examples
  add_dependencies(iteratorsTests stl)
endif()
