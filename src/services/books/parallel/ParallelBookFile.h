#pragma once

#include "core/ParallelSettings.h"
#include "locations/BibleReference.h"

#include <memory>

namespace LMLibrary
{
class CLibrary;
}

/// The numbers stand in the files.
enum _ParallelBookType : std::int32_t {
    ParallelBibles = 0,
    ParallelGospels = 1,
    ParallelBiblesPlus = 3,       ///< Bibles with commentaries
    ParallelDictionariesPlus = 4, ///< a word in several books
};

struct CLMParallelBookDesc {
    std::string m_cTitle; ///< UTF-8
    _ParallelBookType m_eType = ParallelBibles;
    std::int32_t m_lBookId = 0; ///< in the library
    LM_RECORD(m_cTitle, m_eType, m_lBookId)
};

/// What a parallel book consists of: a title, and which books it shows and how. The file is read and written only
/// when asked; it may be copied and moved like any other.
class CLMParallelBookFile
{
public:
    explicit CLMParallelBookFile(QString path);

    /// False when the file can't be read whole; nothing changes then, and `reason` takes a sentence for the user.
    bool Load(std::string* reason = nullptr);
    /// Writes the file when there is something new. False when it can't be written; the older one is then still there.
    bool Save(std::string* reason = nullptr);

    const QString& GetFileName() const { return m_path; }
    const CLMParallelBookDesc& GetDescriptor() const { return m_content.m_cDescriptor; }
    void SetDescriptor(CLMParallelBookDesc descriptor) { m_content.m_cDescriptor = std::move(descriptor); }
    const CLMParallelSettings& GetSettings() const { return m_content.m_cSettings; }
    void SetSettings(CLMParallelSettings settings) { m_content.m_cSettings = std::move(settings); }

    struct Place {
        BCV m_BCV{1, 1, 1};
        std::string m_word;
        std::int32_t m_lBookId = 0;
        LM_RECORD(m_BCV, m_word, m_lBookId)
    };
    struct Content {
        Place m_cLocation; ///< Older versions look for it.
        CLMParallelSettings m_cSettings;
        std::string m_cFileName;
        CLMParallelBookDesc m_cDescriptor;
        LM_RECORD(m_cLocation, m_cSettings, m_cFileName, m_cDescriptor)
    };

private:
    QString m_path;
    Content m_content;
    QByteArray m_stored;
};

/// A new parallel book with an id and a file of its own, neither of them stored yet. The id is 0 when the library can't
/// give one; it then refuses the book, too.
std::unique_ptr<CLMParallelBookFile> CreateParallelBookFile(LMLibrary::CLibrary& library);

/// The parallel book that every user has.
inline constexpr char defaultParallelBookTitle[] = "Default";
QString GetDefaultParallelBookPath();
/// Makes its file. Null when that can't be written; `reason` then takes a sentence for the user.
std::unique_ptr<CLMParallelBookFile> CreateDefaultParallelBookFile(std::string* reason = nullptr);
