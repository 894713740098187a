# Libraries, headers and the package that find_package(Halvorn) finds.
include(CMakePackageConfigHelpers)

set(targets QORSystem Halvorn)
# The libraries find each other under any prefix.
set(loaded VisREBase VisTootle QORStorageFormats QORPictureFormats)  # by name
set_target_properties(${targets} ${loaded} PROPERTIES INSTALL_RPATH $ORIGIN)
install(TARGETS ${targets} EXPORT HalvornTargets LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR})
install(TARGETS ${loaded} LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR})
foreach(name QORVisHeadlessAPI QORVisTesselation)  # links to the same library
  install(FILES $<TARGET_FILE_DIR:VisREBase>/lib${name}.so DESTINATION ${CMAKE_INSTALL_LIBDIR})
endforeach()

file(GLOB header_folders ${PROJECT_SOURCE_DIR}/Halvorn/*.m/src)
foreach(folder IN LISTS header_folders ITEMS ${PROJECT_SOURCE_DIR}/Platform
    ${PROJECT_SOURCE_DIR}/Halvorn/ProtectedInterfaces)
  install(DIRECTORY ${folder}/ DESTINATION ${CMAKE_INSTALL_INCLUDEDIR}/halvorn FILES_MATCHING PATTERN "*.h"
    # These name other libraries, which users need not have.
    REGEX "/(units/Unit(JSON|Document)|occurrence/VisSG(PointerMap|DrawOrderTable))\\.h$" EXCLUDE)
endforeach()

set(package_folder ${CMAKE_INSTALL_LIBDIR}/cmake/Halvorn)
set_target_properties(QORSystem PROPERTIES EXPORT_NAME System)
install(EXPORT HalvornTargets NAMESPACE Halvorn:: DESTINATION ${package_folder})
file(WRITE ${CMAKE_BINARY_DIR}/HalvornConfig.cmake "include(\${CMAKE_CURRENT_LIST_DIR}/HalvornTargets.cmake)\n")
write_basic_package_version_file(${CMAKE_BINARY_DIR}/HalvornConfigVersion.cmake COMPATIBILITY SameMinorVersion)
install(FILES ${CMAKE_BINARY_DIR}/HalvornConfig.cmake ${CMAKE_BINARY_DIR}/HalvornConfigVersion.cmake
  DESTINATION ${package_folder})

foreach(page README HOWTO LIMITS ARCHITECTURE)
  install(FILES ${PROJECT_SOURCE_DIR}/${page}.md DESTINATION ${CMAKE_INSTALL_DOCDIR})
endforeach()
install(DIRECTORY ${PROJECT_SOURCE_DIR}/Examples DESTINATION ${CMAKE_INSTALL_DOCDIR})  # which these name
