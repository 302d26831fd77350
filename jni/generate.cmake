# cmake -DSWIG=<program> -DNATIVES=<file> -DCLASS_LIST=<file> -P generate.cmake
#
# Runs SWIG. The C++ file is touched only when it changes, and holds no path of this machine.
get_filename_component(folder ${NATIVES} DIRECTORY)
set(folder ${folder}/generated)
file(REMOVE_RECURSE ${folder})
file(MAKE_DIRECTORY ${folder})

execute_process(COMMAND ${SWIG} -c++ -java -Wall -Werror -package com.quentacore -outdir ${folder}
    -o ${folder}/natives.cpp quentacore.i
    WORKING_DIRECTORY ${CMAKE_CURRENT_LIST_DIR}/interface COMMAND_ERROR_IS_FATAL ANY)
file(COPY_FILE ${folder}/natives.cpp ${NATIVES} ONLY_IF_DIFFERENT)

file(GLOB classes ${folder}/*.java)
list(JOIN classes "\"\n\"" lines)
file(WRITE ${CLASS_LIST} "\"${lines}\"\n")
