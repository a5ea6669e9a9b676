# What drivers of the family have beside them.

# add_ostrel_texts(NAME): the German texts. What only this driver says is in the texts.loc of its folder.
function(add_ostrel_texts NAME)
  set(texts kit/dialogs/standard.loc drivers/ostrel/texts.loc)
  if(EXISTS ${CMAKE_CURRENT_SOURCE_DIR}/texts.loc)
    list(APPEND texts drivers/${NAME}/texts.loc)
  endif()
  add_driver_texts(${NAME} "Ostrel scanners" ${texts})
endfunction()

# add_colour_tables(NAME FOLDER FAMILY): those of the scanners whose tables have this folder and this number.
function(add_colour_tables NAME FOLDER FAMILY)
  set(files)
  foreach(table text photo mixed)
    list(APPEND files ${FOLDER}-${table}.TVRLUT)
  endforeach()
  set(paths ${files})
  list(TRANSFORM paths PREPEND ${CMAKE_CURRENT_BINARY_DIR}/)
  add_custom_command(OUTPUT ${paths} COMMAND make_colour_tables ${FAMILY} ${CMAKE_CURRENT_BINARY_DIR}/${FOLDER}
    DEPENDS make_colour_tables VERBATIM)
  foreach(path ${paths})
    copy_data_file(${NAME} ${path} ${MODULE_DIRECTORY})
  endforeach()
  setup_files("Ostrel scanners" FOLDER "$WINDOWS$ORRINLT\\colortbl\\${FOLDER}" ${files})
endfunction()
