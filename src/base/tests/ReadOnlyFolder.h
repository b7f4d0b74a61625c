#pragma once

#include <QFile>

#include <sys/stat.h>
#include <unistd.h>

/// As long as it lives, nothing in a folder can be written; not by root either.
class ReadOnlyFolder
{
public:
    explicit ReadOnlyFolder(const QString& folder)
        : m_folder(QFile::encodeName(folder))
        , m_user(getuid())
    {
        constexpr uid_t nobody = 65534;
        chmod(m_folder, 0555);
        if (m_user == 0)
            static_cast<void>(setresuid(nobody, nobody, m_user));
    }
    ~ReadOnlyFolder()
    {
        static_cast<void>(setresuid(m_user, m_user, m_user));
        chmod(m_folder, 0755);
    }
    ReadOnlyFolder(const ReadOnlyFolder&) = delete;
    ReadOnlyFolder& operator=(const ReadOnlyFolder&) = delete;

private:
    const QByteArray m_folder;
    const uid_t m_user;
};
