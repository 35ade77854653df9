# Generates the built-in resource document and makes it part of the layer SDF.

set(CORVIX_FONT_FOLDER /usr/share/fonts/type1/urw-base35 CACHE PATH "The 14 standard fonts, as .t1 and .afm files")
set(CORVIX_CMAP_FOLDER /usr/share/poppler/cMap CACHE PATH "Adobe's CMap resources")

add_custom_command(OUTPUT resources.pdf
                   COMMAND ${CMAKE_CURRENT_LIST_DIR}/make_resource_doc.py
                           ${CORVIX_FONT_FOLDER} ${CORVIX_CMAP_FOLDER} resources.pdf
                   DEPENDS ${CMAKE_CURRENT_LIST_DIR}/make_resource_doc.py)
target_sources(SDF PRIVATE ${CMAKE_CURRENT_LIST_DIR}/ResourceDoc.s)
set_source_files_properties(${CMAKE_CURRENT_LIST_DIR}/ResourceDoc.s PROPERTIES
                            OBJECT_DEPENDS ${CMAKE_CURRENT_BINARY_DIR}/resources.pdf
                            COMPILE_OPTIONS -I${CMAKE_CURRENT_BINARY_DIR})
