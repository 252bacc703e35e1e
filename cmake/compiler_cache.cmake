# One cache serves every checkout beside the first one: paths below their common folder do not count.
if(NOT DEFINED CCACHE) # once for a build folder: with another command everything would be compiled again
  find_program(CCACHE ccache)
endif()
if(CCACHE)
  execute_process(
    COMMAND git rev-parse --path-format=absolute --git-common-dir
    WORKING_DIRECTORY ${PROJECT_SOURCE_DIR}
    OUTPUT_VARIABLE repository
    OUTPUT_STRIP_TRAILING_WHITESPACE ERROR_QUIET)
  if(NOT repository)
    set(repository ${PROJECT_SOURCE_DIR}/.git)
  endif()
  cmake_path(GET repository PARENT_PATH first_checkout)
  cmake_path(GET first_checkout PARENT_PATH above_checkouts)
  set(CMAKE_CXX_COMPILER_LAUNCHER
      env CCACHE_BASEDIR=${above_checkouts} CCACHE_NOHASHDIR=1 CCACHE_SLOPPINESS=pch_defines,time_macros
      CCACHE_PCH_EXTSUM=1 ${CCACHE})
endif()

# Precompiles a header for all sources of a target. The cache knows the result, which is large, by what it is made
# from instead of reading it for every source.
function(precompile target header)
  target_precompile_headers(${target} PRIVATE ${header})
  file(SHA256 ${header} sum)
  string(SHA256 sum "${sum} ${CMAKE_CXX_COMPILER_VERSION} ${CMAKE_CXX_FLAGS}")
  file(CONFIGURE OUTPUT CMakeFiles/${target}.dir/cmake_pch.hxx.gch.sum CONTENT ${sum})
endfunction()
