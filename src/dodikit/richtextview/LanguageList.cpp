/*
 * Fills a box with the names of languages, keeping each number as the data of its row, and shows
 * it in a dialog that gives back the chosen number, or nothing when it is cancelled.
 */
#include "richtextview/LanguageList.h"

#include "lmglyph/LanguageTable.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QPushButton>

void CLanguageList::LoadList(std::span<const quint16> languages)
{
    clear();
    for (const quint16 language : languages) {
        // Numbers without an entry in the table are left out, so the list may end up shorter than
        // what was given, or empty.
        if (const lm::LanguageDatum* datum = lm::DiriLangIdToLanguageDatum(language))
            addItem(datum->displayName.toString(), language);
    }
    model()->sort(0);
    setCurrentIndex(count() > 0 ? 0 : -1);
}

quint16 CLanguageList::GetCurSelLanguage() const
{
    // With nothing selected the data is empty and 0 comes back.
    return static_cast<quint16>(currentData().toUInt());
}

void CLanguageList::SetCurSelLanguage(quint16 language)
{
    if (IsLanguageInList(language))
        setCurrentIndex(findData(language));
}

std::optional<quint16> SelectLanguage(std::span<const quint16> languages, quint16 selected, QWidget* parent)
{
    QDialog dialog(parent);
    dialog.setWindowTitle(QDialog::tr("Select Language"));
    auto* const list = new CLanguageList;
    list->LoadList(languages);
    list->SetCurSelLanguage(selected);
    auto* const buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);

    auto* const layout = new QFormLayout(&dialog);
    if (list->count() > 0) {
        layout->addRow(QDialog::tr("&Languages"), list);
    } else {
        layout->addRow(new QLabel(QDialog::tr("There is no other language to choose.")));
        buttons->button(QDialogButtonBox::Ok)->setEnabled(false);
        // The layout doesn't take the list here, so the dialog has to own it, or nothing would
        // delete it.
        list->setParent(&dialog);
        list->hide();
    }
    layout->addRow(buttons);
    return dialog.exec() == QDialog::Accepted ? std::optional(list->GetCurSelLanguage()) : std::nullopt;
}
