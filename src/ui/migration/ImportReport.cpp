/*
 * Keeps the latest import reports as one record in the log folder, and turns a report into HTML.
 * Adding a report reads the whole log, puts the new one in front, cuts the tail and writes
 * everything again. While the file can't be written, the log lives in `unstored`, which reading
 * prefers to the file.
 */
#include "migration/ImportReport.h"

#include "base/RecordArchive.h"
#include "base/SafeFile.h"
#include "core/AppPaths.h"

#include <QCoreApplication>

#include <algorithm>
#include <optional>

namespace lm
{

namespace
{

constexpr std::size_t mostReports = 20;
constexpr char recordName[] = "Imports";

struct Log {
    std::vector<ImportReport> reports = {};
};

/// What a full disk didn't take.
std::optional<Log> unstored;

QString tr(const char* text)
{
    return QCoreApplication::translate("Import", text);
}

QString logFile()
{
    return CLMAppPaths().GetLogFolder() + QStringLiteral("/import.xml");
}

QString listOf(const std::vector<QString>& lines)
{
    QString html = QStringLiteral("<ul>");
    for (const QString& line : lines)
        html += QStringLiteral("<li dir=ltr>") + line.toHtmlEscaped() + QStringLiteral("</li>");
    return html + QStringLiteral("</ul>");
}

} // namespace

// `numbers` is left out here, so a report that is read back has an empty map.
template <class Archive>
void members(Archive& archive, ImportPart& part)
{
    archive("Name", part.name);
    archive("Came", part.came);
    archive("Known", part.known);
    archive("Problems", part.problems);
}

template <class Archive>
void members(Archive& archive, ImportReport& report)
{
    archive("Time", report.time);
    archive("Source", report.source);
    archive("Parts", report.parts);
}

template <class Archive>
void members(Archive& archive, Log& log)
{
    archive("Reports", log.reports);
}

// A report without parts counts as whole, and things that were here already don't count against
// it.
bool ImportReport::isWhole() const
{
    return std::ranges::all_of(parts, [](const ImportPart& part) { return part.problems.empty(); });
}

QString ImportReport::toHtml() const
{
    // Both values go in by one call, so a "%2" in a folder's name isn't taken for the place of the
    // time.
    QString html = QStringLiteral("<p><b>%1</b><br>%2</p>").arg(source.toHtmlEscaped(), time.toHtmlEscaped());
    for (const ImportPart& part : parts) {
        html += QStringLiteral("<h4>%1</h4>").arg(part.name.toHtmlEscaped());
        if (!part.problems.empty())
            html += QStringLiteral("<p>%1</p>").arg(tr("Didn't come:")) + listOf(part.problems);
        if (!part.came.empty())
            html += QStringLiteral("<p>%1</p>").arg(tr("Came:")) + listOf(part.came);
        if (part.known > 0)
            html += QStringLiteral("<p>%1</p>").arg(tr("Were here already: %1").arg(part.known));
        if (part.came.empty() && part.known == 0 && part.problems.empty())
            html += QStringLiteral("<p>%1</p>").arg(tr("There was nothing."));
    }
    return html;
}

std::vector<ImportReport> readImportLog()
{
    if (unstored)
        return unstored->reports;
    try {
        Log log;
        readRecord(readFile(logFile()), recordName, log);
        return log.reports;
    } catch (const FileError&) {
        return {};
    }
}

void addToImportLog(const ImportReport& report)
{
    Log log{readImportLog()};
    log.reports.insert(log.reports.begin(), report);
    // With 20 reports in the log the insertion makes 21, and the oldest falls off. With 3 it makes
    // 4, and the minimum keeps `resize` from adding empty ones.
    log.reports.resize(std::min(log.reports.size(), mostReports));
    try {
        writeFile(logFile(), writeRecord(recordName, log));
        // Nothing is lost by this, as `log` began with the reports in `unstored`.
        unstored.reset();
    } catch (const FileError&) {
        unstored = std::move(log);
    }
}

} // namespace lm
