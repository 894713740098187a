add_dependencies(iteratorsTests stl)
