find_package(PkgConfig REQUIRED)
pkg_check_modules(GEOS REQUIRED IMPORTED_TARGET geos)
target_link_libraries(filtersTests PRIVATE PkgConfig::GEOS)
