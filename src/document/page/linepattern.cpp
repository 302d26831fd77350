#include "document/page/linepattern.h"

namespace nivu {

namespace {

/// By type.
constexpr std::array<float, 6> parametersOf[] = {
    {123, 321, 0, 0, 0.5f, -1},   {123, 321, 0, 1, 1.5f, 1.5f}, {123, 321, 1, 1, 0.5f, 0.5f},
    {123, 321, 1, 1, 1.5f, 1.5f}, {123, 321, 2, 1, 1.5f, 1.5f}, {123, 321, 1, 1, 0.5f, -1},
    {123, 321, 0, 1.5f, 1.5f, 1},
};

}  // namespace

LinePattern::LinePattern(Type type)
    : patternType(type), parameters(parametersOf[type >= None && type <= Todo ? type : None]) {}

}  // namespace nivu
