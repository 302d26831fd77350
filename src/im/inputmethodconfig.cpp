/*
 * Looks up resource names on disk and derives the locale from them. Names are kept as given and
 * searched for anew at each query, so an answer can change when files come or go. An alphabet
 * resource sets the locale and its text direction as it is added, the last one winning, until
 * setLocale switches that off for good.
 */
#include "im/inputmethodconfig.h"

#include <filesystem>
#include <system_error>

namespace kx {

namespace {

constexpr char alphabetKnowledgeMark[] = "-ak-";

// With an error code the call does not throw; a path that cannot be examined counts as not there.
bool exists(const nivu::String& path) {
    std::error_code error;
    return std::filesystem::exists(path.string(), error) && !error;
}

nivu::String joined(const nivu::String& directory, const nivu::String& name) {
    const bool separated = directory.string().ends_with('/') || name.string().starts_with('/');
    return separated ? directory + name : directory + "/" + name;
}

/// Where the name of the file begins.
size_t fileNamePosition(const std::string& path) {
    // Without a separator find_last_of gives npos, and npos + 1 wraps to 0: the whole path is the
    // name.
    return path.find_last_of("/\\") + 1;
}

}  // namespace

void InputMethodConfig::addResource(const nivu::String& name) {
    resourceNames.append(name);
    if (localeFromResource)
        takeLocaleFromResource(name);
}

nivu::String InputMethodConfig::searchResource(const nivu::String& name) const {
    // The name as given wins over the directories, which are then tried in the order they were
    // added.
    if (exists(name))
        return name;
    for (const nivu::String& directory : resourceDirs) {
        const nivu::String path = joined(directory, name);
        if (exists(path))
            return path;
    }
    return nivu::String();
}

nivu::List<nivu::String> InputMethodConfig::resources() const {
    nivu::List<nivu::String> paths;
    for (const nivu::String& name : resourceNames) {
        const nivu::String path = searchResource(name);
        if (!path.isEmpty())
            paths.append(path);
    }
    return paths;
}

nivu::List<nivu::String> InputMethodConfig::missingResources() const {
    nivu::List<nivu::String> missing;
    for (const nivu::String& name : resourceNames)
        if (searchResource(name).isEmpty())
            missing.append(name);
    return missing;
}

unsigned int InputMethodConfig::candidateListSize(Candidate::Type type) const {
    // A negative type would become a huge index here, so the one test against the size catches
    // both ends.
    const auto index = static_cast<size_t>(type);
    return index < candidateListSizes.size() ? candidateListSizes[index] : 0;
}

void InputMethodConfig::setCandidateListSize(Candidate::Type type, unsigned int size) {
    const auto index = static_cast<size_t>(type);
    if (index < candidateListSizes.size())
        candidateListSizes[index] = size;
}

void InputMethodConfig::setLocale(const nivu::String& locale) {
    localeName = locale;
    localeFromResource = false;
    textDirection = InkLayout::getDirectionFromLocale(locale);
}

bool operator==(const InputMethodConfig& a, const InputMethodConfig& b) {
    return a.candidateListSizes == b.candidateListSizes && a.resourceDirs == b.resourceDirs &&
           a.resourceNames == b.resourceNames && a.lexicon == b.lexicon &&
           a.speedQuality == b.speedQuality && a.freezeMs == b.freezeMs &&
           a.unfreezeWords == b.unfreezeWords && a.unfreezeAcrossLines == b.unfreezeAcrossLines &&
           a.strictAliens == b.strictAliens && a.localeName == b.localeName;
}

void InputMethodConfig::takeLocaleFromResource(const nivu::String& name) {
    const std::string& path = name.string();
    // The file name is searched first, so that a mark in a directory does not hide the one of the
    // file.
    size_t mark = path.find(alphabetKnowledgeMark, fileNamePosition(path));
    if (mark == std::string::npos)
        mark = path.find(alphabetKnowledgeMark);  // then a directory may name the locale
    if (mark == std::string::npos)
        return;
    // /res/en_US-ak-cur.res is cut to /res/en_US, whose last part gives en_US;
    // /res/en_US-ak-cur/x.res gives the same through its directory.
    const std::string locale = path.substr(0, mark);
    localeName = locale.substr(fileNamePosition(locale));
    textDirection = InkLayout::getDirectionFromLocale(localeName);
}

}  // namespace kx
