#pragma once

#include <QElapsedTimer>
#include <QModelIndex>
#include <QObject>
#include <QPointer>

class QAbstractItemView;
class QAction;
class QComboBox;
class QKeyEvent;
class QListView;
class QMenu;

namespace lm
{

/// Whether a word of the name begins with these letters, but for accents.
bool hasWord(const QString& name, const QString& start);

/// What one types in a menu, blanks too, leads to the entry that begins so; a letter typed again, to the next one. Qt
/// itself would take the entry that holds most of these letters anywhere.
class MenuSearch : public QObject
{
public:
    using QObject::QObject;

    /// A property of entries that are no commands: names by which a reader knows what they lead to. Any word finds
    /// them.
    static constexpr const char* names = "searchedNames";

protected:
    bool eventFilter(QObject* menu, QEvent* event) override;

private:
    QAction* find(const QMenu& menu, const QString& start) const;

    QString m_typed;
    QElapsedTimer m_sinceLetter;
};

/// In lists, trees and tables Qt finds what one types. But there, too, a step by the arrow keys ends the word, as Enter
/// does, or a blank that ticks (one within a name doesn't); and a number means just that one: for "John 1", Qt would go
/// on from "John 2" to "John 10".
class ListSearch : public QObject
{
public:
    using QObject::QObject;

    /// What begins with just the number that one has typed, or with words and that number.
    static QModelIndex findNumber(const QModelIndex& current);
    /// What begins with the letters that one has typed, but for accents: below the current row if it is open, or
    /// beside.
    static QModelIndex findAccented(const QModelIndex& current, bool isOpen);
    /// Whether the name begins with the letters that one has typed, but for accents.
    static bool isMeant(const QString& name);
    /// Whether nothing is missing.
    static bool isWhole(const QString& name) { return !name.compare(m_typed, Qt::CaseInsensitive); }
    /// Whether a word of it does.
    static bool isWordMeant(const QString& name) { return hasWord(name, m_typed); }
    static bool isFirstLetter() { return letterCount() == 1; }
    /// One letter, typed again and again, leads from one name to the next.
    static bool isRepeated() { return m_typed.count(m_typed.left(1), Qt::CaseInsensitive) == m_typed.size(); }
    static qsizetype letterCount() { return m_typed.size(); }
    /// Without a pause, up to now.
    static const QString& typed() { return m_typed; }

protected:
    /// A box that opens a list has one, too.
    bool eventFilter(QObject* list, QEvent* event) override;

private:
    bool followsLetter(const QKeyEvent& key) const;
    void addLetter(const QKeyEvent& key);
    void findIn(QListView& list, const QString& letter);
    /// False leaves it to Qt.
    bool findIn(QComboBox& box, const QString& letter);

    QPointer<QObject> m_list; // the last one
    static inline QString m_typed;
    QElapsedTimer m_sinceLetter;
    quint64 m_letterTime = 0; ///< 0 if unknown
    bool m_isWordOver = false;
};

/// What a key letter of a dialog leads to is done at once: Enter may follow, and Qt would click a tenth of a second
/// later. That of a tab leads into its page.
class KeyLetters : public QObject
{
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject* widget, QEvent* event) override;
};

} // namespace lm
