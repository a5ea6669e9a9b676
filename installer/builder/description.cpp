/*
 * Reads a description line by line into a SetupDescription and writes the archives of a setup from
 * it. Reader turns each row into product data, files or a script statement; once all rows are
 * read, Complete derives sizes, translations and codes, and CheckScript refuses a faulty script.
 * Statements, package rows and file contents are tied together by two keys: a header of eight
 * digits from the statement's identifier, and the digest of a file's content. WritePatch changes
 * the description that it is given, so the payload has to be written after it.
 */
#include "installer/builder/description.h"
#include "installer/statements/vocabulary.h"

#include <algorithm>
#include <span>
#include <stdexcept>

#include "installer/builder/archive_writer.h"
#include "installer/run/run.h"
#include "installer/script/components.h"
#include "installer/script/files.h"
#include "installer/script/statement.h"
#include "installer/script/texts.h"
#include "installer/setup/media/archive.h"
#include "installer/setup/packages/registry_values.h"
#include "platform/system/files.h"
#include "platform/system/ini_file.h"

namespace installer {

namespace {

constexpr int asWebSetup = 2, asOneFile = 3;

// Ties a row's name to the member that it fills, so that a plain text of the product needs one
// more line in the table and no code.
struct ProductRow {
    const char* name;
    std::string Product::*field;
};
constexpr ProductRow productRows[] = {
    {"Title", &Product::title},
    {"Product Code", &Product::code},
    {"Version", &Product::version},
    {"Company", &Product::company},
    {"Contact", &Product::contact},
    {"Help Address", &Product::helpLink},
    {"Comments", &Product::comments},
    {"Update Address", &Product::updateLink},
    {"Language", &Product::defaultLanguage},
};

// Where quotes end that begin at a word; npos for any other quote, as in 3.5".
std::size_t ClosingQuote(std::string_view line, std::size_t open) {
    const auto divides = [&](std::size_t at) {
        return at >= line.size() || std::string_view(" \t|=").find(line[at]) != line.npos;
    };
    // A quote in the middle of a word opens nothing: in 3.5" a digit stands before it.
    if (open > 0 && !divides(open - 1)) return line.npos;
    // Quotes that are followed by more of a word are passed over; the end of the line divides like
    // a blank.
    std::size_t close = line.find('"', open + 1);
    while (close != line.npos && !divides(close + 1)) close = line.find('"', close + 1);
    return close;
}

// Splits at each "|" outside quotes. The loop runs one place beyond the line, where its end closes
// the last column, so there is at least one column even for an empty text.
Texts SplitColumns(std::string_view line) {
    Texts columns;
    std::size_t start = 0;
    for (std::size_t at = 0; at <= line.size(); ++at) {
        const std::size_t close = at < line.size() && line[at] == '"' ? ClosingQuote(line, at) : line.npos;
        // Going on from the closing quote keeps a "|" between the quotes from dividing.
        if (close != line.npos) at = close;
        if (at < line.size() && line[at] != '|') continue;
        std::string_view column = TrimBlanks(line.substr(start, at - start));
        const bool isQuoted = column.starts_with('"') && ClosingQuote(column, 0) == column.size() - 1;
        // Quotes go when they enclose the whole column and protect a "|" in it; others belong to
        // the value. So Run | "a|b" | "c" becomes Run, a|b and "c" with its quotes.
        if (isQuoted && column.find('|') != column.npos) column = column.substr(1, column.size() - 2);
        columns.emplace_back(column);
        start = at + 1;
    }
    return columns;
}

// The same text gives the same GUID in every build.
std::string GuidOf(const std::string& text) {
    std::string digits = ToUpper(DigestOf(text)).substr(0, 32);
    // From the back, so that a dash doesn't shift the places still to come. The groups get 8, 4,
    // 4, 4 and 12 digits.
    for (const int place : {20, 16, 12, 8}) digits.insert(place, "-");
    return "{" + digits + "}";
}

// Holds the state of one pass over a description. Rows act in their order: web blocks, branches
// and plug-ins affect the statements that follow them. Read moves the result out, so a Reader
// serves for one file.
class Reader {
  public:
    explicit Reader(const Texts& folders) : folders_(folders) {}

    SetupDescription Read(const std::string& file) {
        const std::optional<Texts> lines = ReadLines(file);
        if (!lines) throw std::runtime_error("There is no description \"" + file + "\".");
        // AddStatement puts the values into parameters[0], which has to exist by then.
        setup_.payload.lists.parameters.resize(1);
        setup_.payload.product.mediaMode = asOneFile;
        // The predefined component comes first and is listed even when no file belongs to it.
        sizes_.emplace_back(predefinedComponent, 0);
        for (std::size_t i = 0; i < lines->size(); ++i) {
            const std::string_view line = TrimBlanks((*lines)[i]);
            if (line.empty() || line.starts_with('#')) continue;
            try {
                AddRow(SplitColumns(line));
                places_.resize(setup_.payload.lists.names.size(), i + 1);
            } catch (const std::runtime_error& error) {
                throw std::runtime_error(file + ":" + std::to_string(i + 1) + ": " + error.what());
            }
        }
        Complete();
        CheckScript(file);
        return std::move(setup_);
    }

  private:
    void AddRow(const Texts& columns) {
        const auto column = [&](std::size_t number) {
            return number < columns.size() ? columns[number] : std::string();
        };
        const std::string& name = columns[0];
        // The product's own texts come first; a later row of the same name replaces the earlier
        // value. A name that matches nothing here or below is taken for a statement.
        for (const ProductRow& row : productRows) {
            if (name != row.name) continue;
            setup_.payload.product.*row.field = column(1);
            return;
        }
        if (name == "Support Files") {
            // Files are kept by their plain names, without folders, so of two with the same name
            // the later one stays.
            for (const std::string& file : SplitDelimitedText(column(1), ' '))
                setup_.supportFiles[PlainName(file)] = Content(file);
        } else if (name == "Setup Files") {
            for (const std::string& file : SplitDelimitedText(column(1), ' '))
                setup_.setupFiles[PlainName(file)] = Content(file);
        } else if (name == "Web Setup") {  // fetched files stay in setup's own folder, for repairs
            setup_.payload.product.mediaMode = IsTrueText(column(1)) ? asWebSetup : asOneFile;
        } else if (name == "Web Password") {  // of one block, or "offline" for all that have none
            setup_.payload.product.webMediaPasswords.emplace_back(column(1), column(2));
        } else if (name == "Plug-In") {  // a statement, and the library that runs it
            // The row has to stand above the first use of its statement, since AddStatement looks
            // it up in this list at once.
            setup_.payload.product.plugIns.push_back(column(1));
            setup_.supportFiles[column(1) + ".dll"] = Content(column(2));
        } else if (name == "Translation") {
            AddTranslation(column(1), Content(column(2)));
        } else if (name == "Message Texts") {  // of the setup program itself
            AddMessages(column(1), Content(column(2)));
        } else {
            AddStatement(columns);
        }
    }

    // Adds one statement to the script's lists, which run side by side: names, identifiers, flags
    // and webMediaBlocks each get an entry here, whatever the statement is. Then its files or its
    // package row follow under the same header.
    void AddStatement(const Texts& columns) {
        const Statement* const statement = FindStatement(columns[0]);
        const Texts& plugIns = setup_.payload.product.plugIns;
        if (!statement && std::ranges::find(plugIns, columns[0]) == plugIns.end())
            throw std::runtime_error("There is no statement \"" + columns[0] + "\".");
        // A plug-in's statement has no entry in the vocabulary, so its values go unchecked.
        if (statement) CheckValues(*statement, columns);
        ScriptLists& lists = setup_.payload.lists;
        const bool installsFiles = columns[0] == "Install Files" || columns[0] == "Install Assembly";
        if (installsFiles && columns.size() < 3)
            throw std::runtime_error("\"" + columns[0] + "\" names no files or no component.");
        // More files in a later version don't make it another statement.
        Texts identity = columns;
        // Without the column of files, "Install Files | a b | Main" and "Install Files | a b c |
        // Main" get the same identifier. A patch relies on this to know the statement again.
        if (installsFiles) identity.erase(identity.begin() + 1);
        const std::string text = DelimitedText(identity, '|');
        // The count tells equal statements apart: the first is hashed with 1 behind its text, the
        // second with 2. Another equal one put in front therefore shifts the identifiers among
        // them.
        const std::string identifier = GuidOf(text + std::to_string(++timesUsed_[text]));
        // The first eight digits, behind the opening brace.
        const std::string header = identifier.substr(1, 8);

        // Has to come before the name is added: the size is still the index of this statement, and
        // LineOf reads it back.
        setup_.payload.product.commandHeaders.emplace_back(header, std::to_string(lists.names.size()));
        lists.names.push_back(columns[0]);
        lists.identifiers.push_back(identifier);
        lists.flags.emplace_back();
        FollowBlocks(columns, statement ? statement->flow : Flow::None);
        lists.webMediaBlocks.push_back(installsFiles ? block_ : "");
        if (columns.size() > 1) {
            // One flat list for the whole script: the identifier, then the values. A statement
            // without values leaves nothing in it.
            Texts& parameters = lists.parameters[0];
            parameters.push_back(identifier);
            parameters.insert(parameters.end(), columns.begin() + 1, columns.end());
        }
        if (installsFiles) {
            const Texts files = SplitDelimitedText(columns[1], ' ');
            RefuseOtherLetterCase(files, columns.size() > 3 ? columns[3] : "");
            AddFiles(header, files, columns[2]);
        } else {
            AddPackageRow(header, columns);
        }
    }

    // A web block ends with the branch that it stands in: who doesn't come there has no addresses for it.
    void FollowBlocks(const Texts& columns, Flow flow) {
        // A branch's own rows are compared at the depth inside it, so the depth rises before the
        // check and falls after it. A block begun at depth 1 survives the "End" of an inner branch
        // at depth 2, and ends with the next "Else" or "End" at depth 1.
        if (flow == Flow::If || flow == Flow::WizardLoop) ++depth_;
        const bool endsBranch = flow == Flow::ElseIf || flow == Flow::Else || flow == Flow::End;
        if (endsBranch && depth_ <= blockDepth_) block_.clear();
        if (flow == Flow::End) --depth_;
        if (columns[0] != "Web Media Block") return;
        // A row without a name ends the block, and later files go into the package again.
        block_ = columns.size() > 1 ? columns[1] : "";
        blockDepth_ = depth_;
    }

    // What stands there already; variables get their values later.
    static void CheckValues(const Statement& statement, const Texts& columns) {
        for (std::size_t i = 1; i < columns.size(); ++i) {
            const std::string& value = columns[i];
            // Comes before the count is checked, so that empty columns at the end of a row do no
            // harm.
            if (value.empty() || value.find('$') != value.npos) continue;
            if (i > statement.parameters.size())
                throw std::runtime_error("\"" + value + "\" is one value too many: " + FormOf(statement));
            const Parameter& parameter = statement.parameters[i - 1];
            const std::string name = parameter.name;
            if (parameter.kind == Kind::Number && !ParseNumber(value))
                throw std::runtime_error(name + ": \"" + value + "\" is no number.");
            if (parameter.kind == Kind::YesNo && !IsTrueText(value) && !EqualNoCase(value, "FALSE"))
                throw std::runtime_error(name + ": \"" + value + "\" is neither TRUE nor FALSE.");
            // A parameter may bring a check of its own, which returns the fault as a text, or an
            // empty one.
            if (const std::string fault = parameter.refuse ? parameter.refuse(value) : ""; !fault.empty())
                throw std::runtime_error(fault);
        }
    }

    // Setups don't tell names by it: the later file would take the place of the first. Two branches may bring one each.
    void RefuseOtherLetterCase(const Texts& files, const std::string& folder) {
        for (const std::string& file : files) {
            const std::string name = PlainName(file);
            // The map ignores letter case, so "README.TXT" finds the entry of "Readme.txt" in the
            // same folder. The first spelling stays in it.
            const auto [known, isNew] = installed_.try_emplace(AddBackslash(folder) + name, name, depth_ > 0);
            const auto& [spelling, isInBranch] = known->second;
            // Another spelling passes when both files stand in branches and the first isn't among
            // the files of this very statement, which would install the two together.
            const bool isAlone = isInBranch && depth_ > 0 && !Contains(files, spelling);
            if (spelling != name && !isAlone)
                throw std::runtime_error("\"" + name + "\" and \"" + spelling +
                                         "\" are one name in an installed folder. Please rename one.");
        }
    }
    static bool Contains(const Texts& files, const std::string& name) {
        return std::ranges::any_of(files, [&](const std::string& file) { return PlainName(file) == name; });
    }

    // Makes a "file" row for each file and stores the content under its digest, so equal contents
    // are kept once in the package or in a web block.
    void AddFiles(const std::string& header, const Texts& files, const std::string& component) {
        for (const std::string& file : files) {
            std::string content = Content(file);
            const std::string digest = DigestOf(content);
            // The start of the content decides, not the name: the mark of an ELF file, or the "#!"
            // of a script.
            const char* const kind =
                content.starts_with("\177ELF") || content.starts_with("#!") ? "program" : "data";
            setup_.package.rows.push_back({"file", {header, "[1]", PlainName(file), kind, digest}});
            // The size has to be taken before the next statement moves the content away. It counts
            // for each file, even where two share one stored content.
            CountSize(component, static_cast<std::int64_t>(content.size()));
            (block_.empty() ? setup_.contents : setup_.webMedia[block_])[digest] = std::move(content);
        }
    }

    // Component names are compared without regard to letter case, and the first spelling is the
    // one that is kept. A list instead of a map leaves them in the order of their first use.
    void CountSize(const std::string& component, std::int64_t size) {
        const auto known = std::find_if(sizes_.begin(), sizes_.end(),
                                        [&](const auto& each) { return EqualNoCase(each.first, component); });
        if (known == sizes_.end()) {
            sizes_.emplace_back(component, size);
        } else {
            known->second += size;
        }
    }

    // Fills the pattern that the vocabulary has for the statement; one without a pattern adds no
    // row. The pattern's first cell names the table, and the header takes the first place of the
    // new row. Both "$TARGETDIR$\bin" and "$TARGETDIR$bin" end as "[TARGETDIR]\bin".
    void AddPackageRow(const std::string& header, const Texts& columns) {
        const Statement* const statement = FindStatement(columns[0]);
        if (!statement || statement->packageRow.empty()) return;
        Texts cells{header};
        for (const std::string cell : std::span(statement->packageRow).subspan(1)) {
            // "@2" stands for the statement's second value, and other cells are taken as they are.
            // One digit is read, so a pattern reaches the values 1 to 9. A value that the row
            // lacks becomes empty.
            const std::size_t number = cell[0] == '@' ? cell[1] - '0' : 0;
            const std::string text = number == 0 ? cell : number < columns.size() ? columns[number] : "";
            // As scripts know it, with its last backslash.
            cells.push_back(ReplaceText(ReplaceText(text, "$TARGETDIR$\\", "$TARGETDIR$"), "$TARGETDIR$",
                                        "[TARGETDIR]\\"));
        }
        setup_.package.rows.push_back({statement->packageRow[0], std::move(cells)});
    }

    // "page.control=text" for the pages, "original text=text" for the script.
    void AddTranslation(const std::string& language, const std::string& content) {
        // Several rows for one language add up, and a later text for the same key replaces the
        // earlier one.
        auto& texts = translations_[language];
        for (const std::string& line : SplitLines(content)) {
            // The first "=" divides, so a translation may contain more of them, but an original
            // text can't.
            const std::size_t sign = line.find('=');
            if (sign != line.npos && !line.starts_with('#'))
                texts[line.substr(0, sign)] = line.substr(sign + 1);
        }
    }

    // For the time before the user has chosen a language, and for that after it.
    void AddMessages(const std::string& language, const std::string& texts) {
        const std::string english = Messages().LanguageBlock();
        std::string& all = setup_.setupFiles["lang.loc"];
        // The list opens with the English block once, before the first language is added.
        if (all.empty()) all = english;
        Texts block = SplitLines(texts);
        // Blocks have a fixed number of lines: a short text is filled up with empty ones, and a
        // long one is cut.
        block.resize(Messages::blockLines);
        all += language + "\r\n" + JoinLines(block) + "English\r\n" + english;
        setup_.supportFiles["shared.translations." + language] = texts;
    }

    // Needs all rows, and keeps an order: the codes are made last, because they are a digest of
    // what the earlier steps have filled in.
    void Complete() {
        Product& product = setup_.payload.product;
        // Without a code of its own a product gets one from its title, so versions with the same
        // title share it.
        if (product.code.empty()) product.code = GuidOf(product.title);
        for (const auto& [component, size] : sizes_)
            product.componentSizes.emplace_back(component, std::to_string(size));
        product.asksLanguage = !translations_.empty();
        product.compilerVariables = {{"TITLE", product.title},
                                     {"VERSION", product.version},
                                     {"LANGUAGE", product.defaultLanguage},
                                     {"LOADOLDDATA", "TRUE"}};  // new versions keep the user's choices
        WriteTranslations();

        PackageTable& package = setup_.package;
        package.productCode = product.code;
        package.title = product.title;
        package.version = product.version;
        // A change in the table, where each file's digest stands, or in the payload leads to
        // another code. WritePatch replaces it with the earlier package's.
        product.revision = package.packageCode = GuidOf(WriteTable(package) + WritePayload(setup_.payload));
    }

    // Three lists side by side: what a text belongs to, the text itself, and its translation.
    void WriteTranslations() {
        if (translations_.empty()) return;
        const std::string& title = setup_.payload.product.title;
        setup_.supportFiles[title + ".mtx"] = "";
        // Empty at first; if the default language has translations of its own, the loop below
        // fills this file.
        setup_.supportFiles["translations." + setup_.payload.product.defaultLanguage] = "";
        Pairs originals = ScriptTexts();
        for (const auto& [language, texts] : translations_) {
            for (const auto& [key, text] : texts) {
                // A key with a dot and no blank is taken for a control on a page. It has no
                // original text here, so an empty one holds its place.
                const bool isControl = key.find('.') != key.npos && key.find(' ') == key.npos;
                if (isControl) originals.emplace_back(key, "");
            }
        }
        // Line n of the map, of the originals and of each language belong together, so the files
        // have to be written from the same list in the same order.
        Texts keys, authored;
        for (const auto& [key, text] : originals) {
            keys.push_back(key);
            authored.push_back(text);
        }
        setup_.supportFiles["translations.Map"] = JoinLines(keys);
        setup_.supportFiles["translations.Original"] = JoinLines(authored);
        for (const auto& [language, texts] : translations_) {
            Texts translated;
            for (const auto& [key, text] : originals) {
                // Texts of the script are looked up by their original, controls by their key. What
                // a language doesn't translate keeps the original, which is empty for a control.
                const auto found = texts.find(text.empty() ? key : text);
                translated.push_back(found == texts.end() ? text : found->second);
            }
            setup_.supportFiles["translations." + language] = JoinLines(translated);
        }
    }

    // By the statements' identifiers, one line for each of their translated texts.
    Pairs ScriptTexts() const {
        Pairs texts;
        const Script script(setup_.payload.lists);
        for (int line = 0; line < script.Size(); ++line) {
            const Statement* const statement = FindStatement(script.Name(line));
            if (!statement) continue;  // a plug-in's
            if (script.Name(line) == "Localization Variable")
                texts.emplace_back(VariableKey(VariableParameter(script.Parameter(line, 1)).name),
                                   script.Parameter(line, 2));
            const std::vector<Parameter>& parameters = statement->parameters;
            // The number in "localised" is the text's place among those of its statement, which
            // may differ from the order of the parameters.
            std::map<int, std::string> localised;
            for (std::size_t i = 0; i < parameters.size(); ++i) {
                const int place = parameters[i].localised;
                if (place > 0) localised[place] = script.Parameter(line, static_cast<int>(i) + 1);
            }
            // Gaps become empty lines, so that the place can be counted from the identifier's
            // first line: texts at places 1 and 3 give three lines, the second empty.
            for (int place = 1; !localised.empty() && place <= localised.rbegin()->first; ++place)
                texts.emplace_back(script.Identifier(line), localised[place]);
        }
        return texts;
    }

    // Gathers all faults before it throws, so that one run shows them together, each with its line
    // in the description.
    void CheckScript(const std::string& file) const {
        std::string faults;
        for (const ScriptFault& fault : CompileScript(Script(setup_.payload.lists))) {
            // A fault may lie behind the last statement; then there is no line to name.
            const bool hasLine = fault.line < std::ssize(places_);
            faults += (faults.empty() ? "" : "\n") + file + ":" +
                      (hasLine ? std::to_string(places_[fault.line]) + ": " : " ") + fault.message;
        }
        const Script script(setup_.payload.lists);
        for (int line = 0; line < script.Size(); ++line) {
            const std::string page = script.Parameter(line, 1) + ".dfm";
            // A page whose name holds a variable isn't known yet and passes.
            const bool isKnown = script.Name(line) != "Display Dialog" || page.find('$') != page.npos ||
                                 std::ranges::any_of(setup_.supportFiles, [&](const auto& support) {
                                     return EqualNoCase(support.first, page);
                                 });
            if (!isKnown)
                faults += (faults.empty() ? "" : "\n") + file + ":" + std::to_string(places_[line]) + ": \"" +
                          page + "\" isn't among the \"Support Files\".";
        }
        if (!faults.empty()) throw std::runtime_error(faults);
    }

    static std::string PlainName(const std::string& file) {
        // Without a slash of either kind find_last_of gives npos, and npos + 1 is 0: the whole
        // name.
        return file.substr(file.find_last_of("/\\") + 1);
    }

    std::string Content(const std::string& file) const { return ReadFrom(folders_, file); }

    // A reference: the folders have to outlive the Reader, as they do in ReadDescription.
    const Texts& folders_;
    SetupDescription setup_;
    std::string block_;  // of web media
    // How many branches and wizard loops are open, and how many were when block_ began.
    int depth_ = 0, blockDepth_ = 0;
    std::vector<std::size_t> places_;  // the description's line for each of the script
    std::vector<std::pair<std::string, std::int64_t>> sizes_;
    // By place: how the first file's name is spelled, and whether it stands in a branch.
    std::map<std::string, std::pair<std::string, bool>, LessNoCase> installed_;
    // How often a statement's text has come up, for GuidOf.
    std::map<std::string, int> timesUsed_;
    std::map<std::string, std::map<std::string, std::string>> translations_;  // by language
};

}  // namespace

// The first folder that has the file wins, so the order of the folders matters. The result is
// empty when none has it.
std::string FindIn(const Texts& folders, const std::string& file) {
    for (const std::string& folder : folders)
        if (FileExists(folder + "/" + file)) return folder + "/" + file;
    return "";
}

std::string ReadFrom(const Texts& folders, const std::string& file) {
    const std::string path = FindIn(folders, file);
    auto content = path.empty() ? std::nullopt : ReadWholeFile(path);
    // Also reached when the file is there but can't be read.
    if (!content) throw std::runtime_error("There is no file \"" + file + "\".");
    return std::move(*content);
}

SetupDescription ReadDescription(const std::string& file, const Texts& folders) {
    return Reader(folders).Read(file);
}

void WriteSupportArchive(const std::string& file, const SetupDescription& setup) {
    ArchiveWriter archive(file);
    for (const auto& [name, content] : setup.supportFiles) archive.Add(name, content);
    archive.Close();
}

// The table stands under its fixed name and each content under its digest, by which the rows in
// the table refer to it.
void WritePackage(const std::string& file, const SetupDescription& setup) {
    ArchiveWriter archive(file);
    archive.Add(tableName, WriteTable(setup.package));
    for (const auto& [digest, content] : setup.contents) archive.Add(digest, content);
    archive.Close();
}

// Makes one archive for each block, with the block's own password and its files in a folder of
// that name. In spite of the ending it is a ZIP archive, as ArchiveWriter makes for names that
// don't end in ".tgz".
void WriteWebMedia(const std::string& folder, const SetupDescription& setup) {
    for (const auto& [block, contents] : setup.webMedia) {
        ArchiveWriter archive(folder + "/" + block + ".7zip", setup.payload.product.WebMediaPassword(block));
        for (const auto& [digest, content] : contents) archive.Add(block + "/" + digest, content);
        archive.Close();
    }
}

// Finds a statement's index by the header in the row's first cell. The row has to come from this
// setup: one from an earlier package may have a header that isn't in the list, and the result of
// the search is used unchecked.
static int LineOf(const SetupDescription& setup, const PackageRow& row) {
    const auto& headers = setup.payload.product.commandHeaders;
    return std::stoi(std::ranges::find(headers, row[0], &std::pair<std::string, std::string>::first)->second);
}

// What the earlier script hasn't run gets its values from the patch's own.
static void RefuseUnreachedRows(const SetupDescription& setup, const PackageTable& earlier,
                                const Script& script, int end) {
    for (const PackageRow& row : setup.package.rows) {
        // Headers come from the statements' texts, so a row with another value counts as new,
        // while one whose files alone have changed is still known.
        const bool isKnown =
            std::ranges::any_of(earlier.rows, [&](const auto& old) { return old[0] == row[0]; });
        const int line = LineOf(setup, row);
        if (isKnown || line < end) continue;
        throw std::runtime_error("\"" + script.Name(line) + " | " + script.Parameter(line, 1) +
                                 " ...\" is new or has changed: it must stand in front of \"Apply Patch\".");
    }
}

// "file" and "package" may be the same path. That works because the earlier table and the list of
// its contents are read before WritePackage writes.
void WritePatch(const std::string& file, SetupDescription& setup, const std::string& package) {
    const PackageTable earlier = OpenPackage(package);
    const Script script(setup.payload.lists);
    // The index of "Apply Patch"; rows of statements in front of it are the patch's own.
    int end = 0;
    while (end < script.Size() && script.Name(end) != "Apply Patch") ++end;
    if (end == script.Size())
        throw std::runtime_error("The script of a patch needs the statement \"Apply Patch\".");
    RefuseUnreachedRows(setup, earlier, script, end);
    // The last row has the last word on a place that several fill: the new value, not the earlier one.
    std::ranges::stable_partition(setup.package.rows,
                                  [&](const PackageRow& row) { return LineOf(setup, row) > end; });
    // The patch bears the code of the package that it belongs to, not the one that Complete has
    // made.
    const std::string code = earlier.packageCode;
    setup.package.packageCode = setup.payload.product.revision = code;
    // Contents are named by digest in both packages, so what the earlier one has already is left
    // out here, while its rows stay in the table.
    for (const ArchiveEntry& entry : ListArchive(package, "")) setup.contents.erase(entry.name);
    WritePackage(file, setup);
}

}  // namespace installer
