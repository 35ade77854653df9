# Generates the built-in resources, and makes them part of the layers that use them.

# add_resource(LAYER SOURCE.s FILE): SOURCE.s includes the bytes of the file, which the build makes.
function(add_resource layer source file)
    target_sources(${layer} PRIVATE ${CMAKE_CURRENT_FUNCTION_LIST_DIR}/${source})
    set_source_files_properties(${CMAKE_CURRENT_FUNCTION_LIST_DIR}/${source} PROPERTIES
                                OBJECT_DEPENDS ${CMAKE_CURRENT_BINARY_DIR}/${file}
                                COMPILE_OPTIONS -I${CMAKE_CURRENT_BINARY_DIR})
endfunction()

set(CORVIX_FONT_FOLDER /usr/share/fonts/type1/urw-base35 CACHE PATH "The 14 standard fonts, as .t1 and .afm files")
set(CORVIX_CMAP_FOLDER /usr/share/poppler/cMap CACHE PATH "Adobe's CMap resources")

add_custom_command(OUTPUT resources.pdf
                   COMMAND ${CMAKE_CURRENT_LIST_DIR}/make_resource_doc.py
                           ${CORVIX_FONT_FOLDER} ${CORVIX_CMAP_FOLDER} resources.pdf
                   DEPENDS ${CMAKE_CURRENT_LIST_DIR}/make_resource_doc.py)
add_resource(SDF ResourceDoc.s resources.pdf)

add_custom_command(OUTPUT srgb.icc COMMAND ${CMAKE_CURRENT_LIST_DIR}/make_srgb_profile.py srgb.icc
                   DEPENDS ${CMAKE_CURRENT_LIST_DIR}/make_srgb_profile.py)
add_resource(PDF SrgbProfile.s srgb.icc)
