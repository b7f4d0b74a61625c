#pragma once

#include "library/Library.h"

#include <QCoreApplication>
#include <QStringList>

#include <cstdint>
#include <functional>
#include <map>
#include <set>
#include <vector>

class CLMAppPaths;
class CLMBookFactory;
class QFileInfo;

namespace lm
{

/// What importLibrary() asks and does about single books of another catalogue.
class BookImport
{
    Q_DECLARE_TR_FUNCTIONS(Import)

public:
    using _sBook = LMLibrary::_sBook;
    using BookPtr = LMLibrary::BookPtr;
    using CLibrary = LMLibrary::CLibrary;
    /// Whether the user still wants it.
    using GoesOn = std::function<bool()>;

    BookImport(CLibrary& old, const QString& catalogue, CLibrary& library, const CLMBookFactory& factory,
               const CLMAppPaths& paths);

    /// An own book that the reader has removed lies there still, and has the number by which his notes know it.
    bool bringBack(const _sBook& book) const;

    /// Why it can't come when another book, of another maker, has its number here; else empty.
    QString findRefusal(_sBook book) const;

    /// The same book in the library, perhaps in a newer edition; null for one that has to come.
    BookPtr findSame(const _sBook& book) const;

    /// An own book of which the one there is a later state. Where another book there says what it does, that is the
    /// same.
    BookPtr findEarlierState(const _sBook& book);

    /// What the book says there comes in the place of its earlier state, which may be open. Its links lead to the
    /// numbers that books have here. False when somebody has written in that meanwhile. Where something of his own was
    /// taken out, `kept` names a folder that still has it.
    bool renew(const _sBook& here, const _sBook& book, const std::map<std::int32_t, std::int32_t>& numbers,
               QString& kept) const;

    /// The books here, each with the one there that it is, get the names that their writers have given them there since
    /// both had one, unless they were renamed here, too. What came beside another gets its own name once that is free.
    /// Answers with those that were renamed; the second of each pair has the new name.
    std::vector<std::pair<_sBook, _sBook>> takeNames(const std::vector<std::pair<_sBook, _sBook>>& books);

    /// Another book has its number here, or had it until the reader removed that. One that lies on a disk of its own
    /// may only be away today.
    bool isTaken(const _sBook& book) const;

    /// What the reader has removed here, and would have again with each import; null for a book that may come.
    BookPtr findRemoved(_sBook book);

    /// For a book whose own number is taken: the next one that neither library has, since links still have to be told
    /// apart. It is the same each time, as notes may have come before their book.
    std::int32_t newNumber(const _sBook& book);

    /// The book as the library has it now. Throws a std::exception whose text tells the user why it stays behind.
    _sBook add(_sBook book, const GoesOn& goesOn);

    /// What the reader has to know of books that came damaged.
    const QStringList& damage() const { return m_damage; }

    /// Its file lies nowhere any longer.
    bool isMissing(const _sBook& book) const;

    /// For the day when its file has been found.
    void keepFolder(const _sBook& book);

    /// The file of a newer edition that the other library has; empty when there is none.
    QString findNewer(const _sBook& here, const _sBook& book) const;

private:
    /// Nobody sorts more finely. A catalogue that does was made to bring the program down.
    static constexpr int mostLevels = 50;

    /// A newer edition can take the place of the one here. Books that the reader keeps in places of his own stay.
    bool isRenewed(const _sBook& here, const _sBook& book) const;

    QString find(const QString& location) const;

    /// What readers make or collect has numbers that each library draws for itself: another one's tell nothing here.
    static bool isNumberedByLot(const _sBook& book);

    bool isInBooksFolder(const _sBook& book) const;

    /// The book that had this number, or an edition of it, until the reader removed it.
    BookPtr findUnwanted(const _sBook& book) const;

    static bool isThere(const _sBook& book);

    /// What takeNames() would call the book; empty when it has its name.
    static QString findName(const _sBook& here, const _sBook& book, const QString& file);

    /// Another own book that the reader has removed lies there still, and his notes know it by this number. So does one
    /// that came from this book, if somebody has written in it since: both would go on with the same numbers of items.
    bool isOfRemoved(std::int32_t number, const _sBook& book) const;

    /// Every installation makes parallel books of them for a new user, as one has them here already.
    bool isOfFirstBibles(const std::vector<std::int32_t>& books) const;

    /// Compares the book, which lies in the file, with one of the library.
    std::function<bool(const _sBook&)> comparison(const _sBook& book, const QString& file) const;

    /// Whose names nobody else has.
    const std::set<QString>& runsOf(const QString& ownBook) const;

    /// Else one was begun as a copy of the other, such as the order of the next service.
    bool isOneWork(const _sBook& there, const _sBook& here) const;

    /// Whether the book in the file says nothing that this one hasn't said before.
    static bool hasSaid(const QString& ownBook, const QString& file);

    /// A copy that goes on to others keeps it, however often it was imported.
    static QString nameOf(const _sBook& book);

    /// The order of a service that isn't filled in yet says what the next one does.
    bool isOfAnother(const _sBook& here, const _sBook& book) const;

    /// Where no scan finds it. An import brings it back beside the other.
    QString keepFormer(const _sBook& book) const;

    static QString copyName() { return tr("%1 (imported %2)"); }

    /// Where the book's own main file lies now, which may be in the place of a `former` one.
    QString bring(const _sBook& book, std::int32_t oldNumber, const GoesOn& goesOn, const QString& former);

    void tellDamage(const QString& copy, const QString& target);

    /// Whatever the catalogues say. A file that can't be read is no loss.
    bool isNewerEdition(const QString& file, const QString& former) const;

    /// The reader's own books know their numbers themselves, and where they came from.
    static void writeNumber(const _sBook& book, std::int32_t oldNumber, const QString& copy);

    /// Other kinds, such as PDF files, are opened by other programs.
    void check(const QString& file) const;

    QString freeName(const LMLibrary::_sBook& book, const QString& folder, const QFileInfo& original,
                     const QString& inFolder);

    /// The folder of the same titles; that of the category for one that the old catalogue lacks itself.
    std::uint32_t folderFor(std::uint32_t old, _EBookCategory category, int levels = mostLevels);

    CLibrary& m_old;
    const bool m_isAskedFor; ///< somebody means these very books, and not all that another library has
    const QString m_dataFolder;
    const QString m_formerFolder; ///< where that was when the books came into it
    CLibrary& m_library;
    const CLMBookFactory& m_factory;
    const CLMAppPaths& m_paths;
    std::map<std::uint32_t, std::uint32_t> m_folders;
    std::map<std::int32_t, std::int32_t> m_given;        ///< new numbers, by those there
    mutable std::map<QString, std::set<QString>> m_runs; ///< of own books, by their files
    std::set<std::int32_t> m_come;                       ///< books here that are, or will be, as they were there
    QStringList m_damage;
};

} // namespace lm
