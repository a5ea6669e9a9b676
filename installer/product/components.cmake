# The components of the setup: the scanners, sorted by maker and model, and what else users can choose.

# What version 1.0 called some of them: what its users had left out stays out. Each row: a component and all in it, its
# earlier name, that in German.
set(EARLIER_COMPONENTS
  "Scanners\\Brisca\\KT-52, KT-57|Curlew scanners|Curlew-Scanner"
  "Scanners\\Brisca\\VM-46|Plover scanners|Plover-Scanner"
  "Scanners\\Lumbrisk|Quail scanners|Quail-Scanner"
  "Scanners\\Marrowfen|Marrowfen scanners|Marrowfen-Scanner"
  "Scanners\\Ostrel\\s15, s83 (TWAIN)|TWAIN source|TWAIN-Quelle"
  "Scanners\\Ostrel|Ostrel scanners|Ostrel-Scanner"
  "Scanners\\Ruvudaz|Ruvudaz scanners|Ruvudaz-Scanner"
  "Scanners\\Tessin|Tessin scanners|Tessin-Scanner"
  "Scanners\\Valdo|Oriole scanners|Oriole-Scanner"
  "Scanners\\Wendrel|Wendrel scanners|Wendrel-Scanner"
  "Folder of images|Sparrow scanners|Sparrow-Scanner")

# As setup_component keeps them: name, text, and both in German.
function(list_scanners RESULT)
  set(components "Scanners|The drivers of all scanners, by maker and model.|Scanner|Die Treiber aller Scanner, nach Hersteller und Modell.")
  get_property(scanners GLOBAL PROPERTY SETUP_SCANNERS)
  list(SORT scanners COMPARE NATURAL)
  foreach(scanner ${scanners})
    string(REGEX MATCH "^([^ ]+) (.+)" all "${scanner}")
    set(maker ${CMAKE_MATCH_1})
    set(models ${CMAKE_MATCH_2})
    list(APPEND components
      "Scanners\\${maker}|Scanners by ${maker}.|Scanner\\${maker}|Scanner von ${maker}."
      "Scanners\\${maker}\\${models}|The driver for ${maker} ${models}.|Scanner\\${maker}\\${models}|Der Treiber für ${maker} ${models}.")
  endforeach()
  list(REMOVE_DUPLICATES components)
  set(${RESULT} ${components} PARENT_SCOPE)
endfunction()

# The script's rows of all components, and their German texts.
function(describe_components ROWS GERMAN)
  list_scanners(components)
  get_property(others GLOBAL PROPERTY SETUP_COMPONENTS)
  foreach(component ${components} ${others})
    string(REGEX MATCH "(.*)\\|(.*)\\|(.*)\\|(.*)" all "${component}")
    set(name ${CMAKE_MATCH_1})
    set(text ${CMAKE_MATCH_2})
    string(APPEND german "${name}=${CMAKE_MATCH_3}\n${text}=${CMAKE_MATCH_4}\n")
    set(chosen TRUE)
    foreach(row ${EARLIER_COMPONENTS})
      string(REGEX MATCH "(.*)\\|(.*)\\|(.*)" all "${row}")
      set(earlier ${CMAKE_MATCH_2})
      string(FIND "${name}\\" "${CMAKE_MATCH_1}\\" place)
      if(place EQUAL 0)
        string(APPEND rows "Define Component | ${earlier} | TRUE\n"
          "Get Component State | ${earlier} | ANSWER\nDelete Component | ${earlier}\n")
        string(APPEND german "${earlier}=${CMAKE_MATCH_3}\n")
        set(chosen "$ANSWER$")
        break()
      endif()
    endforeach()
    string(APPEND rows "Define Component | ${name} | ${chosen} | ${text}\n")
  endforeach()
  set(${ROWS} "${rows}" PARENT_SCOPE)
  set(${GERMAN} "${german}" PARENT_SCOPE)
endfunction()
