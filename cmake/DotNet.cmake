# The .NET interface: gelvane.dll, for Mono, over C functions in libcorvix.so. Both sides of a call are written from the
# tables in src/DotNet/Members. Mono looks for the library beside the assembly, and for that beside the program.
find_program(CORVIX_MCS mcs)
if(NOT CORVIX_MCS)
    message(NOTICE "Without mcs (mono-mcs, libmono-system-windows-forms4.0-cil) there is no .NET interface.")
    return()
endif()

add_layer(DotNet ON Convert)

file(GLOB tables CONFIGURE_DEPENDS DotNet/Members/*.txt PDFCtrlWX/DotNet/*.txt)
set(written ${CMAKE_CURRENT_BINARY_DIR}/DotNet)
file(MAKE_DIRECTORY ${written})
list(TRANSFORM tables REPLACE ".*/(.+).txt" "${written}/\\1.cpp" OUTPUT_VARIABLE functions)
set(generate ${CMAKE_CURRENT_SOURCE_DIR}/DotNet/Members/generate.py)
set(comments ${CMAKE_CURRENT_SOURCE_DIR}/DotNet/Members/comments.py)
file(STRINGS public_headers.txt headers REGEX "^[^#]")  # whose comments C# gets
list(APPEND headers PDFCtrlWX/PDFViewCtrl.h)
add_custom_command(OUTPUT ${functions} ${written}/Members.cs COMMAND ${generate} ${written} ${tables}
                   DEPENDS ${generate} ${comments} ${tables} ${headers} VERBATIM)
set(CORVIX_VIEWER_FUNCTIONS ${written}/Viewer.cpp)  # for the viewer's library
list(REMOVE_ITEM functions ${CORVIX_VIEWER_FUNCTIONS})
target_sources(DotNet PRIVATE ${functions})

# By this Mono knows which version of the libraries the assembly was made for.
file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/gelvane.dll.config @ONLY CONTENT "<configuration>
  <dllmap dll=\"corvix\" target=\"libcorvix.so.@PROJECT_VERSION_MAJOR@\"/>
  <dllmap dll=\"corvix_viewer\" target=\"libcorvix_viewer.so.@PROJECT_VERSION_MAJOR@\"/>
</configuration>
")

file(GLOB_RECURSE sources CONFIGURE_DEPENDS DotNet/gelvane/*.cs DotNet/Windows/*.cs)
# gelvane.xml has the comments, for IDEs.
add_custom_command(OUTPUT ${PROJECT_BINARY_DIR}/gelvane.dll BYPRODUCTS ${PROJECT_BINARY_DIR}/gelvane.xml
                   COMMAND ${CORVIX_MCS} -nologo -nowarn:0108,1591 -optimize -target:library -r:System.Drawing
                           -r:System.Windows.Forms -doc:${PROJECT_BINARY_DIR}/gelvane.xml
                           -out:${PROJECT_BINARY_DIR}/gelvane.dll ${sources} ${written}/Members.cs
                   COMMAND ${comments} ${PROJECT_BINARY_DIR}/gelvane.xml
                   DEPENDS ${sources} ${written}/Members.cs VERBATIM)
add_custom_target(gelvane ALL DEPENDS ${PROJECT_BINARY_DIR}/gelvane.dll)
