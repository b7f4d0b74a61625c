/*
 * Keeps the arrangement of a parallel book in memory and moves it between there and its file. Load
 * and Save compare and exchange whole records: the text of the last stored state is remembered,
 * and Save writes only when the present content gives another text. The functions at the end make
 * new files, either with an id from the library or with the fixed one of the default book.
 */
#include "books/parallel/ParallelBookFile.h"

#include "base/RecordArchive.h"
#include "base/SafeFile.h"
#include "core/AppPaths.h"
#include "library/Library.h"

#include <QFileInfo>

// The strings name the fields within the record, so they have to stay as they are for files that
// exist.
template <class Archive>
void members(Archive& archive, BCV& verse)
{
    archive("b", verse.b);
    archive("c", verse.c);
    archive("v", verse.v);
    archive("translation", verse.translation);
}

namespace
{

constexpr char recordName[] = "ParallelBook";
constexpr std::int32_t defaultBookId = 0xF90000;

// The type comes from a file as a bare number and may be one that has no enumerator, such as 2.
bool isKnown(_ParallelBookType type)
{
    constexpr _ParallelBookType types[] = {ParallelBibles, ParallelGospels, ParallelBiblesPlus,
                                           ParallelDictionariesPlus};
    return std::ranges::find(types, type) != std::end(types);
}

void tell(std::string* reason, const lm::FileError& error)
{
    if (reason)
        *reason = error.what();
}

} // namespace

CLMParallelBookFile::CLMParallelBookFile(QString path)
    : m_path(std::move(path))
{
    m_content.m_cFileName = m_path.toStdString();
}

bool CLMParallelBookFile::Load(std::string* reason)
{
    try {
        // Filled and checked apart, so that a failure leaves the present content alone.
        Content content;
        if (lm::readRecord(lm::readFile(m_path), recordName, content) != lm::RecordState::complete ||
            !isKnown(content.m_cDescriptor.m_eType))
            throw lm::FileError(m_path, QStringLiteral("it is damaged, or no parallel book"));
        // A copy names the file it was made from; what is changed in it belongs into the copy.
        content.m_cFileName = m_path.toStdString();
        constexpr std::int32_t most = 176; // as the longest chapter has; a spoilt file would hold the program for ever
        // Brings both counts into the range from 0 to 176: -3 becomes 0, and 500 becomes 176.
        for (auto* const count : {&content.m_cSettings.m_verseCount, &content.m_cSettings.m_verseMaxCount})
            *count = std::clamp(std::int32_t(*count), 0, most);
        m_content = std::move(content);
        // Written from the corrected content and not taken from the file, so the new file name or
        // a corrected count alone doesn't make Save write.
        m_stored = lm::writeRecord(recordName, m_content);
        return true;
    } catch (const lm::FileError& error) {
        tell(reason, error);
        return false;
    }
}

bool CLMParallelBookFile::Save(std::string* reason)
{
    const QByteArray text = lm::writeRecord(recordName, m_content);
    if (text == m_stored)
        return true;
    try {
        lm::writeFile(m_path, text);
        // Only after the write has succeeded; after a failure the next Save tries again.
        m_stored = text;
        return true;
    } catch (const lm::FileError& error) {
        tell(reason, error);
        return false;
    }
}

std::unique_ptr<CLMParallelBookFile> CreateParallelBookFile(LMLibrary::CLibrary& library)
{
    CLMParallelBookDesc descriptor;
    QString path;
    // Goes on until the id's file name is free, which needs another id from the library each time.
    // The id stands in the name as eight hexadecimal digits: 0x1a gives parallel_0000001a.lmp. An
    // id of 0 ends the search.
    do {
        // The library may have forgotten a book whose file is still there.
        descriptor.m_lBookId = library.CreateBookId(ebcParallelBooks);
        path = QStringLiteral("%1/parallel_%2.lmp")
                   .arg(CLMAppPaths().GetParallelFolder())
                   .arg(descriptor.m_lBookId, 8, 16, QLatin1Char('0'));
    } while (descriptor.m_lBookId != 0 && QFileInfo::exists(path));
    auto file = std::make_unique<CLMParallelBookFile>(path);
    file->SetDescriptor(descriptor);
    return file;
}

QString GetDefaultParallelBookPath()
{
    return CLMAppPaths().GetParallelFolder() + QStringLiteral("/default.lmp");
}

std::unique_ptr<CLMParallelBookFile> CreateDefaultParallelBookFile(std::string* reason)
{
    // Nothing is loaded first, so Save finds no stored text to compare with and writes these
    // values.
    auto file = std::make_unique<CLMParallelBookFile>(GetDefaultParallelBookPath());
    file->SetDescriptor({defaultParallelBookTitle, ParallelBibles, defaultBookId});
    return file->Save(reason) ? std::move(file) : nullptr;
}
