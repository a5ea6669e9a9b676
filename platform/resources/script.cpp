/*
 * Turns the tokens of a resource script into one run of packed resources. The source first reads
 * the whole script, then a ScriptCompiler walks over the tokens statement by statement. Its
 * methods share one reader, so the order in which they read is the grammar. Resources end up in
 * AddKey, which refuses duplicates and appends to the output. The current language is state as
 * well: a LANGUAGE statement holds for the resources that follow it.
 */
#include <algorithm>
#include <fstream>
#include <iterator>
#include <set>

#include "platform/resources/standard.h"
#include "platform/resources/statements.h"

namespace {

class ScriptCompiler {
  public:
    ScriptCompiler(ScriptSource& source, std::vector<Token> tokens)
        : source_(source), reader_(std::move(tokens)) {}

    // Gives the output away by moving it, so an instance can compile only once.
    Bytes Compile() {
        while (!reader_.AtEnd()) {
            if (reader_.Accept("LANGUAGE")) {
                language_ = ReadLanguage();
            } else if (reader_.Accept("STRINGTABLE")) {
                ReadStrings();
            } else {
                ReadResource();
            }
        }
        return std::move(output_);
    }

  private:
    WORD ReadLanguage() {
        // Read in a statement of its own, because the order in which arguments are evaluated is
        // open. `LANGUAGE 9, 1` gives 1 << 10 | 9 = 0x0409.
        const int language = reader_.Int();
        return MAKELANGID(static_cast<WORD>(language), static_cast<WORD>(reader_.NumberAfterComma()));
    }

    // How the original system was to keep a resource in memory; without a meaning here.
    void SkipMemoryFlags() {
        constexpr std::string_view flags[] = {"DISCARDABLE", "MOVEABLE", "FIXED",     "PURE",
                                              "IMPURE",      "PRELOAD",  "LOADONCALL"};
        // A round takes one flag at most, since any_of stops at the first that is accepted. Flags
        // may thus come in any order, or not at all.
        while (std::ranges::any_of(flags, [&](std::string_view flag) { return reader_.Accept(flag); }))
            continue;
    }

    // A single resource may have a language of its own before its BEGIN.
    void ReadStrings() {
        SkipMemoryFlags();
        // A LANGUAGE inside the statement holds for this table only; the outer one is put back
        // after its end.
        const WORD outer = language_;
        if (reader_.Accept("LANGUAGE")) language_ = ReadLanguage();
        reader_.ExpectBegin();
        while (!reader_.AcceptEnd()) {
            const ScriptPlace place = reader_.Peek().place;
            const std::string id = reader_.Name();
            reader_.Accept(",");
            const std::string text = reader_.Text();
            // Each string is a resource of its own under its id. Its bytes go in without a closing
            // zero.
            Add(place, RT_STRING, id, std::as_bytes(std::span(text)));
        }
        language_ = outer;
    }

    void ReadResource() {
        const ScriptPlace place = reader_.Peek().place;
        const std::string name = reader_.Name();
        if (reader_.Accept("DIALOGEX")) {
            SkipMemoryFlags();
            Add(place, RT_DIALOG, name, PackDialog(ReadDialog(reader_, true)));
        } else if (reader_.Accept("DIALOG")) {
            SkipMemoryFlags();
            Add(place, RT_DIALOG, name, PackDialog(ReadDialog(reader_, false)));
        } else if (reader_.Accept("VERSIONINFO")) {
            // The name in the script is dropped for a fixed one, so a second VERSIONINFO in the
            // same language counts as a duplicate.
            Add(place, RT_VERSION, "#1", ReadVersion(reader_));
        } else if (reader_.Accept("BITMAP")) {
            Add(place, RT_BITMAP, name, ReadPictureFile());
        } else if (reader_.Accept("ICON")) {
            Add(place, RT_ICON, name, ReadPictureFile());
        } else if (reader_.Accept("RCDATA")) {
            Add(place, RT_RCDATA, name, ReadData());
        } else {
            const std::string type = reader_.Name();
            // Checked before ReadData, which would otherwise take the next token for a file name.
            // `1 DIALOGUE 0, 0` stops here, because a number follows the type.
            if (!reader_.NextIs("BEGIN") && !reader_.NextIs("{") && reader_.Peek().kind != Token::Text)
                throw ScriptError(place,
                                  "'" + type + "' is no statement, nor followed by data or a file name");
            AddKey(place, type, name, ReadData());
        }
    }

    std::filesystem::path ReadFileName() {
        SkipMemoryFlags();
        const ScriptPlace place = reader_.Peek().place;
        return source_.Find(reader_.Text(), place);
    }

    Bytes ReadPictureFile() {
        // Taken before the file name is read, so that faults in the picture are told at the
        // statement.
        const ScriptPlace place = reader_.Peek().place;
        return ReadPicture(ReadFileName(), place);
    }

    // A file's bytes, or texts and numbers: 16 bits wide, 32 with an L.
    Bytes ReadData() {
        SkipMemoryFlags();
        Bytes data;
        if (!reader_.AcceptBegin()) {
            std::ifstream stream(ReadFileName(), std::ios::binary);
            std::transform(std::istreambuf_iterator<char>(stream), {}, std::back_inserter(data),
                           [](char c) { return static_cast<std::byte>(c); });
            return data;
        }
        while (!reader_.AcceptEnd()) {
            if (reader_.Peek().kind == Token::Text) {
                for (const char c : reader_.Text()) data.push_back(static_cast<std::byte>(c));
            } else {
                // The width hangs on the first token of the number, so it is looked up before
                // Number() consumes it. The lowest byte goes first: 5 gives 05 00, and 5L gives 05
                // 00 00 00.
                const int size = reader_.Peek().text.find_first_of("lL") == std::string::npos ? 2 : 4;
                const std::int64_t value = reader_.Number();
                for (int i = 0; i < size; ++i) data.push_back(static_cast<std::byte>(value >> (8 * i)));
            }
            reader_.Accept(",");
        }
        return data;
    }

    void Add(const ScriptPlace& place, const char* type, const std::string& name, ByteView data) {
        AddKey(place, ResourceKey(type), name, data);
    }
    void AddKey(const ScriptPlace& place, const std::string& type, const std::string& name, ByteView data) {
        // The same name may come again with another type or language; only all three together must
        // be unique.
        if (!known_.emplace(type, name, language_).second)
            throw ScriptError(place, "resource " + name + " is there twice in one language");
        AppendResource(output_, {type, name, language_, data});
    }

    ScriptSource& source_;
    ScriptReader reader_;
    WORD language_ = MAKELANGID(LANG_ENGLISH, SUBLANG_ENGLISH_US);
    std::set<std::tuple<std::string, std::string, WORD>> known_;
    Bytes output_;
};

}  // namespace

// The source has to outlive the compilation: after Read it is still asked for the files that
// statements name.
Bytes CompileScript(ScriptSource& source, const std::filesystem::path& script) {
    return ScriptCompiler(source, source.Read(script)).Compile();
}
