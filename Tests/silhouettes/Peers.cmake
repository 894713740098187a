find_package(embree 3 REQUIRED)
target_link_libraries(silhouettesTests PRIVATE embree)
