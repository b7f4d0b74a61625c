#pragma once

#include <QByteArray>
#include <QString>

#include <vector>

namespace lm
{

/// A text kept verse by verse, as Debian packages carry it: a Bible or a commentary.
class VerseModule
{
public:
    /// What stands at one place of the text, with its marks. Headings of books have chapter 0, of chapters verse 0.
    struct Passage {
        QByteArray book; ///< as in "Gen" or "1Cor"
        int chapter = 0;
        int verse = 0;
        QByteArrayView text = {};
        bool continues = false; ///< the text is that of the passage before it
    };

    /// Reads the files of a folder; throws FileError when one is missing or damaged.
    explicit VerseModule(const QString& folder);

    /// In the order of the text; where it says nothing the passage is empty. They live as long as the module.
    const std::vector<Passage>& passages() const { return m_passages; }

private:
    void readTestament(const QString& folder, const QString& testament);
    void addPassages(QByteArrayView slot, bool continues);

    std::vector<QByteArray> m_blocks;
    std::vector<Passage> m_passages;
    Passage m_place;
};

} // namespace lm
