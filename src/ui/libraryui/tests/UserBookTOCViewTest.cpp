/*
 * Tests the contents view of books that users write themselves: adding, renaming, moving and
 * deleting topics and items, mostly through the keys and dialogs a user would meet. init creates a
 * word book on disk with two topics and loads it with one item selected. Since a dialog blocks the
 * key press that opens it, answerDialog queues the answer beforehand. Some tests open a second
 * structure on the same file and change the book while a dialog is open, to see that the view
 * notices.
 */
#include "libraryui/ownbooks/UserBookTOCView.h"

#include "SmallBook.h"
#include "base/tests/FullDisk.h"
#include "books/user/UserBookManager.h"
#include "books/user/UserBookStructure.h"
#include "libraryui/ownbooks/UserBookDialogs.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QTemporaryDir>
#include <QtTest>

using LMUserBook::Organisation;

namespace
{

/// Fills in the next dialog and presses the button. `before` prepares for one that follows.
void answerDialog(
    const QString& name, const QString& button, const std::function<void()>& before = [] {})
{
    // Must be queued before the key press that opens the dialog, as it runs in the dialog's own
    // event loop. Everything is captured by value because the caller's arguments may be gone by
    // then.
    QTimer::singleShot(0, [=] {
        QWidget* const dialog = QApplication::activeModalWidget();
        QVERIFY(dialog);
        for (QLineEdit* const field : dialog->findChildren<QLineEdit*>())
            if (field->isEnabled())
                field->setText(name);
        for (QAbstractButton* const choice : dialog->findChildren<QAbstractButton*>())
            if (choice->text() == button) {
                // Comes before the click, since the click may open the next dialog at once and
                // would then not return until that one is closed.
                before();
                return choice->click();
            }
        // Without the button the dialog would keep the test waiting for ever. Closing it lets the
        // test go on to a comparison that fails.
        dialog->close();
    });
}

} // namespace

class UserBookTOCViewTest : public QObject
{
    Q_OBJECT

private slots:
    // Each test starts with Faith (Alone, Without works) under F and Grace (Saved by it) under G,
    // and with "Saved by it" selected. Many tests press a key right away and rely on that
    // selection.
    void init()
    {
        m_folder = std::make_unique<QTemporaryDir>();
        // The cast holds because `open` makes a word structure for this organisation.
        m_book = std::static_pointer_cast<CLMWordUserBookStructure>(create(Organisation::Words));
        m_grace = m_book->AddItem(*m_book->FindLetterTopic('G'), "Grace");
        m_faith = m_book->AddItem(*m_book->FindLetterTopic('F'), "Faith");
        // Has a reference that differs from its title, so that a test can check that the reference
        // survives a move.
        m_section = m_book->AddItem(m_grace, "Saved by it", CLMBookReference(QString("saved")));
        m_book->AddItem(m_faith, "Alone");
        m_book->AddItem(m_faith, "Without works");
        m_view = std::make_unique<CLMUserBookTOCView>();
        m_view->LoadBook("Mine", m_book);
        m_view->SyncToSection(m_section);
    }

    void followsTheReader()
    {
        QCOMPARE(m_view->currentItem()->text(0), "Saved by it");
        QCOMPARE(m_view->currentItem()->parent()->text(0), "Grace");
    }

    void sectionsMoveToOtherSubtopics()
    {
        QTreeWidgetItem* const section = m_view->currentItem();
        m_view->SyncToSection(m_faith);
        QTreeWidgetItem* const faith = m_view->currentItem();
        // Refused are the topic where the section already is and the letter above Faith, as items
        // belong under topics. A topic itself can't be dragged at all.
        QVERIFY(!m_view->canDropOn(section->parent(), section));
        QVERIFY(!m_view->canDropOn(faith->parent(), section));
        QVERIFY(!m_view->canMove(faith));
        QVERIFY(m_view->canDropOn(faith, section));
        m_view->move(faith, section);

        QStringList texts;
        for (int i = 0; i < faith->childCount(); ++i)
            texts += faith->child(i)->text(0);
        // The moved item is sorted in by its title, not added at the end.
        QCOMPARE(texts, QStringList({"Alone", "Saved by it", "Without works"}));
        QCOMPARE(m_book->GetChildKeys(m_faith).size(), size_t(3));
        // The key is the same after the move, so references to the section still lead to it.
        QCOMPARE(m_book->FindKey(CLMBookReference(QString("saved")), true), m_section);
    }

    void aNewWordGoesUnderItsLetterAndGetsItsFirstItem()
    {
        // The view stands at B, yet "grit" must go under G: the letter follows from the word, not
        // from the selection.
        m_view->SyncToSection(*m_book->FindLetterTopic('B'));
        QSignalSpy editWanted(m_view.get(), &CLMUserBookTOCView::editWanted);
        // Two dialogs come one after the other, first for the word and then for its first item.
        // The second answer is queued while the first is given.
        answerDialog("grit", "OK", [] { answerDialog("In the book", "OK"); });
        QTest::keyClick(m_view.get(), Qt::Key_Insert);
        const std::int32_t section = *m_book->FindKey(CLMBookReference(QString("In the book")), true);
        QCOMPARE(CLMTOCTree::KeyOf(m_view->currentItem()), section);
        // The view asks for the new item to be opened for writing. value(0) yields an empty value
        // if no signal came, so the comparison fails rather than crashes.
        QCOMPARE(editWanted.value(0).value(0).toInt(), section);
        QCOMPARE(m_view->currentItem()->parent()->text(0), "grit");
        QCOMPARE(m_view->currentItem()->parent()->parent()->text(0), "G");

        // It may wait for it.
        m_view->SyncToSection(*m_book->FindLetterTopic('H'));
        answerDialog("hope", "OK", [] { answerDialog("", "Cancel"); });
        QTest::keyClick(m_view.get(), Qt::Key_Insert);
        // Cancelling the second dialog keeps the word, as a topic without items.
        QCOMPARE(m_view->currentItem()->text(0), "hope");
        QCOMPARE(m_view->currentItem()->childCount(), 0);
    }

    /// Another program may write in the book, too.
    void whoAddsToATopicThatIsGoneIsTold()
    {
        m_view->SyncToSection(m_grace);
        bool isTold = false;
        // The topic disappears while the dialog is open, just before OK is pressed. The inner
        // timer is queued first, so that it can find and close the message that OK brings up.
        answerDialog("Free", "OK", [&] {
            m_book->DeleteItem(m_grace);
            QTimer::singleShot(0, m_view.get(), [&] {
                QWidget* const message = QApplication::activeModalWidget();
                isTold = message != nullptr;
                if (isTold)
                    message->close();
            });
        });
        QTest::keyClick(m_view.get(), Qt::Key_Insert);
        QVERIFY(isTold);
        m_view->SyncToSection(*m_book->FindLetterTopic('G'));
        // The letter is empty: Grace is gone, and no item was stored under it.
        QCOMPARE(m_view->currentItem()->childCount(), 0);
    }

    /// Its contents begin with its title.
    void aNewBookAsksForItsFirstWord()
    {
        // Key 0 is the title of the book. A new item there needs a topic, so a word is asked for
        // first.
        m_view->SyncToSection(0);
        answerDialog("mercy", "OK", [] { answerDialog("", "Cancel"); });
        QTest::keyClick(m_view.get(), Qt::Key_Insert);
        QCOMPARE(m_view->currentItem()->text(0), "mercy");
    }

    void anItemMayBeginATopic()
    {
        m_view->SyncToSection(m_grace);
        // The new item is given a topic that doesn't exist yet. The first box holds the letter,
        // the last one the topic; typing "Hope" into it creates that topic under H.
        answerDialog("Waiting for the morning", "OK", [] {
            const QWidget* const dialog = QApplication::activeModalWidget();
            dialog->findChildren<QComboBox*>().front()->setCurrentText("H");
            QTest::keyClicks(dialog->findChildren<QComboBox*>().back(), "Hope");
        });
        QTest::keyClick(m_view.get(), Qt::Key_Insert);
        QCOMPARE(m_view->currentItem()->text(0), "Waiting for the morning");
        QCOMPARE(m_view->currentItem()->parent()->text(0), "Hope");
        QCOMPARE(m_view->currentItem()->parent()->parent()->text(0), "H");
    }

    void aWordWithoutALetterStaysInItsField()
    {
        CLMUserBookAddWordTopicDialog dialog(nullptr, *m_book, "A");
        QCOMPARE(dialog.accessibleName(), "Add Topic, Alpha: A"); // which the keys don't come to
        dialog.show();
        // The dialog has two fields: the letter, which is worked out from the name, comes first,
        // and the name last.
        auto* const letter = dialog.findChildren<QLineEdit*>().front();
        auto* const name = dialog.findChildren<QLineEdit*>().back();
        // Hebrew letters and digits lead to no letter of this book, so Return must leave the
        // dialog open with the text still in its field.
        for (const QString word : {"אהבה", "2026"}) {
            name->setText(word);
            QTest::keyClick(name, Qt::Key_Return);
            QVERIFY(dialog.isVisible());
            QVERIFY(letter->text().isEmpty() && !letter->placeholderText().isEmpty()); // which says why
        }
        name->setText("1. Korinther");
        // Digits, the dot and the space are passed over until a letter comes, and accents are
        // dropped below: ἀ counts as A and é as E.
        QCOMPARE(letter->text(), "K");
        name->setText("ἀγάπη");
        QCOMPARE(letter->text(), "A");
        name->setText("épître");
        QCOMPARE(letter->text(), "E");
        QTest::keyClick(name, Qt::Key_Return);
        QVERIFY(!dialog.isVisible());
    }

    /// Somebody else may have the same file open.
    void whoDeletesATopicIsToldWhatOthersHaveAddedThere()
    {
        // A second structure with its own manager on the same file, so its changes reach m_book
        // only through the file.
        const auto others = open(Organisation::Words);
        m_view->SyncToSection(m_grace);
        others->AddItem(m_grace, "Sufficient");
        QString question;
        // Collects the text of the message just before its button is pressed. `question` is
        // cleared each time, so it holds the latest message only. `before` runs last, when the
        // text can already be checked.
        const auto ask = [&](const QString& button, const std::function<void()>& before) {
            answerDialog({}, button, [&question, before] {
                question.clear();
                for (const auto* const label : QApplication::activeModalWidget()->findChildren<QLabel*>())
                    question += label->text();
                before();
            });
        };
        // Grace has "Saved by it" and "Sufficient", so the first question says 2. "Free" is added
        // before Delete is pressed, so the deletion mustn't go through unasked: a second question
        // says 3, and its refusal keeps all three.
        ask("Delete", [&] { // and again, while he is being asked
            QVERIFY2(question.contains("Items in it: 2"), qPrintable(question));
            others->AddItem(m_grace, "Free");
            ask("Don't Delete", [] {});
        });
        QTest::keyClick(m_view.get(), Qt::Key_Delete);
        QVERIFY2(question.contains("Items in it: 3"), qPrintable(question));
        QCOMPARE(m_book->GetChildKeys(m_grace).size(), size_t(3));
        QCOMPARE(m_view->currentItem()->childCount(), 3);

        m_view->SyncToSection(m_section); // which he may still see empty
        // The path is built as in create(), so this manager writes to the book that the view
        // shows, but without the view knowing.
        const LMUserBook::CSummaryInfo header(m_folder->filePath(QString::number(int(Organisation::Words))));
        LMUserBook::CLMUserBookManager(header.GetDatabasePath()).SetSectionData(m_section, "<p>An evening's work</p>");
        ask("Don't Delete", [] {});
        QTest::keyClick(m_view.get(), Qt::Key_Delete);
        // "An", "evening's" and "work" make 3: the tags don't count, and the apostrophe doesn't
        // divide a word.
        QVERIFY2(question.contains("Words in it: 3"), qPrintable(question));

        others->DeleteItem(m_grace);
        // The first call finds the deletion and shows it. The second must find nothing new, or the
        // view would be rebuilt again and again.
        QVERIFY(m_view->ShowOthersChanges());
        QVERIFY(!m_view->ShowOthersChanges());
        m_view->SyncToSection(*m_book->FindLetterTopic('G'));
        QCOMPARE(m_view->currentItem()->childCount(), 0);
    }

    void whoAddsAnItemFindsWhatOthersHaveJustAdded()
    {
        const auto others = open(Organisation::Words);
        // Added through the other structure before the dialog opens, so the dialog must have read
        // the file anew to offer it. findData looks it up by its key.
        const std::int32_t glory = others->AddItem(*m_book->FindLetterTopic('G'), "Glory");
        m_view->SyncToSection(m_grace);
        answerDialog("Seen", "OK", [&] {
            auto* const topics = QApplication::activeModalWidget()->findChildren<QComboBox*>().back();
            topics->setCurrentIndex(topics->findData(glory));
            others->AddItem(m_grace, "Sufficient");
        });
        QTest::keyClick(m_view.get(), Qt::Key_Insert);
        QCOMPARE(m_view->currentItem()->text(0), "Seen");
        QCOMPARE(m_view->currentItem()->parent()->text(0), "Glory");

        // "Free" is stored by the others at nearly the same moment as the view's own "Again". The
        // view's own change mustn't hide theirs: Grace ends with "Saved by it", "Sufficient" and
        // "Free".
        answerDialog("Again", "OK", [&] { others->AddItem(m_grace, "Free"); });
        QTest::keyClick(m_view.get(), Qt::Key_Insert);
        m_view->ShowOthersChanges();
        m_view->SyncToSection(m_grace);
        QCOMPARE(m_view->currentItem()->childCount(), 3);
    }

    void aNameStaysInItsWindowUntilItCanBeStored()
    {
        // Held by a pointer so that it can be taken away in the middle of the test, when storing
        // is to succeed.
        auto full = std::make_unique<FullDisk>(0);
        const auto press = [](const QString& letters) {
            QWidget* const dialog = QApplication::activeModalWidget();
            QTest::keyClicks(dialog->focusWidget(), letters);
            QTest::keyClick(dialog, Qt::Key_Return);
        };
        // The second timer is queued before the first Return, and runs once that attempt has
        // failed. By then the dialog must still be open with "Amazing" in its focused field, so
        // that "!" is added to it and the next Return stores "Amazing!".
        QTimer::singleShot(0, m_view.get(), [&] {
            QTimer::singleShot(0, m_view.get(), [&] {
                full.reset();
                press("!");
            });
            press("Amazing");
        });
        QTest::keyClick(m_view.get(), Qt::Key_Insert);
        QCOMPARE(m_view->currentItem()->text(0), "Amazing!");
    }

    void itemsMoveByKeysToTheNextTopic()
    {
        // From Grace, Up leads to Faith and Down back to Grace. The second Down finds no later
        // topic and leaves the item where it is. Letters without topics are no stops on the way.
        for (const auto& [key, topic] :
             {std::pair(Qt::Key_Up, "Faith"), {Qt::Key_Down, "Grace"}, {Qt::Key_Down, "Grace"}}) {
            QTest::keyClick(m_view.get(), key, Qt::AltModifier);
            QCOMPARE(CLMTOCTree::KeyOf(m_view->currentItem()), m_section);
            QCOMPARE(m_view->currentItem()->parent()->text(0), topic);
        }
    }

    void aDiarysNextEntryIsTodays()
    {
        const auto days = std::static_pointer_cast<CLMDateUserBookStructure>(create(Organisation::Dates));
        // The key of a day's topic, which exists for days without entries, too.
        const auto keyOf = [&](QDate day) { return *days->FindKey(CLMBookReference(day), true); };
        const std::int32_t today = keyOf(QDate::currentDate());
        const std::int32_t before = keyOf(QDate::currentDate().addDays(-20));
        m_view->LoadBook("Days", days);
        // With an entry of 20 days ago selected, the new one belongs to today. With that day
        // itself selected, the user has chosen it, and the entry goes there. The list is built
        // once before the loop, so "Rain" is added only once.
        for (const std::int32_t shown : {days->AddItem(before, "Rain"), before}) {
            // The entry was added through the structure, past the view, so the view has to read it
            // before it can go there.
            m_view->ShowChanges();
            m_view->SyncToSection(shown);
            answerDialog("Sun", "OK");
            QTest::keyClick(m_view.get(), Qt::Key_Insert);
            QCOMPARE(m_view->currentItem()->text(0), "Sun");
            QCOMPARE(CLMTOCTree::KeyOf(m_view->currentItem()->parent()), shown == before ? before : today);
        }
    }

    void aTypedVerseIsNotExchangedForAnother()
    {
        // The dialog gets a chapter with verses 2 and 5 only. Typing 24 mustn't end in the nearest
        // or the first match, such as 2.
        CLMUserBookAddVerseDialog dialog(nullptr, "John 4", {BCV(43, 4, 2, ""), BCV(43, 4, 5, "")});
        dialog.show();
        auto* const verse = dialog.findChild<QComboBox*>();
        QTest::keyClicks(verse, "24"); // the chapter doesn't have it
        QTest::keyClick(verse, Qt::Key_Return);
        QVERIFY(dialog.isVisible());
        QTest::keyClicks(verse, "2-4"); // a passage, in its place
        QTest::keyClick(verse, Qt::Key_Return);
        QVERIFY(!dialog.isVisible());
        // The passage 2-4 is filed under the verse it starts with.
        QCOMPARE(dialog.GetName(), "John 4:2");
        QVERIFY(dialog.CreateReference().GetRange().start == BCV(43, 4, 2, ""));
    }

    void eachItemHasItsMenu()
    {
        // Selects the item first, because the menu is made for the current one. The marks for
        // shortcut letters are taken out, so that they can change without breaking the test.
        const auto menuOf = [this](std::int32_t key) {
            m_view->SyncToSection(key);
            QMenu menu;
            m_view->FillMenu(menu);
            QStringList texts;
            for (const QAction* const action : menu.actions())
                if (!action->isSeparator())
                    texts += action->text().remove('&');
            return texts.join(", ");
        };
        QCOMPARE(menuOf(0), "Collapse All");
        QCOMPARE(menuOf(*m_book->FindLetterTopic('G')), "Add Topic, Collapse All");
        QCOMPARE(menuOf(m_grace), "Add Item, Rename, Delete, Collapse All");
        // Grace is the last topic, so a move is offered to the one before it only.
        QCOMPARE(menuOf(m_section), "Edit Item, Rename, Delete, Move to \"Faith\", Collapse All");
    }

    void showsWhatAnotherWindowChanged()
    {
        m_view->SyncToSection(m_faith);
        m_view->currentItem()->setExpanded(true);
        // Written past the view, which shows it only after ShowChanges. The selection and the open
        // branch must survive that, and the new title sorts between "Alone" and "Without works".
        m_book->AddItem(m_faith, "Like a mustard seed");
        m_view->ShowChanges();
        QCOMPARE(m_view->currentItem()->text(0), "Faith");
        QVERIFY(m_view->currentItem()->isExpanded());
        QCOMPARE(m_view->currentItem()->child(1)->text(0), "Like a mustard seed");
    }

    void goesThroughTheBookInItsOrder()
    {
        // An empty result becomes key 0, whose title is expected to be empty, so "" means that
        // there is nothing further.
        const auto go = [this](std::int32_t from, int step, bool inOtherSubtopic) {
            return m_book->GetTitle(m_view->FindSection(from, step, inOtherSubtopic).value_or(0));
        };
        QCOMPARE(go(m_section, -1, false), "Without works");
        // Going back by a topic leads to the first item of Faith, not to its last as a single step
        // does.
        QCOMPARE(go(m_section, -1, true), "Alone");
        QCOMPARE(go(0, 1, false), "Alone");
        QCOMPARE(go(m_section, 1, false), "");
    }

    void theNextItemFollowsTheOneJustWritten()
    {
        // The dialog already proposes the topic of the selected item, so the name is all that has
        // to be filled in.
        answerDialog("Sufficient", "OK");
        QTest::keyClick(m_view.get(), Qt::Key_Insert);
        QCOMPARE(m_view->currentItem()->text(0), "Sufficient");
        QCOMPARE(m_view->currentItem()->parent()->text(0), "Grace");
    }

    void itemsAreRenamedAndDeleted()
    {
        answerDialog("Saved through it", "OK");
        QTest::keyClick(m_view.get(), Qt::Key_F2);
        QCOMPARE(m_book->GetTitle(m_section), "Saved through it");
        QCOMPARE(m_view->currentItem()->text(0), "Saved through it");

        // A word goes to its new letter, with all that is under it, and stays in sight.
        m_view->resize(200, 60);
        m_view->SyncToSection(m_grace);
        answerDialog("Éclat", "OK");
        QTest::keyClick(m_view.get(), Qt::Key_F2);
        QCOMPARE(m_view->currentItem()->text(0), "Éclat");
        QCOMPARE(m_view->currentItem()->parent()->text(0), "E");
        QVERIFY(m_view->viewport()->rect().intersects(m_view->visualItemRect(m_view->currentItem())));
        // The topic keeps its key under the new letter.
        QVERIFY(m_book->HasKey(m_grace));

        answerDialog({}, "Don't Delete");
        QTest::keyClick(m_view.get(), Qt::Key_Delete);
        QVERIFY(m_book->HasKey(m_grace));
        answerDialog({}, "Delete");
        QTest::keyClick(m_view.get(), Qt::Key_Delete);
        // Deleting the topic has deleted the item in it as well.
        QVERIFY(m_book->GetTitle(m_section).isEmpty());
        m_view->SyncToSection(m_grace);
        // Following a key that is gone may select nothing or something else, but no item that was
        // left behind.
        QVERIFY(!m_view->currentItem() || m_view->currentItem()->text(0) != "Éclat");
    }

    void whoDeletesOneItemAfterTheOtherKeepsTheRest()
    {
        m_book->AddItem(m_faith, "Like a mustard seed");
        m_view->ShowChanges();
        // The middle one of Alone, Like a mustard seed and Without works.
        m_view->SyncToSection(m_book->GetChildKeys(m_faith)[1].key);
        // After a deletion the next item is selected. When the last one goes there is no next, so
        // the one before it is, and Delete can be pressed again.
        for (const char* const next : {"Without works", "Alone"}) {
            answerDialog({}, "Delete");
            QTest::keyClick(m_view.get(), Qt::Key_Delete);
            QCOMPARE(m_view->currentItem()->text(0), next);
        }
        QCOMPARE(m_book->GetChildKeys(m_faith).size(), size_t(1));
    }

    void whatABookIsMadeOfStays()
    {
        // CanRemoveItem speaks of the current item, so each key is selected first.
        const auto canRemove = [this](std::int32_t key) {
            m_view->SyncToSection(key);
            return m_view->CanRemoveItem();
        };
        QVERIFY(canRemove(m_grace) && canRemove(m_section));
        // Letters and the title belong to the book's frame. In a book by verses the same holds for
        // chapters, while a verse that the user has added can go.
        QVERIFY(!canRemove(*m_book->FindLetterTopic('G')) && !canRemove(0));

        const auto verses = create(Organisation::Verses);
        const std::int32_t genesis = verses->GetChildKeys(0).front().key;
        const std::int32_t chapter = verses->GetChildKeys(genesis).front().key;
        const std::int32_t verse = verses->AddItem(chapter, "Verse 1");
        m_view->LoadBook("Verses", verses);
        QVERIFY(canRemove(verse) && !canRemove(chapter));

        // A structure that isn't a user's book offers nothing to change: no removal and an empty
        // menu.
        m_view->LoadBook("KJV", std::make_shared<SmallStructure>());
        QVERIFY(!canRemove(2'007'001));
        QMenu menu;
        m_view->FillMenu(menu);
        QVERIFY(menu.isEmpty());
    }

private:
    std::shared_ptr<CLMUserBookStructure> create(Organisation organisation)
    {
        // The file is named after the number of the organisation, so one test can have a book of
        // each kind, and `open` finds it by the same number.
        LMUserBook::CSummaryInfo header(m_folder->filePath(QString::number(int(organisation))));
        header.SetBookId(lm::BookId(9));
        header.SetBookName("Mine");
        header.SetUserBookType(organisation);
        LMUserBook::CreateUserBook(header);
        return open(organisation);
    }

    // Each call makes a manager and a structure of its own on the file, which is how tests get a
    // second writer. The book must have been made by create() before.
    std::shared_ptr<CLMUserBookStructure> open(Organisation organisation) const
    {
        const LMUserBook::CSummaryInfo header(m_folder->filePath(QString::number(int(organisation))));
        const auto book = std::make_shared<LMUserBook::CLMUserBookManager>(header.GetDatabasePath());
        if (organisation == Organisation::Words)
            return std::make_shared<CLMWordUserBookStructure>(book);
        if (organisation == Organisation::Dates)
            return std::make_shared<CLMDateUserBookStructure>(book);
        return std::make_shared<CLMVerseUserBookStructure>(book);
    }

    // Members are destroyed from the last to the first: the view goes before the book it shows,
    // and the folder with the files goes last.
    std::unique_ptr<QTemporaryDir> m_folder;
    std::shared_ptr<CLMWordUserBookStructure> m_book;
    // Keys given out by AddItem in init; they hold for the book of the running test.
    std::int32_t m_grace = 0;
    std::int32_t m_faith = 0;
    std::int32_t m_section = 0;
    std::unique_ptr<CLMUserBookTOCView> m_view;
};

QTEST_MAIN(UserBookTOCViewTest)
#include "UserBookTOCViewTest.moc"
