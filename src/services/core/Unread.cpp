/*
 * Keeps messages in the user archive, one entry each, until they have been read. The hash of a
 * text is the name of its entry, so the same message is kept once and can be removed by its text
 * alone.
 */
#include "core/Unread.h"

#include "core/UserArchive.h"

#include <QCryptographicHash>

namespace lm
{

static std::string entryOf(const QString& name)
{
    return MakeUserArchiveName(QStringLiteral("unread"), name);
}

static std::string entryFor(const QString& text)
{
    return entryOf(QString::fromLatin1(QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Sha1).toHex()));
}

QString keepUntilRead(const QString& text)
{
    if (!text.isEmpty())
        WriteUserArchiveEntry(entryFor(text), text.toStdString());
    return text;
}

QStringList findUnread()
{
    QStringList texts;
    for (const std::string& entry : FindUserArchiveEntries(entryOf(QStringLiteral("*"))))
        if (const auto text = ReadUserArchiveText(entry))
            texts += QString::fromStdString(*text);
    return texts;
}

void forgetRead(const QString& text)
{
    // One shown text may join several messages; each that is found in it goes.
    for (const QString& unread : findUnread())
        if (text.contains(unread))
            RemoveUserArchiveEntry(entryFor(unread));
}

} // namespace lm
