// printink <alphabet>: somebody writes what the input says, one step a line.
//
//   at <x> <baseline>                         moves the hand
//   write <text>                              goes on writing
//   formula <formula>                         the same in the notation of support/formula.h
//   sketch <x> <y> <x> <y> ...                draws one shaky stroke through the points
//   box <left> <top> <right> <bottom> <text>  writes into a guide box
//   strike <step>                             strikes out the ink of a step; the first is 0
//   tap <step>                                taps on it
//   strikebox <left> <top> <right> <bottom>   strikes out a guide box
//
// Each step gives one line: the x and y of its points, with a semicolon after each stroke.

#include <iostream>
#include <iterator>
#include <sstream>
#include <stdexcept>

#include "support/pen.h"

namespace {

using support::PenInk;

template <class T>
T next(std::istream& words) {
    T value{};
    if (!(words >> value))
        throw std::runtime_error("a step is incomplete");
    return value;
}

support::PenBox nextBox(std::istream& words) {
    return {next<float>(words), next<float>(words), next<float>(words), next<float>(words)};
}

std::string rest(std::istream& words) {
    std::string text;
    std::getline(words.ignore(), text);
    return text;
}

PenInk take(const std::string& step, support::Writer& writer, const std::vector<PenInk>& before) {
    std::istringstream words(step);
    const auto verb = next<std::string>(words);
    if (verb == "write")
        return writer.write(rest(words));
    if (verb == "formula")
        return writer.writeFormula(rest(words));
    if (verb == "sketch")
        return writer.sketch({{std::istream_iterator<float>(words), {}}});
    if (verb == "strike")
        return {writer.strikeThrough(before.at(next<std::size_t>(words)))};
    if (verb == "tap")
        return {writer.tap(before.at(next<std::size_t>(words)))};
    if (verb == "strikebox")
        return {writer.strikeThrough(nextBox(words))};
    if (verb == "box") {
        const support::PenBox box = nextBox(words);
        return writer.writeIn(box, rest(words));
    }
    if (verb != "at")
        throw std::runtime_error("no such step: " + verb);
    const auto x = next<float>(words);
    writer.moveTo(x, next<float>(words));
    return {};
}

}  // namespace

int main(int count, char** arguments) {
    if (count != 2)
        return 2;
    support::Writer writer({.alphabet = arguments[1]});
    std::vector<PenInk> inks;
    for (std::string step; std::getline(std::cin, step);)
        inks.push_back(take(step, writer, inks));
    for (const PenInk& ink : inks) {
        for (const support::PenStroke& stroke : ink) {
            for (const support::PenPoint& point : stroke)
                std::cout << point.x << ' ' << point.y << ' ';
            std::cout << ';';
        }
        std::cout << '\n';
    }
}
