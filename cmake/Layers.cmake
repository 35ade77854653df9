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
    # The preset `try` compiles up to eight neighbours of a folder together.
    set_target_properties(${name} PROPERTIES UNITY_BUILD_MODE GROUP)
    foreach(source ${sources})
        cmake_path(GET source PARENT_PATH folder)
        math(EXPR count "${count_${folder}} + 0")
        math(EXPR group "${count} / 8")
        string(MAKE_C_IDENTIFIER "${folder}_${group}" group)
        set_source_files_properties(${source} PROPERTIES UNITY_GROUP ${group})
        math(EXPR count_${folder} "${count} + 1")
    endforeach()
    set_property(GLOBAL APPEND PROPERTY CORVIX_LAYERS ${name})
endfunction()
