# Compiler, linker and cache settings that hold for every room.

add_compile_options(-Wall -Wextra)
# What a designated initializer leaves out has its default value.
add_compile_options(-Wno-missing-field-initializers)
# Lets the compiler cache look behind the precompiled header.
add_compile_options(-fpch-preprocess)

find_program(CCACHE ccache)
if(CCACHE)
    set(CMAKE_CXX_COMPILER_LAUNCHER
        env CCACHE_SLOPPINESS=pch_defines,time_macros CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1
        CCACHE_INODECACHE=1 ${CCACHE}) # else each compiler reads the whole precompiled header once more
endif()

find_program(MOLD mold)
if(MOLD)
    add_link_options(-fuse-ld=mold)
endif()

set(LM_SANITIZE "" CACHE STRING "Sanitizers to build with, as -fsanitize takes them")
if(LM_SANITIZE)
    # The web engine is built without type information: the check of types would report each of its objects.
    add_compile_options(-fsanitize=${LM_SANITIZE} -fno-sanitize=vptr -fno-omit-frame-pointer)
    add_link_options(-fsanitize=${LM_SANITIZE})
endif()
