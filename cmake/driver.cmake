# add_driver(NAME [COMPONENT "Heron scanners"] [SOURCES ...] [LIBRARIES ...] [MODULES ...] [FOR_TESTS])
# A driver that is built on the kit, NAME.qxn, of all sources of its folder (unless SOURCES names some) and of NAME.rc.
# MODULES are built with it, because it loads them by name.
# Its test NAME_check opens every dialog for every model and looks for faults in the table of settings. COMPONENT is
# the part of the setup that installs it (cmake/setup_files.cmake).
function(add_driver NAME)
  cmake_parse_arguments(ARG "FOR_TESTS" "COMPONENT" "SOURCES;LIBRARIES;MODULES" ${ARGN})
  if(NOT ARG_SOURCES)
    file(GLOB ARG_SOURCES CONFIGURE_DEPENDS *.cpp)
    list(FILTER ARG_SOURCES EXCLUDE REGEX "_(test|benchmark)\\.cpp$")
  endif()
  set(purpose)
  if(ARG_FOR_TESTS)
    set(purpose FOR_TESTS)
  endif()
  add_module(${NAME} FILE ${NAME}.qxn SOURCES ${ARG_SOURCES} RESOURCES ${NAME}.rc LIBRARIES kit ${ARG_LIBRARIES} ${purpose})
  if(ARG_MODULES)
    add_dependencies(${NAME} ${ARG_MODULES})
  endif()
  if(ARG_COMPONENT)
    setup_files(${ARG_COMPONENT} ${NAME}.qxn)
  endif()

  add_custom_target(${NAME}_check DEPENDS ${NAME} check_driver)
  add_module_test(${NAME}_check MODULES ${NAME} COMMAND ${MODULE_DIRECTORY}/check_driver ${NAME})
endfunction()
