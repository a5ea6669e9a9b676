# What the setup installs, said where it is built. The rest stands in installer/product/scanning.setup.
#
#     setup_component("Heron scanners" "The drivers of the Heron family." GERMAN "Heron-Scanner" "Die Treiber der ...")
#     setup_files("Heron scanners" heron.qxn limits.ini)
#     setup_files("Heron scanners" FOLDER "$WINDOWS$ORRINLT" heron.loc)
#     setup_classes("Heron scanners" heron_object.dll)

# A part that users can choose or leave out.
function(setup_component NAME TEXT)
  cmake_parse_arguments(ARG "" "" "GERMAN" ${ARGN})
  list(GET ARG_GERMAN 0 german_name)
  list(GET ARG_GERMAN 1 german_text)
  set_property(GLOBAL APPEND_STRING PROPERTY SETUP_COMPONENTS "Define Component | ${NAME} | TRUE | ${TEXT}\n")
  set_property(GLOBAL APPEND_STRING PROPERTY SETUP_GERMAN "${NAME}=${german_name}\n${TEXT}=${german_text}\n")
endfunction()

# Modules by the names that they have when they are built, and data files of add_module(... FILES ...).
function(setup_files COMPONENT)
  cmake_parse_arguments(ARG "" "FOLDER" "" ${ARGN})
  if(NOT ARG_FOLDER)
    set(ARG_FOLDER "$TARGETDIR$")
  endif()
  list(JOIN ARG_UNPARSED_ARGUMENTS " " files)
  set_property(GLOBAL APPEND_STRING PROPERTY SETUP_FILES
"Get Component State | ${COMPONENT} | ANSWER
If | ANSWER | = | TRUE
    Install Files | ${files} | ${COMPONENT} | ${ARG_FOLDER}
End
")
endfunction()

# A library with COM classes: it is registered, too.
function(setup_classes COMPONENT LIBRARY)
  set(register "Register Library | $TARGETDIR$\\${LIBRARY}")
  set(if_chosen "Get Component State | ${COMPONENT} | ANSWER\nIf | ANSWER | = | TRUE\n")
  setup_files(${COMPONENT} ${LIBRARY})
  set_property(GLOBAL APPEND_STRING PROPERTY SETUP_FILES
    "${if_chosen}Else\n    ${register} | FALSE | ANSWER\nEnd\n")
  set_property(GLOBAL APPEND_STRING PROPERTY SETUP_NEW_CLASSES "${if_chosen}    ${register} | TRUE | ANSWER\nEnd\n")
  set_property(GLOBAL APPEND_STRING PROPERTY SETUP_OLD_CLASSES "${register} | FALSE | ANSWER\n")
  set_property(GLOBAL APPEND_STRING PROPERTY SETUP_KEPT_CLASSES "${register} | TRUE | ANSWER\n")
endfunction()
