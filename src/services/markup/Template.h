#pragma once

#include <map>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace lm
{

/// What a template is filled with: texts by name, and rows of further values for its loops.
class TemplateValues
{
public:
    void set(const std::string& name, std::string text) { m_texts[name] = std::move(text); }
    void addRow(const std::string& loop, TemplateValues row) { m_loops[loop].push_back(std::move(row)); }

    /// Null when the name was never set.
    const std::string* text(const std::string& name) const;
    const std::vector<TemplateValues>& rows(const std::string& loop) const;

private:
    std::map<std::string, std::string> m_texts;
    std::map<std::string, std::vector<TemplateValues>> m_loops;
};

/// The template has an unknown tag, or one that is closed wrongly. what() names the line.
class TemplateError : public std::runtime_error
{
    using std::runtime_error::runtime_error;
};

/// Fills a page template. Texts go in as they are: whoever sets one escapes what must not be HTML.
///   <TMPL_var NAME>                                   the text, or nothing when it isn't set
///   <TMPL_if NAME> … <TMPL_else> … </TMPL_if>         whether the text isn't empty, or the loop has rows
///   <TMPL_loop NAME> … </TMPL_loop>                   once for each row, with the row's values
/// A loop sees what lies around it with __GLOBAL_VARS__ behind its name; with __CONTEXT_VARS__ it has __COUNTER__
/// (from 1), __FIRST__ and __LAST__.
std::string fillTemplate(std::string_view text, const TemplateValues& values);

} // namespace lm
