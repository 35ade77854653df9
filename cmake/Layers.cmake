# add_layer(NAME [ON layer...] [CALLS library...]): the static library of src/NAME.
#   ON     the layers that it stands on: it may include these, whatever they stand on, and nothing else
#   CALLS  the third-party libraries that it is the first to call
function(add_layer name)
    cmake_parse_arguments(arg "" "" "ON;CALLS" ${ARGN})
    list(TRANSFORM arg_CALLS PREPEND Lib:: OUTPUT_VARIABLE libraries)
    list(JOIN arg_ON "," below)
    set_property(GLOBAL APPEND PROPERTY CORVIX_LAYER_ORDER ${name}:${below})

    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${name}/*.cpp)
    if(NOT sources)  # a layer that nobody has begun: those above it stand on what is below
        add_library(${name} INTERFACE)
        target_link_libraries(${name} INTERFACE ${arg_ON})
        return()
    endif()
    add_library(${name} STATIC ${sources})
    target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR}/src)
    target_link_libraries(${name} PUBLIC ${arg_ON} ${libraries} Threads::Threads)
    reuse_precompiled_headers(${name} StandardHeaders)
    set_property(GLOBAL APPEND PROPERTY CORVIX_LAYERS ${name})
endfunction()
