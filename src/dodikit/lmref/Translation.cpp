/*
 * Loads the table of Bible translations and answers which books a translation has, in what order,
 * and where it keeps a verse. The file becomes a vector of cTranslation, which BibleData holds
 * beside the verse tables; ofProgram shares one such pair with all callers. Positions and
 * translation numbers count from 1, so that 0 can stand for none.
 */
#include "lmref/Translation.h"

#include "base/Bytes.h"
#include "base/ProgramData.h"
#include "base/SafeFile.h"
#include "lmref/Records.h"

#include <algorithm>

int cTranslation::GetBookPosition(int book) const
{
    const auto found = std::ranges::find(m_books, book);
    return found == m_books.end() ? 0 : int(found - m_books.begin()) + 1;
}

int cTranslation::GetNextBook(int book) const
{
    // The position counts from 1 and the vector from 0, so m_books[position] is already the book
    // behind. With the books {39, 69}, 39 has position 1, and m_books[1] is 69.
    const std::size_t position = GetBookPosition(book);
    return position == 0 || position == m_books.size() ? 0 : m_books[position];
}

int cTranslation::GetPrevBook(int book) const
{
    const std::size_t position = GetBookPosition(book);
    return position < 2 ? 0 : m_books[position - 2];
}

namespace lm
{

std::vector<cTranslation> readTranslations(const QString& path)
{
    const QByteArray bytes = readFile(path);
    // sizeof counts the zero that ends the literal, so this zero is part of the signature and the
    // header begins behind it.
    const QByteArrayView signature(reference::translationsSignature, sizeof reference::translationsSignature);
    reference::TranslationsHeader header;
    ByteReader reader(bytes);
    reader.skip(signature.size());
    io(reader, header);

    // A record is a count and two tables of header.books numbers, two bytes each: 1026 bytes for
    // 256 books. The sums have 64 bits, so that large offsets can't wrap round and pass the check
    // below.
    const qint64 recordSize = 2 * (1 + 2 * header.books);
    const qint64 namesEnd = qint64(header.names) + header.count * reference::longestTranslationName;
    if (!bytes.startsWith(signature) || header.version != reference::formatVersion || namesEnd > bytes.size() ||
        header.translations + header.count * recordSize > bytes.size())
        throw FileError(path, QStringLiteral("this is no table of Bible translations, or it is damaged"));

    std::vector<cTranslation> translations;
    for (int i = 0; i < header.count; ++i) {
        const qint64 record = header.translations + i * recordSize;
        // The cap keeps the reads below inside the record, whatever count the file gives.
        std::vector<int> books(std::min(numberAt<quint16>(bytes, record), header.books));
        for (std::size_t place = 0; place < books.size(); ++place)
            books[place] = numberAt<quint16>(bytes, record + 2 * (1 + header.books + place));
        // A name shorter than its ten bytes ends at its first zero; one that fills them ends at
        // the zero that QByteArray puts behind its own copy.
        const QByteArray name =
            bytes.sliced(header.names + i * reference::longestTranslationName, reference::longestTranslationName);
        translations.emplace_back(QString::fromLatin1(name.constData()), std::move(books));
    }
    return translations;
}

const cTranslation* BibleData::translation(int number) const
{
    return number > 0 && std::size_t(number) <= translations.size() ? &translations[number - 1] : nullptr;
}

int BibleData::GetTranslationIDFromName(QStringView name) const
{
    const auto isCalled = [name](const cTranslation& translation) {
        return name.compare(translation.GetTranslationName(), Qt::CaseInsensitive) == 0;
    };
    const auto found = std::ranges::find_if(translations, isCalled);
    return found == translations.end() ? 0 : int(found - translations.begin()) + 1;
}

std::optional<cBibleReference> BibleData::GetReferenceAlias(const cBibleReference& verse,
                                                            const cTranslation& translation, bool near) const
{
    std::vector<cBibleReference> all = verses.GetListOfAliases(verse, near);
    // The verse itself comes first, so it is returned unchanged where the translation has its
    // book.
    all.insert(all.begin(), verse);
    const auto found = std::ranges::find_if(
        all, [&translation](const cBibleReference& alias) { return translation.GetBookPosition(alias.book) > 0; });
    return found == all.end() ? std::nullopt : std::optional(*found);
}

const BibleData& BibleData::ofProgram()
{
    // Made once, by the first call. If a file throws, nothing is kept, and the next call tries
    // again.
    static const BibleData data{BibleVerses(programDataFile("LMBREF.DAT")),
                                readTranslations(programDataFile("LMTRANS.DAT"))};
    return data;
}

} // namespace lm
