#pragma once

#include "libraryui/ownbooks/ItemDialogs.h"
#include "locations/BibleReference.h"

class CLMUserBookStructure;
class CLMWordUserBookStructure;
class QComboBox;

/// Asks for what is added to a book that the user writes: its name, and where it belongs.
class CLMUserBookAddItemDialog : public CLMEditItemBaseDialog
{
    Q_OBJECT

public:
    /// What the new item is about, for windows that follow a passage or a word.
    virtual CLMBookReference CreateReference() const { return {}; }

protected:
    CLMUserBookAddItemDialog(QWidget* parent, const QString& caption);
};

/// An item of a day; who asks knows the day.
class CLMUserBookAddDateDialog : public CLMUserBookAddItemDialog
{
    Q_OBJECT

public:
    CLMUserBookAddDateDialog(QWidget* parent, const QString& date);
};

/// An item of a verse, which is called by it.
class CLMUserBookAddVerseDialog : public CLMUserBookAddItemDialog
{
    Q_OBJECT

public:
    /// The chapter as the user reads it, and those of its verses that he can choose; at least one. Begins with the
    /// number, or with the first one when that isn't among them. Those that have their item already aren't offered, but
    /// he may type one.
    CLMUserBookAddVerseDialog(QWidget* parent, const QString& chapter, std::vector<BCV> verses,
                              std::uint32_t number = 0, std::vector<BCV> written = {});

    CLMBookReference CreateReference() const override;

protected:
    bool isComplete() const override { return FindChosen() && CLMUserBookAddItemDialog::isComplete(); }

private:
    const BCV* FindChosen() const; ///< null when there is no such verse

    const std::vector<BCV> m_verses;
    const std::vector<BCV> m_written;
    QComboBox* m_verse;
};

/// An item of a word, in a book of words.
class CLMUserBookAddWordItemDialog : public CLMUserBookAddItemDialog
{
    Q_OBJECT

public:
    /// Begins with this topic, which stands under the letter; both go by their keys.
    CLMUserBookAddWordItemDialog(QWidget* parent, const CLMWordUserBookStructure& book, std::int32_t letter,
                                 std::int32_t topic);

    /// The key of the topic that the item belongs to; 0 for a new one, which the reader has named where a letter has
    /// none yet.
    std::int32_t GetTopic() const;
    QString GetNewTopic() const;
    CLMBookReference CreateReference() const override { return CLMBookReference(GetName()); }

private:
    void fillTopics();
    bool isComplete() const override;

    const CLMWordUserBookStructure& m_book;
    QComboBox* m_letters;
    QComboBox* m_topics;
};

/// A word of a book of words. It stands under its first letter, which the dialog shows as the user types.
class CLMUserBookAddWordTopicDialog : public CLMUserBookAddItemDialog
{
    Q_OBJECT

public:
    /// Begins with this letter.
    CLMUserBookAddWordTopicDialog(QWidget* parent, const CLMWordUserBookStructure& book, const QString& letter);

    /// The key of the letter that the name stands under, if the book has it.
    std::optional<std::int32_t> GetLetter() const;
    CLMBookReference CreateReference() const override { return CLMBookReference(GetName()); }

private:
    bool isComplete() const override { return GetLetter().has_value(); }

    const CLMWordUserBookStructure& m_book;
};
