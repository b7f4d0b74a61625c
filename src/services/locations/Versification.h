#pragma once

#include "locations/BibleReference.h"

#include <QString>

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

/// The versification map: which books and verses a translation has, in which order, and what they are called.
/// It is read from a database that comes with the program and never changes, so any thread may ask at any time.
/// Letter case makes no difference, neither in translations nor in names of books. A Bible that the map doesn't list
/// counts as its chapters tell (Countings.h), else like the King James Version. What isn't known is empty, 0 or false.
///
/// "Jonah 2:1" is one verse in the King James Version and another one in the Reina-Valera. So a BCV says whose numbers
/// it has, and books turn what they are asked for into their own (InTranslation).
class CLMBookMap
{
public:
    struct Book {
        std::uint32_t number;
        std::string name;
    };

    /// How most Bibles count, and whoever doesn't say otherwise.
    static constexpr const char* usualNumbering = "KJV";
    /// The same with all books that any Bible has. No Bible carries this name, and no list of translations shows it.
    static constexpr const char* allBooks = "ZID";

    CLMBookMap();
    ~CLMBookMap();

    /// Called once, before anybody asks. False when the file is missing or no map; the map then knows nothing.
    bool Open(const QString& path);

    /// As lists show them.
    std::vector<std::string> GetTranslations() const;
    /// Whether it says how the translation counts, so that nobody has to look into the Bible.
    bool Lists(std::string_view translation) const;
    /// The books in the translation's order, with their full names.
    std::vector<Book> GetBookList(std::string_view translation) const;
    /// The full name first, the short one for references third (when there are three).
    std::vector<std::string> GetBookNames(std::string_view translation, std::uint32_t book) const;
    /// By any of the book's names.
    std::uint32_t FindBookNumber(std::string_view name, std::string_view translation) const;

    /// Every verse of the range, in order; the verses carry no translation. A book or a chapter alone, at either end,
    /// covers all its verses.
    std::vector<BCV> GetVerses(std::string_view translation, const BCVRange& range) const;
    /// The range as far as the translation has it, such as John 3:30-36 for 3:30-40; empty when its start isn't there.
    BCVRange ClipRange(std::string_view translation, BCVRange range) const;
    /// Makes a range of books or chapters one from its first verse to its last. Both ends must name one translation.
    bool ResolveRange(BCVRange& range) const;
    /// The passage as the translation counts it: whoever hands verses from one book to another asks here. One numbering
    /// may divide what another has as one verse; the answer then covers all of it. It has several parts, in the order
    /// there, when other verses stand between them. What the translation lacks keeps its numbers, and so does
    /// everything when either side doesn't say how it counts.
    std::vector<BCVRange> InTranslation(const BCVRange& range, const std::string& translation) const;
    /// The same for one verse, chapter or book: the place to go to.
    BCV InTranslation(const BCV& place, const std::string& translation) const;
    /// The verse where other translations count it elsewhere, once for each of them.
    std::vector<BCV> GetAliasedVerses(const BCV& verse) const;

private:
    struct Translation;

    const Translation* findListed(std::string_view translation) const;
    const Translation* find(std::string_view translation) const;
    std::vector<BCV> convert(const BCV& verse, const std::string& translation, bool withTitle = false) const;

    QString m_path;
    std::vector<std::unique_ptr<Translation>> m_translations;
};
