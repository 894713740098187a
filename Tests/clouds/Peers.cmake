# The engine and the main loop of the example.
set(example ${PROJECT_SOURCE_DIR}/Examples/pointcloud)
target_sources(cloudsTests PRIVATE ${example}/TerrainEngine.cpp ${example}/CloudHost.cpp)
target_include_directories(cloudsTests PRIVATE ${example})
