# add_layer(NAME [library...]): the static library of src/NAME.
# It stands on the layer that was added before it, and calls the third-party libraries named.
function(add_layer name)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${name}/*.cpp)
    add_library(${name} STATIC ${sources})
    target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR}/src)

    get_property(layers GLOBAL PROPERTY CORVIX_LAYERS)
    list(POP_BACK layers below)
    list(TRANSFORM ARGN PREPEND Lib:: OUTPUT_VARIABLE libraries)
    target_link_libraries(${name} PUBLIC ${below} ${libraries} Threads::Threads)
    set_property(GLOBAL APPEND PROPERTY CORVIX_LAYERS ${name})
endfunction()
