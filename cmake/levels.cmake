# add_level(NAME [USES library...] [PACKAGES pkg-config-name...])
#
# A shared library from all sources below the current folder. Functions that are called but not
# written yet get stand-ins in a companion library that every program using this one links too.
function(add_level name)
  cmake_parse_arguments(LEVEL "" "" "USES;PACKAGES" ${ARGN})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp)
  list(FILTER sources EXCLUDE REGEX "/main\\.cpp$")
  add_library(${name} SHARED ${sources})
  precompile(${name} ${PROJECT_SOURCE_DIR}/cmake/standard_library.h)
  target_link_libraries(${name} PUBLIC ${LEVEL_USES} OpenMP::OpenMP_CXX)
  if(LEVEL_PACKAGES)
    pkg_check_modules(${name}_packages REQUIRED IMPORTED_TARGET ${LEVEL_PACKAGES})
    target_link_libraries(${name} PRIVATE PkgConfig::${name}_packages)
  endif()
  add_stand_ins(${name} ${LEVEL_USES})
endfunction()

function(add_stand_ins name)
  set(out ${PROJECT_BINARY_DIR}/unbuilt/${name})
  set(generator ${PROJECT_SOURCE_DIR}/tools/unbuilt/stand_ins.py)
  set(answers ${PROJECT_SOURCE_DIR}/tools/unbuilt/answers.txt)
  add_custom_command(
    OUTPUT ${out}.s
    BYPRODUCTS ${out}.txt
    COMMAND python3 ${generator} --answers ${answers} --output ${out} $<TARGET_FILE:${name}>
    DEPENDS ${generator} ${answers} ${name} ${ARGN}
    COMMENT "Stand-ins for ${name}")
  add_library(${name}_unbuilt SHARED ${out}.s)
  set_source_files_properties(${out}.s PROPERTIES LANGUAGE ASM)
  set_target_properties(${name}_unbuilt PROPERTIES LINKER_LANGUAGE CXX)
  target_link_libraries(${name} INTERFACE ${name}_unbuilt)
endfunction()
