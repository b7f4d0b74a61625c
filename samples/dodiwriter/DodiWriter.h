#pragma once

#include "dodiwriter/ConcordanceWriter.h"
#include "dodiwriter/IndexFiles.h"
#include "dodiwriter/RichText.h"

namespace lm
{

/// Writes a book of several files: rich text in blocks, with its contents, and an index of all its words.
///
/// The book is told from front to back: a page, its sections, their text. The title page is made of what is said about
/// the book; text before the first page is added to it. Bibles have books on level 1, chapters on 2 and verses on 3.
class DodiWriter
{
public:
    struct About {
        quint16 publisher = 0, book = 0;
        quint8 edition = 1;
        QByteArray syncType; ///< "verse", "word", "strongs" or "date"
        QString title = {}, translation = {}, author = {}, copyright = {};
        quint16 versification = 0; ///< of a Bible: which translation of the reference tables it counts like
    };
    explicit DodiWriter(const About& about);

    void beginPage(); ///< a block of text of its own
    /// Other windows lead here by the verse, or by the key: a word, a Strong's number, or a day such as "0229".
    void beginSection(int level, const QString& name, std::array<quint16, 3> verse = {}, const QString& syncKey = {});
    /// Another word that leads to the last section.
    void addSyncKey(const QString& key);
    /// Reached by links with its name. These come after all sections, each on a page of its own.
    void beginGlossaryEntry(const QString& name);

    void text(const QString& text, const Run& style = {});
    /// A word whose form and meaning can be looked up. Searches find it by the other lemma, too.
    void greekWord(const QString& form, const QString& lemma, const QByteArray& tag, const QString& otherLemma = {});
    /// The target as it stands in links of these books, such as 4 and "43 3:16", or 1 and "5 Ark" for
    /// an entry of the glossary.
    void link(int type, const QString& target, const QString& text, const Run& style = {});
    void linkedPicture(int type, const QString& target, const QByteArray& png);
    void picture(const QByteArray& png);
    /// Of the form "wmf" or "emf", so large as wanted, in twips.
    void drawing(const QByteArray& file, QSize wanted);
    void newParagraph(const Placement& place = {});

    /// A file beside the text, such as a picture that links lead to.
    void addFile(const QString& name, const QByteArray& bytes) { m_files[name] = bytes; }

    enum class Form { Plain, Packed };
    /// Throws std::length_error for what doesn't fit the format.
    void write(const QString& folder, Form form = Form::Packed) const;

private:
    void begin(const dodi::WrittenSection& section);
    void countWords(const QString& text, const Run& style);
    void finishWord();
    void mention(const QString& reference);

    About m_about;
    RichText m_richText;
    std::vector<QByteArray> m_blocks; ///< the first is left to fonts and colours
    dodi::WrittenSections m_sections;
    quint32 m_glossaryEntries = 0;
    dodi::Mentions m_mentions;
    std::map<QString, QByteArray> m_files;
    ConcordanceWriter m_words;
    QString m_word; ///< the last one of the text, which may go on in the next run
};

} // namespace lm
