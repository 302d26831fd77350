# cmake -DSWIG=<program> -DSTRICT=<bool> -DNATIVES=<file> -DCLASS_LIST=<file> -P generate.cmake
#
# Runs SWIG. The C++ file is touched only when it changes, and holds no path of this machine. The
# classes go into the folder "generated" beside it, as in a package.
get_filename_component(folder ${NATIVES} DIRECTORY)
set(folder ${folder}/generated)
set(package ${folder}/com/quentacore)
file(REMOVE_RECURSE ${folder})
file(MAKE_DIRECTORY ${package})

if(STRICT)
    set(warnings -Werror)  # else they are only shown
endif()
execute_process(COMMAND ${SWIG} -c++ -java -doxygen -Wall ${warnings} -package com.quentacore
    -outdir ${package} -o ${folder}/natives.cpp quentacore.i
    WORKING_DIRECTORY ${CMAKE_CURRENT_LIST_DIR}/interface COMMAND_ERROR_IS_FATAL ANY)
file(COPY_FILE ${folder}/natives.cpp ${NATIVES} ONLY_IF_DIFFERENT)

file(GLOB classes ${package}/*.java)
set(constants " /\\*([A-Za-z_.]+)\\*/")  # what frame.i puts behind the int that stands for an enum
foreach(class ${classes})
    # SWIG keeps the lines of a comment as they are; an editor should fill them.
    file(READ ${class} text)
    string(REPLACE " * <br>\n" " * <p>\n" text "${text}")
    string(REPLACE "<br>\n" "\n" text "${text}")
    string(REPLACE " *  " " * " text "${text}")

    # Parameters and results say in the method's comment which constants they are.
    string(REGEX REPLACE "(final static int)${constants}" "\\1" text "${text}")
    string(REGEX REPLACE "\n\n(  [^\n*]*${constants})" "\n\n  /**\n   */\n\\1" text "${text}")
    foreach(constant RANGE 4)  # from left to right
        string(REGEX REPLACE "(   \\*/\n  [^\n*]*)${constants}( [A-Za-z0-9]+)([,)])"
            "   * @param\\3 one of {@link \\2}\n\\1\\3\\4" text "${text}")
        string(REGEX REPLACE "(   \\*/\n  [^\n*]*)${constants}( [A-Za-z0-9]+\\()"
            "   * @return one of {@link \\2}\n\\1\\3" text "${text}")
    endforeach()
    file(WRITE ${class} "${text}")
endforeach()
list(JOIN classes "\"\n\"" lines)
file(WRITE ${CLASS_LIST} "\"${lines}\"\n")
