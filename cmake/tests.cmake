# add_room_test(NAME [SOURCES ...] [LIBRARIES ...] [MODULES ...] [TIMEOUT seconds])
#
# One test program for a room or for one subject of it. Each run gets a fresh root folder, so tests run side by
# side. MODULES are built first, because the test loads them by name.
function(add_room_test NAME)
  cmake_parse_arguments(ARG "" "TIMEOUT" "SOURCES;LIBRARIES;MODULES" ${ARGN})
  if(NOT ARG_SOURCES)
    set(ARG_SOURCES ${NAME}.cpp)
  endif()
  add_executable(${NAME} ${ARG_SOURCES})
  target_link_libraries(${NAME} PRIVATE ${ARG_LIBRARIES} GTest::gtest GTest::gmock GTest::gtest_main)
  if(NOT SANITIZE)
    target_compile_options(${NAME} PRIVATE -O0)  # what is tested is optimised; the tests themselves build in half the time
  endif()
  add_module_test(${NAME} MODULES ${ARG_MODULES} COMMAND $<TARGET_FILE:${NAME}> TIMEOUT ${ARG_TIMEOUT})
endfunction()

# add_module_test(NAME COMMAND ... [MODULES ...] [TIMEOUT seconds])
# The same for any command; there is a target of that name.
function(add_module_test NAME)
  cmake_parse_arguments(ARG "" "TIMEOUT" "COMMAND;MODULES" ${ARGN})
  if(NOT ARG_TIMEOUT)
    set(ARG_TIMEOUT 120)
  endif()
  set(module_folders ${MODULE_DIRECTORY})
  foreach(module ${ARG_MODULES})
    add_dependencies(${NAME} ${module})
    string(APPEND module_folders "$<$<BOOL:$<TARGET_PROPERTY:${module},FOR_TESTS>>::${MODULE_DIRECTORY}/testing>")
  endforeach()
  add_test(NAME ${NAME} COMMAND ${CMAKE_SOURCE_DIR}/cmake/fresh_root ${ARG_COMMAND})
  set_tests_properties(${NAME} PROPERTIES TIMEOUT ${ARG_TIMEOUT}
    ENVIRONMENT "SCANNING_MODULES=${module_folders};SCANNING_SOURCE=${CMAKE_SOURCE_DIR}")
endfunction()
