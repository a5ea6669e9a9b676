# Gives a driver of the family its German texts. What only this driver says is in the texts.loc of its folder.
function(add_wendrel_texts NAME COMPONENT)
  set(texts drivers/wendrel/texts.loc)
  if(EXISTS ${CMAKE_CURRENT_SOURCE_DIR}/texts.loc)
    list(APPEND texts drivers/${NAME}/texts.loc)
  endif()
  add_driver_texts(${NAME} ${COMPONENT} ${texts})
endfunction()
