#include "frame/QuickFindBox.h"

#include "frame/FrameCommands.h"
#include "kit/Icons.h"
#include "shell/CommandIds.h"
#include "shell/Document.h"
#include "shell/OpenDocument.h"
#include "views/QuickFind.h"

#include <QLineEdit>

namespace lm
{

constexpr int boxWidth = 220;

QuickFindBox::QuickFindBox(Commands& commands)
{
    setEditable(true);
    setInsertPolicy(NoInsert);
    setFixedWidth(boxWidth);
    lineEdit()->setPlaceholderText(tr("Go to: John 3:16"));
    const QAction* const command = commands.add(quickFindCommand, tr("Find reference"), {[this] {
                                                    lineEdit()->selectAll();
                                                    setFocus();
                                                }},
                                                Qt::CTRL | Qt::Key_L);
    setToolTip(command->toolTip());
    QAction* const go = lineEdit()->addAction(icon(QStringLiteral("search")), QLineEdit::TrailingPosition);
    go->setToolTip(tr("Find reference"));
    connect(go, &QAction::triggered, this, &QuickFindBox::find);
    connect(lineEdit(), &QLineEdit::returnPressed, this, &QuickFindBox::find);
    connect(this, &QComboBox::activated, this, &QuickFindBox::find);
}

void QuickFindBox::find()
{
    const QString text = currentText().trimmed();
    if (text.isEmpty() || !QuickFind(text))
        return;
    if (findText(text, Qt::MatchFixedString | Qt::MatchCaseSensitive) < 0)
        insertItem(0, text);
    // The user reads on.
    GetActiveDocument()->GetMainView()->setFocus();
}

} // namespace lm
