# Gives a driver of the family its German texts: it looks for a file of its own name.
function(add_wendrel_texts NAME COMPONENT)
  set(file ${CMAKE_CURRENT_BINARY_DIR}/${NAME}.loc)
  configure_file(${CMAKE_SOURCE_DIR}/drivers/wendrel/texts.loc ${file} COPYONLY)
  copy_data_file(${NAME} ${file} ${MODULE_DIRECTORY})
  setup_files(${COMPONENT} FOLDER "$WINDOWS$ORRINLT" ${NAME}.loc)
  add_custom_target(${NAME}_german DEPENDS ${NAME} check_driver)
  add_module_test(${NAME}_german MODULES ${NAME}
    COMMAND ${CMAKE_COMMAND} -E env SCANNING_LANGUAGE=de_DE ${MODULE_DIRECTORY}/check_driver ${NAME})
endfunction()
