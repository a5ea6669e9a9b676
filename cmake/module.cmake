# What other parts of the system find by name. Each gets a description with its exports and resources
# (platform/system/module.h) and is built into one folder, under the name by which the others look for it.
set(MODULE_DIRECTORY ${CMAKE_BINARY_DIR}/modules)

# Shared libraries lie beside them and are looked for there, wherever the folder goes.
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${MODULE_DIRECTORY})
set(CMAKE_BUILD_RPATH_USE_ORIGIN ON)

# add_module(NAME [FILE kestrel.qxn] [SOURCES ...] [RESOURCES kestrel.rc] [LIBRARIES ...] [FILES limits.ini] [FOR_TESTS])
# A library: a driver, a COM server, an image library; without sources, resources alone. FILE defaults to NAME.dll.
# FILES are data that it finds beside itself.
# Those FOR_TESTS lie in a folder of their own, where only tests look: users never meet them in a list.
function(add_module NAME)
  cmake_parse_arguments(ARG "FOR_TESTS" "FILE;RESOURCES" "SOURCES;LIBRARIES;FILES" ${ARGN})
  if(NOT ARG_FILE)
    set(ARG_FILE ${NAME}.dll)
  endif()
  set(folder ${MODULE_DIRECTORY})
  if(ARG_FOR_TESTS)
    string(APPEND folder /testing)
  endif()
  add_library(${NAME} MODULE ${ARG_SOURCES})
  target_link_libraries(${NAME} PRIVATE platform ${ARG_LIBRARIES})
  set_target_properties(${NAME} PROPERTIES LIBRARY_OUTPUT_DIRECTORY ${folder} FOR_TESTS ${ARG_FOR_TESTS})
  target_link_options(${NAME} PRIVATE -Wl,--version-script=${CMAKE_SOURCE_DIR}/cmake/module.exports
    -Wl,--wrap=__cxa_atexit)  # static objects outlast the threads that use them: platform/system/module.cpp
  describe_module(${NAME} ${ARG_FILE} "${ARG_RESOURCES}")
  foreach(file ${ARG_FILES})
    copy_data_file(${NAME} ${file} ${folder})
  endforeach()
endfunction()

function(copy_data_file TARGET FILE FOLDER)
  cmake_path(ABSOLUTE_PATH FILE BASE_DIRECTORY ${CMAKE_CURRENT_SOURCE_DIR})
  cmake_path(GET FILE FILENAME name)
  add_custom_command(OUTPUT ${FOLDER}/${name}
    COMMAND ${CMAKE_COMMAND} -E copy ${FILE} ${FOLDER}/${name} DEPENDS ${FILE} VERBATIM)
  target_sources(${TARGET} PRIVATE ${FOLDER}/${name})
  set_property(GLOBAL PROPERTY DATA_FILE_${name} ${FILE})  # for the setup package
  set_property(GLOBAL APPEND PROPERTY MODULE_FILES ${name})
endfunction()

# copy_texts(NAME FILE PARTS...)
# Language files as a single one that NAME finds beside itself. Where they differ the later ones hold.
function(copy_texts NAME FILE)
  set(content "")
  foreach(part ${ARGN})
    cmake_path(ABSOLUTE_PATH part BASE_DIRECTORY ${CMAKE_CURRENT_SOURCE_DIR})
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${part})
    file(READ ${part} text)
    string(APPEND content "${text}\n")
  endforeach()
  set(whole ${CMAKE_CURRENT_BINARY_DIR}/${FILE})
  file(CONFIGURE OUTPUT ${whole} CONTENT "${content}" @ONLY)
  copy_data_file(${NAME} ${whole} ${MODULE_DIRECTORY})
endfunction()

# add_program(NAME [FILE panel.exe] SOURCES ... [RESOURCES panel.rc] [LIBRARIES ...])
# A program with resources or exports. FILE defaults to NAME.exe.
function(add_program NAME)
  cmake_parse_arguments(ARG "" "FILE;RESOURCES" "SOURCES;LIBRARIES" ${ARGN})
  if(NOT ARG_FILE)
    set(ARG_FILE ${NAME}.exe)
  endif()
  add_executable(${NAME} ${ARG_SOURCES})
  target_link_libraries(${NAME} PRIVATE platform ${ARG_LIBRARIES})
  set_target_properties(${NAME} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${MODULE_DIRECTORY})
  describe_module(${NAME} ${ARG_FILE} "${ARG_RESOURCES}")
endfunction()

# describe_module(TARGET file-name script-or-empty)
# Gives any library or program its description; test programs can have one too.
function(describe_module TARGET FILE SCRIPT)
  set(folder ${CMAKE_CURRENT_BINARY_DIR}/${TARGET}.module)
  set(RESOURCE_FILE ${folder}/resources.bin)
  set(description ${folder}/description.cpp)
  if(SCRIPT)
    cmake_path(ABSOLUTE_PATH SCRIPT BASE_DIRECTORY ${CMAKE_CURRENT_SOURCE_DIR})
    add_custom_command(OUTPUT ${RESOURCE_FILE}
      COMMAND rc -I ${CMAKE_SOURCE_DIR} ${SCRIPT} ${RESOURCE_FILE}
      DEPENDS rc ${SCRIPT} DEPFILE ${RESOURCE_FILE}.d VERBATIM)
  else()
    file(CONFIGURE OUTPUT ${RESOURCE_FILE} CONTENT "")
  endif()
  configure_file(${CMAKE_SOURCE_DIR}/cmake/module_description.cpp.in ${description} @ONLY)
  set_source_files_properties(${description} PROPERTIES OBJECT_DEPENDS ${RESOURCE_FILE})
  target_sources(${TARGET} PRIVATE ${description})

  set_target_properties(${TARGET} PROPERTIES PREFIX "" OUTPUT_NAME ${FILE} SUFFIX "")
  set_property(GLOBAL PROPERTY "TARGET_OF_${FILE}" ${TARGET})  # for the setup package
  set_property(GLOBAL APPEND PROPERTY MODULE_FILES ${FILE})
  get_target_property(type ${TARGET} TYPE)
  if(type STREQUAL "EXECUTABLE")
    target_link_options(${TARGET} PRIVATE -Wl,--export-dynamic-symbol=DescribeModule)
  endif()
endfunction()

# Modules that an earlier build has made and this one doesn't would still be found by name.
function(remove_old_modules)
  get_property(names GLOBAL PROPERTY MODULE_FILES)
  file(GLOB files ${MODULE_DIRECTORY}/* ${MODULE_DIRECTORY}/testing/*)
  foreach(file ${files})
    cmake_path(GET file FILENAME name)
    if(NOT name IN_LIST names AND NOT name MATCHES "\\.so$" AND NOT IS_DIRECTORY ${file})
      file(REMOVE ${file})
    endif()
  endforeach()
endfunction()
cmake_language(DEFER DIRECTORY ${CMAKE_SOURCE_DIR} CALL remove_old_modules)
