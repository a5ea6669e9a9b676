# add_room_test(NAME [SOURCES ...] [LIBRARIES ...] [MODULES ...] [TIMEOUT seconds])
#
# One test program for a room or for one subject of it. Each run gets a fresh root folder, so tests run side by
# side. MODULES are built first, because the test loads them by name.
function(add_room_test NAME)
  cmake_parse_arguments(ARG "" "TIMEOUT" "SOURCES;LIBRARIES;MODULES" ${ARGN})
  if(NOT ARG_SOURCES)
    set(ARG_SOURCES ${NAME}.cpp)
  endif()
  if(NOT ARG_TIMEOUT)
    set(ARG_TIMEOUT 120)
  endif()
  add_executable(${NAME} ${ARG_SOURCES})
  target_link_libraries(${NAME} PRIVATE ${ARG_LIBRARIES} GTest::gtest GTest::gmock GTest::gtest_main)
  set(module_folders ${MODULE_DIRECTORY})
  foreach(module ${ARG_MODULES})
    add_dependencies(${NAME} ${module})
    string(APPEND module_folders "$<$<BOOL:$<TARGET_PROPERTY:${module},FOR_TESTS>>::${MODULE_DIRECTORY}/testing>")
  endforeach()
  add_test(NAME ${NAME} COMMAND ${CMAKE_SOURCE_DIR}/cmake/fresh_root $<TARGET_FILE:${NAME}>)
  set_tests_properties(${NAME} PROPERTIES TIMEOUT ${ARG_TIMEOUT}
    ENVIRONMENT "SCANNING_MODULES=${module_folders};SCANNING_SOURCE=${CMAKE_SOURCE_DIR}")
endfunction()
