/*
 * Gathers what the listed modules offer into two hash tables, one of types and one of interfaces,
 * keyed by number. The tables are built at the first lookup and only read afterwards. An unknown
 * number makes typeEntry throw, whereas interfaceEntry gives null, which its callers must check
 * for.
 */
#include <unordered_map>

#include "module.h"

namespace kelantor {

extern const Module textModule, userObjectModule, fileSystemModule, resourceModule,
    recognizerModule, textInputModule, textRecognizerModule, textTaggerModule, shapeModule,
    mathModule, analyzerModule, indexModule, searchModule, jsonModule, itemModule, inkModule,
    selectionModule, layoutModule, pageModule, documentModule, interpolatorModule;

namespace {

const Module* const modules[] = {
    &textModule,         &userObjectModule, &fileSystemModule,     &resourceModule,
    &recognizerModule,   &textInputModule,  &textRecognizerModule, &textTaggerModule,
    &shapeModule,        &mathModule,       &analyzerModule,       &indexModule,
    &searchModule,       &jsonModule,       &itemModule,           &inkModule,
    &selectionModule,    &layoutModule,     &pageModule,           &documentModule,
    &interpolatorModule,
};

struct Tables {
    std::unordered_map<int32_t, TypeEntry> types;
    std::unordered_map<int32_t, InterfaceEntry> interfaces;

    Tables() {
        // These numbers are known but offer no way to make an object: typeEntry finds them, with
        // create, createFrom and load all null. They come first, so a module that lists one of
        // them replaces the bare entry.
        for (const int32_t number : {int32_t{type::userObjects}, 300, 301, 307})
            types[number] = {number};
        for (const Module* module : modules) {
            // A number that is listed twice keeps its last entry, so the order of the modules
            // would count then.
            for (const TypeEntry& entry : module->types)
                types[entry.number] = entry;
            for (const InterfaceEntry& entry : module->interfaces)
                interfaces[entry.number] = entry;
        }
    }
};

/// Never destroyed: engines are still called while the process exits.
const Tables& tables() {
    // Initialised once, even when several threads make the first call.
    static const Tables& tables = *new Tables;
    return tables;
}

}  // namespace

const TypeEntry& typeEntry(int32_t number) {
    const auto entry = tables().types.find(number);
    if (entry == tables().types.end())
        throw Failure{error::noSuchType};
    return entry->second;
}

const InterfaceEntry* interfaceEntry(int32_t number) {
    const auto entry = tables().interfaces.find(number);
    return entry == tables().interfaces.end() ? nullptr : &entry->second;
}

}  // namespace kelantor
