find_package(PkgConfig REQUIRED)
pkg_check_modules(HARFBUZZ REQUIRED IMPORTED_TARGET harfbuzz)
target_link_libraries(opentypeTests PRIVATE PkgConfig::HARFBUZZ)
