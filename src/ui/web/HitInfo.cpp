/*
 * Turns the message a page sends about the pointer and selection into plain fields, so that later
 * readers need no JSON. What the page leaves out becomes empty text, false or -1.
 */
#include "web/HitInfo.h"

#include "locations/LinkInfo.h"

#include <QRegularExpression>

const QString& CLMHtmlHitInfo::GetDictionaryForm(const QString& word) const
{
    // The answer refers to the argument or to a member, so both must outlive its use.
    return word == m_inflected && !m_lemma.isEmpty() ? m_lemma : word;
}

CLMHtmlHitInfo::CLMHtmlHitInfo(const QJsonObject& fromPage)
{
    static const QRegularExpression separators("[ ,.;\n\r]+");
    const QString word = fromPage["word"].toString();
    m_words = word.split(separators, Qt::SkipEmptyParts);
    // From "Lord, God" the list gets both words and this one is "Lord"; with separators alone it
    // keeps the text as it came.
    m_word = m_words.isEmpty() ? word : m_words.first();
    m_selectedText = fromPage["selection"].toString();
    m_lacksBlank = fromPage["lacksBlank"].toBool();
    m_isInCell = fromPage["isInCell"].toBool();
    m_firstSelectedWord = fromPage["selectedWords"][0].toInt(-1);
    m_lastSelectedWord = fromPage["selectedWords"][1].toInt(-1);
    m_firstHighlightedWord = fromPage["highlight"][0].toInt(-1);
    m_lastHighlightedWord = fromPage["highlight"][1].toInt(-1);
    m_verse = fromPage["verse"].toString().toStdString();
    m_firstSelectedAnchor = fromPage["selectedAnchors"][0].toString().toStdString();
    m_lastSelectedAnchor = fromPage["selectedAnchors"][1].toString().toStdString();

    const QStringList morphology = fromPage["morphology"].toString().split(u',');
    // With fewer than three parts all three fields stay empty, and GetDictionaryForm() gives back
    // its word unchanged.
    if (morphology.size() > 2) {
        m_inflected = morphology[0];
        m_morphology = morphology[1];
        m_lemma = morphology[2];
    }

    CLMLinkInfo number;
    number.Parse(fromPage["numberLink"].toString().toStdString());
    m_strongsNumber = number.GetText(u"number");

    m_link = fromPage["link"].toString();
    m_bOverLink = !m_link.isEmpty();
    m_bookmarkId = fromPage["bookmark"].toInt(-1);
    // Number 0 is a bookmark too.
    m_bOverBookmark = m_bookmarkId >= 0;
}
