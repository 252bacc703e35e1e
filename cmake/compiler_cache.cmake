# One cache serves every checkout beside the first one: paths below their common folder do not count.
find_program(CCACHE ccache)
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
      ${CCACHE})
endif()
