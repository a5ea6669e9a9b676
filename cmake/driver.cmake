# add_driver(NAME [SCANNERS "Northwind H-20, H-25"] [SOURCES ...] [LIBRARIES ...] [MODULES ...] [FILES ...] [FOR_TESTS])
# A driver that is built on the kit, NAME.qxn, of all sources of its folder (unless SOURCES names some) and of NAME.rc.
# MODULES are built with it, because it loads them by name; FILES are data that it finds beside itself.
# Its test NAME_check opens every dialog for every model and looks for faults in the table of settings. By SCANNERS, maker
# and models, users choose it in the setup; all that it needs comes with it (cmake/setup_files.cmake).
function(add_driver NAME)
  cmake_parse_arguments(ARG "FOR_TESTS" "SCANNERS" "SOURCES;LIBRARIES;MODULES;FILES" ${ARGN})
  if(NOT ARG_SOURCES)
    file(GLOB ARG_SOURCES CONFIGURE_DEPENDS *.cpp)
    list(FILTER ARG_SOURCES EXCLUDE REGEX "_(test|benchmark)\\.cpp$")
  endif()
  set(purpose)
  if(ARG_FOR_TESTS)
    set(purpose FOR_TESTS)
  endif()
  add_module(${NAME} FILE ${NAME}.qxn SOURCES ${ARG_SOURCES} RESOURCES ${NAME}.rc LIBRARIES kit ${ARG_LIBRARIES}
    FILES ${ARG_FILES} ${purpose})
  if(ARG_MODULES)
    add_dependencies(${NAME} ${ARG_MODULES})
  endif()
  if(ARG_SCANNERS)
    list(TRANSFORM ARG_FILES REPLACE ".*/" "")
    setup_scanners(${NAME} "${ARG_SCANNERS}")
    setup_files(${NAME} ${NAME}.qxn ${ARG_FILES})
    setup_modules(${NAME} ${ARG_MODULES})
  endif()

  add_custom_target(${NAME}_check DEPENDS ${NAME} check_driver)
  add_module_test(${NAME}_check MODULES ${NAME} COMMAND ${MODULE_DIRECTORY}/check_driver ${NAME})
  add_custom_target(${NAME}_stack DEPENDS ${NAME} stack_test)
  add_module_test(${NAME}_stack MODULES ${NAME} COMMAND $<TARGET_FILE:stack_test> ${NAME})
endfunction()

# add_driver_texts(NAME FILES...)
# Gives a driver its German texts: the runtime's, the kit's, those of FILES that it shares with other drivers, and its own
# in texts.loc. Where they differ the later ones hold. NAME_german opens its dialogs in German and names what isn't
# translated.
function(add_driver_texts NAME)
  set(texts runtime/errors.loc kit/dialogs/standard.loc ${ARGN})
  list(TRANSFORM texts PREPEND ${CMAKE_SOURCE_DIR}/)
  file(GLOB own CONFIGURE_DEPENDS texts.loc)
  copy_texts(${NAME} ${NAME}.loc ${texts} ${own})
  setup_files(${NAME} ${NAME}.loc)
  add_custom_target(${NAME}_german DEPENDS ${NAME} check_driver)
  add_module_test(${NAME}_german MODULES ${NAME}
    COMMAND ${CMAKE_COMMAND} -E env SCANNING_LANGUAGE=de_DE ${MODULE_DIRECTORY}/check_driver ${NAME})
endfunction()
