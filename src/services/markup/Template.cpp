/*
 * Fills templates whose tags begin with TMPL_: var writes a value, if chooses between two parts,
 * loop repeats its body for each row. Parser turns the text into a tree of nodes, and write walks
 * that tree, asking a Scope for the values that can be seen at each place. The whole text is
 * parsed before anything is written, so a template with a bad tag ends in a TemplateError and not
 * in half a page.
 */
#include "markup/Template.h"

#include <algorithm>

namespace lm
{

// Null means that the name isn't set, which differs from an empty text: Scope looks further out
// only for null.
const std::string* TemplateValues::text(const std::string& name) const
{
    const auto found = m_texts.find(name);
    return found == m_texts.end() ? nullptr : &found->second;
}

const std::vector<TemplateValues>& TemplateValues::rows(const std::string& loop) const
{
    static const std::vector<TemplateValues> none;
    const auto found = m_loops.find(loop);
    return found == m_loops.end() ? none : found->second;
}

namespace
{

struct Node {
    enum Kind { text, variable, condition, loop };
    Kind kind = text;
    std::string name; // of the value, or the text itself
    bool seesOuter = false;
    bool seesCounter = false;
    std::vector<Node> body = {};
    std::vector<Node> otherwise = {};
};

struct Tag {
    std::string name; // "var", "/if" …
    std::vector<std::string> words;
};

class Parser
{
public:
    explicit Parser(std::string_view text)
        : m_text(text)
    {
    }

    std::vector<Node> parse()
    {
        Tag end;
        // At the top level only the end of the text closes, so a stray closing tag goes on to
        // parseNode and fails there.
        std::vector<Node> nodes = parseUntil({""}, end);
        return nodes;
    }

private:
    /// Nodes up to one of the closing tags; the end of the text counts as the tag "".
    std::vector<Node> parseUntil(const std::vector<std::string_view>& closing, Tag& end)
    {
        std::vector<Node> nodes;
        for (;;) {
            // Text comes first, so what stands before the closing tag still belongs to these
            // nodes.
            if (std::string text = textBeforeTag(); !text.empty())
                nodes.push_back({Node::text, std::move(text)});
            const Tag tag = readTag();
            if (std::find(closing.begin(), closing.end(), tag.name) != closing.end()) {
                end = tag;
                return nodes;
            }
            nodes.push_back(parseNode(tag));
        }
    }

    Node parseNode(const Tag& tag)
    {
        // A misplaced closing tag has no words behind its name, nor has the empty tag for the end
        // of the text, which gets here when an if or a loop is still open.
        if (tag.words.empty())
            fail(tag.name.empty() ? "a tag is not closed" : "unexpected tag TMPL_" + tag.name);
        Tag end;
        Node node{Node::variable, tag.words.front()};
        if (tag.name == "if") {
            node.kind = Node::condition;
            node.body = parseUntil({"else", "/if"}, end);
            if (end.name == "else")
                node.otherwise = parseUntil({"/if"}, end);
        } else if (tag.name == "loop") {
            node.kind = Node::loop;
            node.seesOuter = std::count(tag.words.begin(), tag.words.end(), "__GLOBAL_VARS__") > 0;
            node.seesCounter = std::count(tag.words.begin(), tag.words.end(), "__CONTEXT_VARS__") > 0;
            node.body = parseUntil({"/loop"}, end);
        } else if (tag.name != "var") {
            fail("unknown tag TMPL_" + tag.name);
        }
        return node;
    }

    std::string textBeforeTag()
    {
        const auto sameLetter = [](char a, char b) { return std::toupper(static_cast<unsigned char>(a)) == b; };
        const auto begin = m_text.begin() + m_position;
        auto tag = m_text.end();
        // Whichever opening comes first wins; without one, tag stays at the end and the rest of
        // the text is returned.
        for (const std::string_view opening : {"<TMPL_", "</TMPL_"})
            tag = std::min(tag, std::search(begin, m_text.end(), opening.begin(), opening.end(), sameLetter));
        m_position = tag - m_text.begin();
        return {begin, tag};
    }

    Tag readTag()
    {
        if (m_position == m_text.size())
            return {};
        const std::size_t end = m_text.find('>', m_position);
        if (end == std::string_view::npos)
            fail("a tag lacks its >");
        const bool closes = m_text[m_position + 1] == '/';
        Tag tag;
        std::string word;
        const std::size_t nameStart = m_position + (closes ? 7 : 6);
        // The added space ends the last word. A LOOP tag with rows and __GLOBAL_VARS__ gives three
        // words, of which the first is taken off below as the name loop.
        for (const char letter : std::string(m_text.substr(nameStart, end - nameStart)) + ' ') {
            if (!std::isspace(static_cast<unsigned char>(letter))) {
                word += letter;
            } else if (!word.empty()) {
                tag.words.push_back(std::move(word));
                word.clear();
            }
        }
        if (tag.words.empty())
            fail("a tag lacks its name");
        tag.name.assign(closes ? 1 : 0, '/');
        for (const unsigned char letter : tag.words.front())
            tag.name += static_cast<char>(std::tolower(letter));
        tag.words.erase(tag.words.begin());
        m_position = end + 1;
        return tag;
    }

    [[noreturn]] void fail(const std::string& reason) const
    {
        // Counts up to m_position, which readTag moves past a tag it has read: for an if that is
        // never closed this is the line where the text ends, not that of the if.
        const auto line = 1 + std::count(m_text.begin(), m_text.begin() + m_position, '\n');
        throw TemplateError("Template, line " + std::to_string(line) + ": " + reason);
    }

    std::string_view m_text;
    std::size_t m_position = 0;
};

/// The values that a place in the template sees: those of its row, its counter, then what lies around the loop.
struct Scope {
    // A scope owns nothing: the row, the counter and the outer scope have to live until the write
    // call it is made for returns.
    const TemplateValues& values;
    const Scope* outer = nullptr;
    const TemplateValues* counter = nullptr;

    const std::string* text(const std::string& name) const
    {
        const std::string* found = values.text(name);
        if (!found && counter)
            found = counter->text(name);
        return found || !outer ? found : outer->text(name);
    }

    const std::vector<TemplateValues>& rows(const std::string& name) const
    {
        const std::vector<TemplateValues>& found = values.rows(name);
        // An empty list counts as not found, so the outer one is taken; an empty text, in
        // contrast, hides the outer text.
        return !found.empty() || !outer ? found : outer->rows(name);
    }

    bool holds(const std::string& name) const
    {
        // A text decides alone, even when a loop has the same name: 0 counts as true, and only the
        // empty text as false.
        const std::string* found = text(name);
        return found ? !found->empty() : !rows(name).empty();
    }
};

void write(const std::vector<Node>& nodes, const Scope& scope, std::string& page);

void writeLoop(const Node& loop, const Scope& scope, std::string& page)
{
    const std::vector<TemplateValues>& rows = scope.rows(loop.name);
    for (std::size_t i = 0; i < rows.size(); ++i) {
        TemplateValues counter;
        // Three rows are counted from 1 to 3. __FIRST__ and __LAST__ are set empty in the other
        // rows, not left out, so that those of an outer loop don't show through.
        counter.set("__COUNTER__", std::to_string(i + 1));
        counter.set("__FIRST__", i == 0 ? "1" : "");
        counter.set("__LAST__", i + 1 == rows.size() ? "1" : "");
        write(loop.body, {rows[i], loop.seesOuter ? &scope : nullptr, loop.seesCounter ? &counter : nullptr}, page);
    }
}

void write(const std::vector<Node>& nodes, const Scope& scope, std::string& page)
{
    for (const Node& node : nodes) {
        switch (node.kind) {
        case Node::text:
            page += node.name;
            break;
        case Node::variable:
            // A name that isn't set writes nothing and raises no error.
            if (const std::string* text = scope.text(node.name))
                page += *text;
            break;
        case Node::condition:
            write(scope.holds(node.name) ? node.body : node.otherwise, scope, page);
            break;
        case Node::loop:
            writeLoop(node, scope, page);
            break;
        }
    }
}

} // namespace

std::string fillTemplate(std::string_view text, const TemplateValues& values)
{
    std::string page;
    write(Parser(text).parse(), {values}, page);
    return page;
}

} // namespace lm
