/*
 * Turns a name from a book into a relative path, then into an entry on disk. The lookup tries the
 * name as spelled, and only then walks down from the folder step by step, comparing loosely. An
 * empty text means failure in both.
 */
#include "base/BookPath.h"

#include <QDir>
#include <QFileInfo>

namespace lm
{

QString relativeBookPath(const QString& name)
{
    QString path = name;
    path.replace(u'\\', u'/');
    // Backslashes are turned by now, so "C:\a" is caught as "C:/a".
    const bool hasDrive = path.indexOf(QStringLiteral(":/")) == 1; // many a title has a colon, too
    if (path.startsWith(u'/') || hasDrive || path.contains(QChar::Null))
        return {};

    QStringList steps;
    for (const QString& step : path.split(u'/', Qt::SkipEmptyParts)) {
        if (step == u".")
            continue;
        // "a/../b" gives "b", but "a/../../b" has no step left to remove and fails.
        if (step != u"..")
            steps.append(step);
        else if (steps.isEmpty())
            return {};
        else
            steps.removeLast();
    }
    return steps.join(u'/');
}

QString findBookFile(const QString& folder, const QString& name)
{
    const QString relative = relativeBookPath(name);
    if (relative.isEmpty() || folder.isEmpty())
        return {};
    QString found = QDir(folder).filePath(relative);
    if (const QFileInfo file(found); file.isFile() || file.isDir())
        return found;

    found = folder;
    // A Mac's disk keeps letters and their accents apart.
    const auto whole = [](const QString& name) { return name.normalized(QString::NormalizationForm_C); };
    for (const QString& step : relative.split(u'/')) {
        // Without QDir::System the listing omits pipes, which the check above passes over too.
        const QStringList entries = QDir(found).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);
        auto entry = std::find(entries.begin(), entries.end(), step);
        if (entry == entries.end())
            entry = std::find_if(entries.begin(), entries.end(), [&](const QString& candidate) {
                return whole(candidate).compare(whole(step), Qt::CaseInsensitive) == 0;
            });
        if (entry == entries.end())
            return {};
        found = QDir(found).filePath(*entry);
    }
    return found;
}

} // namespace lm
