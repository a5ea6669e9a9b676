# add_benchmark(NAME [LIBRARIES ...] [MODULES ...])
# NAME.cpp in this folder is a program on Google Benchmark. What it loads by name stands in MODULES.
#     cmake --build build --target platform_waits && build/bench/platform_waits
find_package(benchmark REQUIRED)

function(add_benchmark NAME)
  cmake_parse_arguments(ARG "" "" "LIBRARIES;MODULES" ${ARGN})
  add_executable(${NAME} ${NAME}.cpp)
  target_link_libraries(${NAME} PRIVATE platform ${ARG_LIBRARIES} benchmark::benchmark_main)
  set_target_properties(${NAME} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bench)
  if(ARG_MODULES)
    add_dependencies(${NAME} ${ARG_MODULES})
  endif()
endfunction()
