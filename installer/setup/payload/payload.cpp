#include "installer/setup/payload/payload.h"

#include <stdexcept>

#include "installer/script/texts.h"
#include "installer/script/variables.h"
#include "platform/system/text.h"

namespace installer {

namespace {

constexpr const char* listEnd = "$";
constexpr const char* closingMark = "$DOLLAR$";  // a parameter that would close its list
constexpr const char* otherMark = "$WILD_DOLLAR$";

class Reader {
  public:
    explicit Reader(std::string_view text) : lines_(SplitLines(text)) {}

    void Line(std::string& text) { text = Next(); }
    void Flag(bool& flag) { flag = Next() == "TRUE"; }
    void Number(int& number) {
        const std::string line = Next();
        const auto value = ParseNumber(line.substr(0, line.find(' ', line.find_first_not_of(' '))));
        if (!value) throw std::runtime_error("The setup program's data hold \"" + line + "\" for a number.");
        number = static_cast<int>(*value);
    }
    void List(Texts& list) {
        list.clear();
        for (std::string line = Next(); line != listEnd; line = Next()) list.push_back(std::move(line));
    }
    void Parameters(Texts& list) {
        List(list);
        for (std::string& entry : list) {
            if (EqualNoCase(entry, closingMark) || EqualNoCase(entry, otherMark)) entry = listEnd;
        }
    }
    void PairList(Pairs& pairs) {
        Texts list;
        List(list);
        pairs.clear();
        for (std::size_t i = 0; i + 1 < list.size(); i += 2) pairs.emplace_back(list[i], list[i + 1]);
    }

  private:
    std::string Next() {
        if (next_ == lines_.size()) throw std::runtime_error("The setup program's data end early.");
        return std::move(lines_[next_++]);
    }

    Texts lines_;
    std::size_t next_ = 0;
};

class Writer {
  public:
    void Line(const std::string& text) { lines_.push_back(EncodeNewlines(text)); }
    void Flag(bool flag) { Line(BoolToText(flag)); }
    void Number(int number) { Line(std::to_string(number)); }
    void List(const Texts& list) {
        for (const std::string& entry : list) {
            if (entry == listEnd) throw std::runtime_error("\"$\" can't stand alone in a list.");
            Line(entry);
        }
        Line(listEnd);
    }
    void Parameters(Texts list) {
        for (std::string& entry : list) {
            if (entry == listEnd) entry = closingMark;
        }
        List(list);
    }
    void PairList(const Pairs& pairs) {
        Texts list;
        for (const auto& [name, value] : pairs) list.insert(list.end(), {name, value});
        List(list);
    }

    std::string Text() const { return JoinLines(lines_); }

  private:
    Texts lines_;
};

// The order of the file, for both ways.
template <typename Form, typename AnyPayload>
void PassSections(Form& form, AnyPayload& payload) {
    auto& [lists, product] = payload;
    form.List(lists.names);
    form.List(lists.identifiers);
    form.Parameters(lists.parameters.at(0));
    form.List(lists.flags);
    form.Line(product.code);
    form.Line(product.title);
    form.List(product.plugIns);
    form.Line(product.company);
    form.Line(product.contact);
    form.Line(product.helpLink);
    form.Line(product.updateLink);
    form.Line(product.comments);
    form.Line(product.version);
    form.PairList(product.webMediaPasswords);
    form.List(lists.webMediaBlocks);
    form.Number(product.mediaMode);
    form.PairList(product.componentSizes);
    form.Line(product.revision);
    form.List(product.placements);
    form.Flag(product.asksLanguage);
    form.Line(product.defaultLanguage);
    form.PairList(product.commandHeaders);
    form.PairList(product.compilerVariables);
}

}  // namespace

Payload ReadPayload(std::string_view text) {
    Payload payload;
    payload.lists.parameters.resize(1);
    Reader reader(text);
    PassSections(reader, payload);
    return payload;
}

std::string WritePayload(const Payload& payload) {
    Writer writer;
    PassSections(writer, payload);
    return writer.Text();
}

}  // namespace installer
