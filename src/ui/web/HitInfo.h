#pragma once

#include <QJsonObject>
#include <QString>
#include <QStringList>

/// What lies under the pointer in a page, and what is selected there. The page tells when either changes, so menus and
/// commands never wait for it.
struct CLMHtmlHitInfo {
    QString m_word;
    QString m_selectedText;
    bool m_lacksBlank = false; ///< at the reader's caret
    bool m_isInCell = false;   ///< the same, in a table
    QStringList m_words;
    QString m_morphology;
    QString m_lemma;
    QString m_inflected;
    std::string m_strongsNumber; ///< that stands behind the word
    QString m_link;              ///< as it is written in the page
    int m_bookmarkId = -1;
    bool m_bOverLink = false;
    bool m_bOverBookmark = false;
    int m_firstSelectedWord = -1;
    int m_lastSelectedWord = -1;
    int m_firstHighlightedWord = -1; ///< of the highlight at the point
    int m_lastHighlightedWord = -1;
    std::string m_verse;               ///< address of the one that the reader is at, in a page that shows several books
    std::string m_firstSelectedAnchor; ///< of the sections where the selection starts and ends
    std::string m_lastSelectedAnchor;

    CLMHtmlHitInfo() = default;
    explicit CLMHtmlHitInfo(const QJsonObject& fromPage);

    /// What dictionaries have the word by: its lemma, where the page tells that.
    const QString& GetDictionaryForm(const QString& word) const;
};
