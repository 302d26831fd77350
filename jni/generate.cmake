# cmake -DSWIG=<program> -DNATIVES=<file> -DCLASS_LIST=<file> -P generate.cmake
#
# Runs SWIG. The C++ file is touched only when it changes, and holds no path of this machine. The
# classes go into the folder "generated" beside it, as in a package.
get_filename_component(folder ${NATIVES} DIRECTORY)
set(folder ${folder}/generated)
set(package ${folder}/com/quentacore)
file(REMOVE_RECURSE ${folder})
file(MAKE_DIRECTORY ${package})

execute_process(COMMAND ${SWIG} -c++ -java -doxygen -Wall -Werror -package com.quentacore
    -outdir ${package} -o ${folder}/natives.cpp quentacore.i
    WORKING_DIRECTORY ${CMAKE_CURRENT_LIST_DIR}/interface COMMAND_ERROR_IS_FATAL ANY)
file(COPY_FILE ${folder}/natives.cpp ${NATIVES} ONLY_IF_DIFFERENT)

file(GLOB classes ${package}/*.java)
foreach(class ${classes})
    # SWIG keeps the lines of a comment as they are; an editor should fill them.
    file(READ ${class} text)
    string(REPLACE " * <br>\n" " * <p>\n" text "${text}")
    string(REPLACE "<br>\n" "\n" text "${text}")
    string(REPLACE " *  " " * " text "${text}")
    file(WRITE ${class} "${text}")
endforeach()
list(JOIN classes "\"\n\"" lines)
file(WRITE ${CLASS_LIST} "\"${lines}\"\n")
