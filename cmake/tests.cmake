set(languages ${CMAKE_BINARY_DIR}/languages)
file(MAKE_DIRECTORY ${languages})
execute_process(COMMAND localedef -c -i ${CMAKE_CURRENT_LIST_DIR}/other_language ${languages}/other_language
  OUTPUT_QUIET ERROR_QUIET)  # of all that it doesn't say
add_library(other_language OBJECT ${CMAKE_CURRENT_LIST_DIR}/other_language.cpp)

# add_room_test(NAME [SOURCES ...] [LIBRARIES ...] [MODULES ...] [TIMEOUT seconds] [SHARDS n] [KERNEL])
#
# One test program for a room or for one subject of it. Each run gets a fresh root folder, so tests run side by
# side. MODULES are built first, because the test loads them by name. SHARDS runs a long one as so many tests at once.
# With KERNEL, simulated scanners stand behind the device files of an emulated kernel (sim/README.md).
function(add_room_test NAME)
  cmake_parse_arguments(ARG "KERNEL" "TIMEOUT;SHARDS" "SOURCES;LIBRARIES;MODULES" ${ARGN})
  if(NOT ARG_SOURCES)
    set(ARG_SOURCES ${NAME}.cpp)
  endif()
  set(wrapper)
  if(ARG_KERNEL)
    set(wrapper ${CMAKE_SOURCE_DIR}/cmake/in_kernel)
    list(APPEND ARG_MODULES simscan simkernel)
  endif()
  add_executable(${NAME} ${ARG_SOURCES})
  target_link_libraries(${NAME} PRIVATE other_language ${ARG_LIBRARIES} GTest::gtest GTest::gmock GTest::gtest_main)
  if(NOT SANITIZE)
    # Builds quicker than -O2, and still compares pages quickly; that warning is often wrong there.
    target_compile_options(${NAME} PRIVATE -O1 -Wno-maybe-uninitialized)
  endif()
  add_module_test(${NAME} MODULES ${ARG_MODULES} COMMAND ${wrapper} $<TARGET_FILE:${NAME}> TIMEOUT ${ARG_TIMEOUT}
    SHARDS ${ARG_SHARDS})
endfunction()

# add_module_test(NAME COMMAND ... [MODULES ...] [TIMEOUT seconds] [SHARDS n])
# The same for any command; there is a target of that name.
function(add_module_test NAME)
  cmake_parse_arguments(ARG "" "TIMEOUT;SHARDS" "COMMAND;MODULES" ${ARGN})
  if(NOT ARG_TIMEOUT)
    set(ARG_TIMEOUT 120)
  endif()
  if(SANITIZE)
    math(EXPR ARG_TIMEOUT "${ARG_TIMEOUT} * 4")  # everything is that much slower
  endif()
  set(module_folders ${MODULE_DIRECTORY})
  foreach(module ${ARG_MODULES})
    add_dependencies(${NAME} ${module})
    string(APPEND module_folders "$<$<BOOL:$<TARGET_PROPERTY:${module},FOR_TESTS>>::${MODULE_DIRECTORY}/testing>")
  endforeach()
  set(environment "SCANNING_MODULES=${module_folders};SCANNING_SOURCE=${CMAKE_SOURCE_DIR};LOCPATH=${languages}")
  if(NOT ARG_SHARDS)
    set(ARG_SHARDS 1)
  endif()
  foreach(shard RANGE 1 ${ARG_SHARDS})
    set(test ${NAME})
    if(ARG_SHARDS GREATER 1)
      math(EXPR index "${shard} - 1")
      string(APPEND test _${shard})
      set(share ";GTEST_TOTAL_SHARDS=${ARG_SHARDS};GTEST_SHARD_INDEX=${index}")
    endif()
    add_test(NAME ${test} COMMAND ${CMAKE_SOURCE_DIR}/cmake/fresh_root ${ARG_COMMAND})
    set_tests_properties(${test} PROPERTIES TIMEOUT ${ARG_TIMEOUT} ENVIRONMENT "${environment}${share}")
    if(ARG_SHARDS GREATER 1 OR ARG_TIMEOUT GREATER 120)
      set_tests_properties(${test} PROPERTIES COST 100)  # long ones begin first, so that none is left alone at the end
    endif()
  endforeach()
endfunction()
