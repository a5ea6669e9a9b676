# What the setup installs, said where it is built. The rest stands in installer/product/scanning.setup.
#
#     setup_scanners(heron "Northwind H-20, H-25")     # the user finds it as Scanners > Northwind > H-20, H-25
#     setup_files(heron limits.ini)                    # comes with what is built as "heron"
#     setup_files(heron FOLDER "$TARGETDIR$\\twain_32\\heron" heron.ds)
#     setup_classes(heron heron.dll)
#
#     setup_component("Scanner engines" "For programs that ..." GERMAN "Scanner-Engines" "Für Programme, die ...")
#     setup_files("Scanner engines" shrew.dll)

# The scanners that a driver is for: their maker, one word, and the models.
function(setup_scanners TARGET SCANNERS)
  string(REGEX MATCH "^([^ ]+) (.+)" all "${SCANNERS}")
  set_target_properties(${TARGET} PROPERTIES SETUP_COMPONENT "Scanners\\${CMAKE_MATCH_1}\\${CMAKE_MATCH_2}")
  set_property(GLOBAL APPEND PROPERTY SETUP_SCANNERS "${SCANNERS}")
  file(STRINGS ${CMAKE_SOURCE_DIR}/README.md row REGEX "^\\|.*`${TARGET}`")
  if(NOT row)
    message(SEND_ERROR "README.md has no row for ${SCANNERS} (`${TARGET}`) under \"Which scanners\".")
  endif()
endfunction()

# A part that users can choose or leave out.
function(setup_component NAME TEXT)
  cmake_parse_arguments(ARG "" "" "GERMAN" ${ARGN})
  list(JOIN ARG_GERMAN "|" german)
  set_property(GLOBAL APPEND PROPERTY SETUP_COMPONENTS "${NAME}|${TEXT}|${german}")
endfunction()

# Modules by the names that they have when they are built, and data files of add_module(... FILES ...). They come with
# a component, or with the scanners of a target.
function(setup_files COMPONENT)
  cmake_parse_arguments(ARG "" "FOLDER" "" ${ARGN})
  if(NOT ARG_FOLDER)
    set(ARG_FOLDER "$TARGETDIR$")
  endif()
  find_component(${COMPONENT} component)
  list(JOIN ARG_UNPARSED_ARGUMENTS " " files)
  set_property(GLOBAL APPEND_STRING PROPERTY SETUP_FILES
"Get Component State | ${component} | ANSWER
If | ANSWER | = | TRUE
    Install Files | ${files} | ${component} | ${ARG_FOLDER}
End
")
endfunction()

# A library with COM classes, which is installed already: it is registered, too.
function(setup_classes COMPONENT LIBRARY)
  find_component(${COMPONENT} component)
  set(register "Register Library | $TARGETDIR$\\${LIBRARY}")
  set(if_chosen "Get Component State | ${component} | ANSWER\nIf | ANSWER | = | TRUE\n")
  set_property(GLOBAL APPEND_STRING PROPERTY SETUP_FILES
    "${if_chosen}Else\n    ${register} | FALSE | ANSWER\nEnd\n")
  set_property(GLOBAL APPEND_STRING PROPERTY SETUP_NEW_CLASSES "${if_chosen}    ${register} | TRUE | ANSWER\nEnd\n")
  set_property(GLOBAL APPEND_STRING PROPERTY SETUP_OLD_CLASSES "${register} | FALSE | ANSWER\n")
  set_property(GLOBAL APPEND_STRING PROPERTY SETUP_KEPT_CLASSES "${register} | TRUE | ANSWER\n")
endfunction()

# What a driver loads by name comes with it, so that it works whatever else is chosen.
function(setup_modules TARGET)
  set(files)
  foreach(module ${ARGN})
    get_target_property(file ${module} OUTPUT_NAME)
    list(APPEND files ${file})
  endforeach()
  if(files)
    setup_files(${TARGET} ${files})
  endif()
endfunction()

function(find_component NAME RESULT)
  set(component ${NAME})
  if(TARGET ${NAME})
    get_target_property(component ${NAME} SETUP_COMPONENT)
  endif()
  set(${RESULT} "${component}" PARENT_SCOPE)
endfunction()
