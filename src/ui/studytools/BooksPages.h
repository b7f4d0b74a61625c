#pragma once

#include "core/Settings.h"
#include "studytools/SettingsPage.h"

/// The books that open where no other is named.
class CLMSettingsDialogDefaultBooks : public lm::SettingsPage
{
    Q_OBJECT

public:
    CLMSettingsDialogDefaultBooks();

private:
    void addBook(const QString& label, const std::vector<std::int32_t>& books,
                 CLMSetting<std::int32_t> CLMSettings::*setting, std::int32_t current);
};

namespace lm
{

/// The books that are shown beside each other: in the information and commentary panes, and in copied passages.
class ShownBooksPage : public SettingsPage
{
    Q_OBJECT

public:
    ShownBooksPage();

private:
    void addList(const QString& heading, const QString& explanation,
                 LMBookSelect::BookList LMBookSelect::CLMBookSettings::*list);
};

} // namespace lm
