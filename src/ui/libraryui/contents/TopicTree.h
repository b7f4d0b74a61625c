#pragma once

#include "libraryui/contents/ContentsPane.h"

#include <map>

class QButtonGroup;

/// The topics of the default topical book, letter by letter.
class CLMTopicTree : public lm::ContentsPane
{
    Q_OBJECT

public:
    explicit CLMTopicTree(LM::CLMGlobalObjects& services, QWidget* parent = nullptr);

    /// A letter without topics changes nothing.
    void ShowLetter(QChar letter);

private:
    void ShowBook() override;
    QWidget* makeLetters();

    QButtonGroup* m_buttons = nullptr; ///< by their letters
    std::map<QChar, std::int32_t> m_letters;
    QChar m_letter = u'A';
};
