add_dependencies(${area}Tests VisTootle)
