/*
 * Adds a tool pane that lists the titles of the open documents, rebuilt as a whole when the pane
 * is made and at each activation.
 */
#include "WindowListRoom.h"

#include "shell/MainWindow.h"

#include <QListWidget>

namespace
{

QWidget* makeList(lm::MainWindow& window)
{
    auto* const list = new QListWidget;
    const auto fill = [list, &documents = window.documents()] {
        list->clear();
        for (const CLMDocBase* const document : documents.all())
            list->addItem(document->GetTitle());
    };
    // With the list as context the connection ends when the list is destroyed, so fill cannot run
    // on a dead pointer.
    QObject::connect(&window.documents(), &lm::Documents::activated, list, fill);
    fill();
    return list;
}

} // namespace

void addWindowList(lm::MainWindow& window)
{
    window.addPane({.id = windowListPane,
                    .title = "Windows",
                    .create = [&window] { return makeList(window); },
                    .commands = {windowListCommand}});
}
