#pragma once

#include <QMap>
#include <QString>

#include <vector>

namespace longday
{

/// Remembers what the reader has stored, and misses it when it is gone. It looks into the files themselves, from one
/// start of the program to the next.
class Records
{
public:
    /// Compares with what was there when the last start ended.
    Records();

    /// To be called before each action, so that it is known what the last one has changed.
    void look();
    /// The word was written a moment ago, and has to be found before long.
    void expect(const QString& word);
    bool isWaiting() const { return !m_words.empty(); }

private:
    /// What a row holds, by file, table and key.
    using Rows = QMap<QString, QString>;
    Rows read() const;
    void save() const;

    struct Word {
        QString text;
        qint64 time;
    };
    Rows m_rows;
    std::vector<Word> m_words;
};

} // namespace longday
