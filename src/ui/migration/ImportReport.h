#pragma once

#include <QString>

#include <cstdint>
#include <map>
#include <vector>

namespace lm
{

/// What became of one kind of things.
struct ImportPart {
    QString name;
    std::vector<QString> came = {};
    int known = 0; ///< were here already
    std::vector<QString> problems = {};
    /// Books by their numbers there, with those that they have here. It isn't kept.
    std::map<std::int32_t, std::int32_t> numbers = {};
};

struct ImportReport {
    QString time = {}; ///< as people read it
    QString source = {};
    std::vector<ImportPart> parts = {};

    bool isWhole() const;
    QString toHtml() const;
};

/// The log of all imports, the last one first. One that can't be written is no reason to stop, and is known until the
/// program ends.
std::vector<ImportReport> readImportLog();
void addToImportLog(const ImportReport& report);

} // namespace lm
