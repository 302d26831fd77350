#pragma once

#include "text/textinput.h"

/// The tree of a formula that was read.
namespace kelantor {

/// One symbol.
class MathTerminal : public Object {
public:
    MathTerminal(std::vector<int32_t> items, std::vector<ScoredLabel> labels)
        : Object(type::mathTerminalNode), items(std::move(items)), labels(std::move(labels)) {}

    int32_t itemCount() const { return static_cast<int32_t>(items.size()); }
    void item(int32_t index, _kxMathItem* item) const;
    void label(int32_t candidate, Reference charset, _kxString* label) const;
    int32_t selectedCandidate() const { return 0; }

private:
    const std::vector<int32_t> items;
    const std::vector<ScoredLabel> labels;
};

/// The ways to read a part of a formula. There is never more than one.
class MathChoice : public Object {
public:
    explicit MathChoice(Ref<Object> only) : Object(type::mathChoiceNode), only(std::move(only)) {}

    Ref<Object> alternative(int32_t index) const;
    int32_t selectedAlternative() const { return 0; }

private:
    const Ref<Object> only;
};

/// Parts that belong together in the way that the rule's name says.
class MathRule : public Object {
public:
    MathRule(std::string name, std::vector<Ref<Object>> children)
        : Object(type::mathRuleNode), ruleName(std::move(name)), children(std::move(children)) {}

    void name(Reference charset, _kxString* name) const { giveText(charset, name, ruleName); }
    int32_t childCount() const { return static_cast<int32_t>(children.size()); }
    Ref<Object> child(int32_t index) const;

private:
    const std::string ruleName;
    const std::vector<Ref<Object>> children;
};

}  // namespace kelantor
