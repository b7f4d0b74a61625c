# A room is a folder with its sources, its tests/ and a CMakeLists.txt that calls lm_room().
#
#   lm_room(locations USES base)
#
# makes the library `locations` of all sources below the folder. Its headers are included as "locations/Name.h", and
# only by rooms that name it in USES (or use one that does), so an #include that looks up does not compile.
#   LIBS       libraries of others that the room links
#   TEST_USES, TEST_LIBS   what only its tests need
#   TEST_ENV   environment of its tests, as NAME=value
# Each tests/*Test.cpp is a test program and a case of ctest, and ends with its own #include "NameTest.moc"; other sources
# in tests/ are a library for all of them, and for the tests of rooms that name it in TEST_USES, as `shell-helpers`.

# Precompiled headers. The folders of rooms with windows set LM_PCH to pch_ui.
file(WRITE ${CMAKE_BINARY_DIR}/pch.cpp.new "")
file(COPY_FILE ${CMAKE_BINARY_DIR}/pch.cpp.new ${CMAKE_BINARY_DIR}/pch.cpp ONLY_IF_DIFFERENT)
function(lm_pch name)
    cmake_parse_arguments(PCH "" "" "HEADERS;LIBS" ${ARGN})
    list(TRANSFORM PCH_HEADERS PREPEND ${PROJECT_SOURCE_DIR}/cmake/)
    add_library(${name} STATIC ${CMAKE_BINARY_DIR}/pch.cpp)
    set_target_properties(${name} PROPERTIES AUTOMOC OFF AUTOUIC OFF)
    target_link_libraries(${name} PRIVATE ${PCH_LIBS})
    target_precompile_headers(${name} PRIVATE ${PCH_HEADERS})
endfunction()
# Qt tells each test its build folder by a definition of its own, which would make a shared header unusable.
get_target_property(definitions Qt6::Test INTERFACE_COMPILE_DEFINITIONS)
list(FILTER definitions EXCLUDE REGEX QT_TESTCASE)
set_target_properties(Qt6::Test PROPERTIES INTERFACE_COMPILE_DEFINITIONS "${definitions}")

# So would the names of the libraries that only some tests link.
foreach(library Network DBus Qml QmlModels QmlIntegration Quick QuickWidgets OpenGL OpenGLWidgets WebChannel Positioning WebEngineCore WebEngineWidgets PrintSupport Multimedia)
    if(TARGET Qt6::${library})
        get_target_property(aliased Qt6::${library} ALIASED_TARGET)
        if(NOT aliased)
            set_target_properties(Qt6::${library} PROPERTIES INTERFACE_COMPILE_DEFINITIONS "")
        endif()
    endif()
endforeach()

lm_pch(pch HEADERS pch.h LIBS Qt6::Core)
lm_pch(pch_test HEADERS pch.h pch_test.h LIBS Qt6::Test)
lm_pch(pch_ui HEADERS pch_ui.h LIBS Qt6::Widgets)
lm_pch(pch_ui_test HEADERS pch_ui.h pch_test.h LIBS Qt6::Widgets Qt6::Test)
set(LM_PCH pch)

# All rooms without their tests: `cmake --build build/release --target rooms`
add_custom_target(rooms)

function(lm_room name)
    cmake_parse_arguments(ROOM "" "" "USES;LIBS;TEST_USES;TEST_LIBS;TEST_ENV" ${ARGN})
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp *.h *.ui)
    list(FILTER sources EXCLUDE REGEX "/tests/|/main\\.cpp$")

    add_library(${name} ${sources})
    target_link_libraries(${name} PUBLIC ${ROOM_USES} Qt6::Core ${ROOM_LIBS})
    target_precompile_headers(${name} REUSE_FROM ${LM_PCH})
    # The build itself doesn't notice that a room has a new header, which may need a moc file.
    file(REMOVE ${CMAKE_CURRENT_BINARY_DIR}/${name}_autogen/timestamp)
    file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/rooms/${name})
    file(CREATE_LINK ${CMAKE_CURRENT_SOURCE_DIR} ${CMAKE_BINARY_DIR}/rooms/${name}/${name} SYMBOLIC)
    target_include_directories(${name} PUBLIC ${CMAKE_BINARY_DIR}/rooms/${name})

    add_dependencies(rooms ${name})
    lm_room_tests(${name})
endfunction()

add_library(test-home OBJECT ${CMAKE_CURRENT_LIST_DIR}/TestHome.cpp)
set_target_properties(test-home PROPERTIES AUTOMOC OFF AUTOUIC OFF)

function(lm_room_tests name)
    file(GLOB tests CONFIGURE_DEPENDS tests/*Test.cpp)
    file(GLOB helpers CONFIGURE_DEPENDS tests/*.cpp tests/*.h)
    list(FILTER helpers EXCLUDE REGEX "Test\\.cpp$")
    if(NOT tests)
        return()
    endif()
    set(uses ${name} ${ROOM_TEST_USES} ${ROOM_TEST_LIBS} Qt6::Test)
    list(FILTER helpers INCLUDE REGEX "\\.cpp$")
    if(helpers)
        add_library(${name}-helpers STATIC ${helpers})
        target_link_libraries(${name}-helpers PUBLIC ${uses})
        lm_test_header(${name}-helpers)
        list(PREPEND uses ${name}-helpers)
    endif()
    foreach(source ${tests})
        cmake_path(GET source STEM test)
        # A test has no other meta objects than those that it includes itself, so it needs none of AUTOMOC's machinery.
        set(moc ${CMAKE_CURRENT_BINARY_DIR}/moc/${test}.moc)
        qt_generate_moc(${source} ${moc})
        add_executable(${name}-${test} ${source} ${moc} $<TARGET_OBJECTS:test-home>)
        set_target_properties(${name}-${test} PROPERTIES AUTOMOC OFF AUTOUIC OFF
            RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/tests)
        target_include_directories(${name}-${test} PRIVATE ${CMAKE_CURRENT_BINARY_DIR}/moc)
        target_link_libraries(${name}-${test} PRIVATE ${uses})
        # Only where it is asked for: the compiler cache knows all others in any folder.
        file(STRINGS ${source} isReadingFiles REGEX TEST_DATA LIMIT_COUNT 1)
        if(isReadingFiles)
            target_compile_definitions(${name}-${test} PRIVATE TEST_DATA="${CMAKE_CURRENT_SOURCE_DIR}/tests/data")
        endif()
        lm_test_header(${name}-${test})
        add_dependencies(${name}-${test} tables)
        add_test(NAME ${name}.${test} COMMAND ${name}-${test})
        # The framework's own watch counts several short functions as one long one when the machine is busy.
        set_tests_properties(${name}.${test} PROPERTIES TIMEOUT 600
            ENVIRONMENT "QT_QPA_PLATFORM=offscreen;QTEST_FUNCTION_TIMEOUT=600000;${ROOM_TEST_ENV}")
    endforeach()
endfunction()

function(lm_test_header target)
    target_precompile_headers(${target} REUSE_FROM ${LM_PCH}_test)
    # A room that links more, or less, than the header was made with does without it.
    set_target_properties(${target} PROPERTIES PCH_WARN_INVALID OFF)
endfunction()

# A measuring program: every source file of the calling folder named NAME*.cpp. Never run by the tests.
function(lm_bench name)
    cmake_parse_arguments(BENCH "" "" "USES;LIBS" ${ARGN})
    add_executable(bench-${name} ${name}.cpp)
    target_link_libraries(bench-${name} PRIVATE ${BENCH_USES} Qt6::Core ${BENCH_LIBS})
    set_target_properties(bench-${name} PROPERTIES OUTPUT_NAME ${name} RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bench)
    add_dependencies(bench-${name} tables)
endfunction()

# Adds each folder that holds a room, in the order given; a floor (formats, services, ui) lists its rooms itself.
function(lm_add_rooms)
    foreach(folder ${ARGN})
        if(EXISTS ${CMAKE_CURRENT_SOURCE_DIR}/${folder}/CMakeLists.txt)
            add_subdirectory(${folder})
        endif()
    endforeach()
endfunction()
