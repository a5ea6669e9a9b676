# add_colour_tables(NAME FOLDER FAMILY USUAL): those of the scanners whose tables have this folder and this number. USUAL is
# what they begin with: text, photo or mixed.
function(add_colour_tables NAME FOLDER FAMILY USUAL)
  set(files)
  foreach(table text photo mixed)
    list(APPEND files ${FOLDER}-${table}.TVRLUT)
  endforeach()
  set(paths ${files})
  list(TRANSFORM paths PREPEND ${CMAKE_CURRENT_BINARY_DIR}/)
  add_custom_command(OUTPUT ${paths} COMMAND make_colour_tables ${FAMILY} ${CMAKE_CURRENT_BINARY_DIR}/${FOLDER} ${USUAL}
    DEPENDS make_colour_tables VERBATIM)
  foreach(path ${paths})
    copy_data_file(${NAME} ${path} ${MODULE_DIRECTORY})
  endforeach()
  setup_files(${NAME} ${files})
endfunction()
