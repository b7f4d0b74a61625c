#include "markup/HitMarks.h"

#include "words/HtmlWords.h"
#include "words/PageSections.h"

namespace
{

/// Copies a text with marks around some of its parts, from left to right.
class Marker
{
public:
    explicit Marker(const QString& html)
        : m_html(html)
    {
    }

    void mark(qsizetype begin, qsizetype end)
    {
        m_marked += QStringView(m_html).sliced(m_copied, begin - m_copied);
        m_marked += u"<font style=\"background-color: #0A246A; color: #FFFFFF;\">";
        m_marked += QStringView(m_html).sliced(begin, end - begin);
        m_marked += u"</font>";
        m_copied = end;
    }

    std::string finish()
    {
        m_marked += QStringView(m_html).sliced(m_copied);
        return m_marked.toStdString();
    }

private:
    const QString& m_html;
    QString m_marked;
    qsizetype m_copied = 0;
};

} // namespace

std::string MarkPlainWordHits(const std::string& html, const std::vector<std::int32_t>& numbers)
{
    const auto text = QString::fromStdString(html);
    Marker marker(text);
    lm::HtmlWords words(text);
    for (auto number = numbers.begin(); number != numbers.end() && words.next();) {
        if (words.number() == *number) {
            marker.mark(words.begin(), words.end());
            ++number;
        }
    }
    return marker.finish();
}

std::string MarkReferenceHits(const std::string& html, const std::vector<BCVRange>& passages)
{
    const auto text = QString::fromStdString(html);
    Marker marker(text);
    for (qsizetype at = 0; const auto link = lm::nextReferenceLink(text, at);) {
        const qsizetype begin = text.indexOf(u'>', link->end) + 1;
        const qsizetype end = text.indexOf(QStringLiteral("</a"), begin, Qt::CaseInsensitive);
        if (begin == 0 || end < 0)
            break;
        const auto overlaps = [&](const BCVRange& passage) { return passage.Overlaps(link->range); };
        if (std::any_of(passages.begin(), passages.end(), overlaps))
            marker.mark(begin, end);
        at = end;
    }
    return marker.finish();
}
