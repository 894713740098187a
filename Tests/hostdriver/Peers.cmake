# The scenes of the demo, and the driver that shows hosts how to write one.
file(GLOB examples CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/Examples/demo/*.cpp
  ${PROJECT_SOURCE_DIR}/Examples/vectors/*.cpp)
list(FILTER examples EXCLUDE REGEX "/main\\.cpp$")
target_sources(hostdriverTests PRIVATE ${examples})
target_include_directories(hostdriverTests PRIVATE ${PROJECT_SOURCE_DIR}/Examples)
