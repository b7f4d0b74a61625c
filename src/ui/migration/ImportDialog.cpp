/*
 * Lets the user choose a place and what to bring from it, shows how the import goes, and reports
 * at the end. Each change of the typed path runs look(), which searches the place anew and sets
 * the boxes; accept() hands a copy of the result, without what isn't ticked, to an lm::Import and
 * stays open while that works. When the import is done, the dialog hides behind a CLMImportSummary
 * and ends itself once that is closed. The summary can also show several reports, or that there
 * are none.
 */
#include "migration/ImportDialog.h"

#include "base/ChosenFile.h"
#include "core/AppPaths.h"
#include "kit/ProblemLine.h"
#include "kit/TaskDialog.h"
#include "migration/Import.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFileDialog>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QTextBrowser>
#include <QVBoxLayout>

using lm::EarlierData;

static constexpr QSize reportSize{560, 380};
static constexpr int placeWidth = 360;

CLMImportDialog::CLMImportDialog(QWidget* parent, int parts)
    : CLMVistaDialog(parent)
    , m_parts(parts)
    , m_form(new QWidget)
    , m_place(new QComboBox)
    , m_problem(new lm::ProblemLine)
    , m_step(new QLabel)
    , m_bar(new QProgressBar)
{
    setWindowTitle(tr("Import"));
    SetMainInstruction(tr("Bring your books and notes over"));
    SetMainIcon(QStringLiteral("import"));
    setExplanation(tr("From another data folder of Lanternist: of an old disk, of another user, or a backup. What you "
                      "have here stays, and nothing comes twice."));

    m_place->setEditable(true);
    m_place->setCompleter(nullptr); // it would take the Enter that starts the import
    m_place->setMinimumWidth(placeWidth);
    auto* const folder = new QPushButton(tr("F&older..."));
    auto* const file = new QPushButton(tr("F&ile..."));
    auto* const from = new QHBoxLayout;
    from->addWidget(m_place, 1);
    from->addWidget(folder);
    from->addWidget(file);
    auto* const label = new QLabel(tr("&From:"));
    label->setBuddy(m_place);
    auto* const layout = new QVBoxLayout(m_form);
    layout->setContentsMargins({});
    layout->addWidget(label);
    layout->addLayout(from);
    layout->addWidget(m_problem);
    // Each box is tied to the member of EarlierData that it stands for, so look() and accept() can
    // go through m_choices without knowing the kinds. `parts` is a set of bits: with books | notes
    // the first two boxes count as wanted, the others don't.
    const std::tuple<QString, QString EarlierData::*, Part> choices[] = {
        {tr("&Books"), &EarlierData::catalogue, books},
        {tr("&Notes, bookmarks and highlights"), &EarlierData::userData, notes},
        {tr("&Study views, workbooks and answers"), &EarlierData::archive, answers},
        {tr("&Preferences in place of yours"), &EarlierData::settings, settings}};
    for (const auto& [text, name, part] : choices) {
        m_choices.push_back({new QCheckBox(text), name, (parts & part) != 0});
        layout->addWidget(m_choices.back().box);
    }
    layout->addStretch();
    body()->addWidget(m_form);
    body()->addWidget(m_step);
    body()->addWidget(m_bar);
    m_step->setTextFormat(Qt::PlainText); // it names books
    m_step->hide();
    m_bar->setTextVisible(false);
    m_bar->hide();
    m_start = addButton(tr("Import"), Accepted);
    m_start->setDefault(true);
    addButton(tr("Cancel"), Rejected);

    connect(folder, &QPushButton::clicked, this, [this] { browse(true); });
    connect(file, &QPushButton::clicked, this, [this] { browse(false); });
    // This comes last, as look() sets the boxes and the start button, which have to exist by then.
    // The call below gives the empty field its first state.
    connect(m_place, &QComboBox::currentTextChanged, this, &CLMImportDialog::look);
    m_place->setFocus();
    look();
}

void CLMImportDialog::SetFolders(const std::vector<QString>& folders)
{
    // The first item added to an empty combo box becomes the current one. That changes the text,
    // so look() examines this folder at once.
    for (const QString& folder : folders)
        m_place->addItem(QDir::toNativeSeparators(folder));
}

void CLMImportDialog::browse(bool forFolder)
{
    // The file dialog starts from what is typed already; if it's cancelled, that stays.
    const QString before = lm::typedPath(m_place->currentText());
    const QString place = forFolder ? QFileDialog::getExistingDirectory(this, tr("Import"), before)
                                    : QFileDialog::getOpenFileName(this, tr("Import"), before);
    if (place.isEmpty())
        return;
    // The new text sets off look(), so the boxes fit the place before Enter can start anything.
    m_place->setEditText(QDir::toNativeSeparators(place));
    m_place->setFocus(); // Enter imports it
}

QString CLMImportDialog::askForPlace() const
{
    const bool isFound = m_place->count() > 0;
    // Only a dialog for notes alone gets their text; with notes and books together the one about
    // the library is shown. Both depend on whether SetFolders() has brought places to choose from.
    if (m_parts == notes)
        return GetTaskDialogContent(isFound ? "AnnotationImportNoSource" : "AnnotationImportDetectFailed");
    return GetTaskDialogContent(isFound ? "LibraryImportNoSource" : "AutoImportDetectFailed");
}

void CLMImportDialog::look()
{
    QString problem;
    const QString place = lm::typedPath(m_place->currentText());
    m_source = lm::findEarlierData(place, CLMAppPaths(), problem);
    // An empty field isn't a mistake yet, so it gets a request for a place and not the problem
    // that findEarlierData() reports for it.
    m_problem->tell(place.isEmpty() ? askForPlace() : problem);
    const auto isThere = [this](const Choice& choice) { return !(m_source.*choice.file).isEmpty(); };
    // Whoever picks a backup of notes in a dialog meant for books has only one thing to bring, so
    // it gets ticked. A "user.db" alone fills both archive and settings, which makes two, so there
    // the boxes follow what was wanted. Ticks the user has set himself are lost with each new
    // text.
    const bool isOnly = std::ranges::count_if(m_choices, isThere) == 1;
    for (const Choice& choice : m_choices) {
        choice.box->setEnabled(isThere(choice));
        choice.box->setChecked(isThere(choice) && (choice.isWanted || isOnly));
    }
    m_start->setEnabled(!m_source.isEmpty());
}

void CLMImportDialog::accept()
{
    // The copy leaves m_source whole, so that a box can still be ticked after the message below.
    // No box clears `numbers`: notes brought without their books still need it to find the ones
    // here.
    EarlierData wanted = m_source;
    for (const Choice& choice : m_choices)
        if (!choice.box->isChecked())
            (wanted.*choice.file).clear();
    if (wanted.isEmpty())
        return m_problem->tell(tr("Tick what you want to bring over."));

    m_form->setEnabled(false);
    m_start->setEnabled(false);
    m_step->show();
    m_bar->show();
    partsChanged();
    // It has no parent and deletes itself after done(), so the dialog mustn't delete it. Both
    // signals are connected before start(), so no step is missed.
    m_import = new lm::Import(wanted);
    connect(m_import, &lm::Import::progress, this, [this](int percent, const QString& text) {
        m_bar->setValue(percent);
        m_step->setText(text);
    });
    connect(m_import, &lm::Import::done, this, [this] {
        hide();
        // The summary belongs to the parent, because this dialog is hidden by then.
        auto* const summary = new CLMImportSummary(parentWidget());
        summary->setAttribute(Qt::WA_DeleteOnClose);
        // Whoever waits for the end of the import has something else to ask then.
        connect(summary, &QDialog::finished, this, [this] { CLMVistaDialog::accept(); });
        summary->open();
    });
    m_import->start();
}

void CLMImportDialog::reject()
{
    // While an import runs this doesn't close the dialog; it only asks for the stop, and done()
    // leads on to the summary.
    if (m_import)
        m_import->stop(); // the summary says how far it came
    else
        CLMVistaDialog::reject();
}

CLMImportSummary::CLMImportSummary(QWidget* parent, const std::vector<lm::ImportReport>& reports)
    : CLMVistaDialog(parent)
{
    setWindowTitle(tr("Import Summary"));
    SetMainIcon(QStringLiteral("import-summary"));
    // The first report alone decides the headline, even if more follow below. It may be asked only
    // after the check for an empty list.
    SetMainInstruction(reports.empty()             ? tr("Nothing has been imported yet")
                       : reports.front().isWhole() ? tr("Everything came over")
                                                   : tr("Some things didn't come over"));
    QStringList pages;
    // Each report makes one page of HTML, with a rule between two. Without reports there is no
    // text field, just the headline.
    for (const lm::ImportReport& report : reports)
        pages += report.toHtml();
    if (!pages.isEmpty()) {
        auto* const text = new QTextBrowser;
        text->setMinimumSize(reportSize);
        text->setHtml(pages.join(QStringLiteral("<hr>")));
        body()->addWidget(text, 1);
    }
    addButton(tr("Close"), Accepted)->setDefault(true);
}
