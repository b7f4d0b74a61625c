#pragma once

#include <QByteArray>
#include <QString>

#include <array>
#include <memory>
#include <optional>
#include <vector>

/// A section, or an entry of the glossary behind the sections. Keys that lead nowhere are -1.
struct cSectionsData {
    QString name;
    int key = -1, parent = -1, child = -1, next = -1, previous = -1;
    int level = 0, block = 0, firstOfBlock = 0, lastOfBlock = 0;
    std::array<quint16, 3> verse{};
};
/// How a text mentions a book or a chapter: "Romans 8", or all that is in it, as in "Romans 1-16" and "Romans 8:1-39".
enum class cMention { Itself, AllChapters, AllVerses };

/// A DODI book as its files hold it. Copies share the files, any thread may ask; what the book lacks is empty.
class cDodiBook
{
public:
    explicit cDodiBook(const QString& folder); ///< throws an lm::FileError that tells the user why
    QString GetHeaderControlWordData(const char* name) const;
    int GetSectionCount() const;
    std::optional<cSectionsData> GetEntry(int key) const;
    /// The names that lead to a section, from the top level down, and its own. The root's is that of the book.
    QString GetFormattedPathFromKey(int key, const QString& separator) const;
    /// Nothing when the book doesn't count them.
    std::optional<int> SectionWordCount(int key) const;
    /// The numbering of a Bible's verses; 0 for other books.
    int GetTranslationID() const;
    /// Title pages, introductions and notes of a Bible.
    std::vector<int> GetNonBibleSections() const;
    /// Rich text: the book's header, the block, the closing brace. Throws an lm::FileError when it can't be read.
    QByteArray GetViewableArea(int block) const;
    std::optional<int> GetVSyncKey(int book, int chapter, int verse) const;
    std::vector<std::pair<QString, int>> GetSyncKeys() const; ///< words, Strong's numbers or days, with their sections
    /// The sections that mention a passage, which ends with the last number that isn't 0.
    std::vector<int> GetOccurrences(int book, int chapter = 0, int verse = 0,
                                    cMention mention = cMention::Itself) const;
    /// Those that mention it, or any part of it, in any way.
    std::vector<int> GetAllOccurrences(int book, int chapter = 0) const;

    std::vector<quint16> ListLanguages() const;
    int WordCount(quint16 language) const;
    QString GetWord(quint16 language, int word) const;
    std::vector<int> GetKeysForWord(quint16 language, int word) const;
    std::vector<int> GetWordPositionList(quint16 language, int word, int section) const;
    /// All sections with the word, and where it stands in each: far faster than asking for one after the other.
    std::vector<std::pair<int, std::vector<int>>> GetWordPlaces(quint16 language, int word) const;

private:
    std::shared_ptr<const class DodiFiles> m_files;
};
