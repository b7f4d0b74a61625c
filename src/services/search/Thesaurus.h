#pragma once

#include "base/Sqlite.h"

#include <QStringList>

/// Words that mean the same, from the table "thesaurus.db3". For one thread.
class CLMThesaurus
{
public:
    /// Without the file no word has synonyms.
    explicit CLMThesaurus(const QString& path);

    /// Single words only.
    QStringList GetSynonyms(const QString& word);

private:
    sqlite3x::sqlite3_connection m_database;
};
