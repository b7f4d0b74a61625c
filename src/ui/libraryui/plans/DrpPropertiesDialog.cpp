/*
 * Lets the user change one reading plan together with the settings that hold for all plans. The
 * constructor fills the fields from the plan and the settings, then keeps a snapshot of what they
 * show. Both ways out of the dialog read the fields again and compare them with that snapshot, so
 * unchanged fields are neither stored nor asked about. Changes go into the dialog's own copy of
 * the plan and into the shared settings, and the plan database then gets the plan.
 */
#include "libraryui/plans/DrpPropertiesDialog.h"

#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "kit/CheckListBox.h"
#include "kit/ScreenReader.h"
#include "kit/TaskDialog.h"
#include "library/Library.h"
#include "libraryui/BookNames.h"
#include "libraryui/plans/DateBox.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>

#include <algorithm>

using namespace lm;

CLMDrpPropertiesDialog::CLMDrpPropertiesDialog(QWidget* parent, const LM::CLMGlobalObjects& services,
                                               const LMDRP::_sPlan& plan)
    : CLMVistaDialog(parent)
    , m_services(services)
    , m_plan(plan)
    , m_name(new QLineEdit(QString::fromStdString(plan.NAME)))
    // A plan begins when it is first opened, not when somebody looks at what it is.
    , m_firstDay(new CLMDateBox(m_plan.STARTDATE.isValid() ? m_plan.STARTDATE : QDate::currentDate()))
    , m_lastDay(new QLabel)
    , m_bible(new QComboBox)
    , m_isMorningEvening(new QCheckBox(tr("A &morning and an evening reading each day")))
    , m_translations(new CLMCheckListBox)
{
    const LMDRP::CLMDrpSettings& settings = CLMSettings::Instance()->m_drpsettings;
    setWindowTitle(tr("Reading Plan"));
    SetMainInstruction(windowTitle());
    SetMainIcon(QStringLiteral("reading-settings"));
    m_name->setMinimumWidth(360);
    m_isMorningEvening->setChecked(settings.m_isMorningEvening);
    m_translations->setFixedHeight(m_translations->fontMetrics().lineSpacing() * 7);
    listBibles();

    form()->addRow(tr("&Name:"), m_name);
    form()->addRow(tr("&First day:"), m_firstDay);
    form()->addRow(tr("Last day:"), m_lastDay);
    form()->addRow(tr("&Bible:"), m_bible);
    // What stands in this box goes into the shared settings, not into the plan.
    auto* const forAll = new QGroupBox(tr("All reading plans"));
    auto* const choices = new QVBoxLayout(forAll);
    auto* const caption = new QLabel(tr("&Translations to compare, in place of the plan's Bible:"));
    caption->setBuddy(m_translations);
    choices->setContentsMargins({});
    choices->addWidget(m_isMorningEvening);
    choices->addWidget(caption);
    choices->addWidget(m_translations);
    form()->addRow(forAll);
    needText(addOkCancel(), m_name);
    m_name->setFocus();

    // The length of the plan is asked for once and kept in the lambda. The first day counts too,
    // hence the minus one: 30 days from 1 March end on 30 March.
    const auto showLastDay = [this, days = services.m_plans->GetDays(plan.PKID)] {
        const QDate first = m_firstDay->date();
        m_lastDay->setText(
            first.isValid()
                ? CLMDateBox::toText(first.addDays(days - 1))
                : tr("The first day is no date. Write it like %1.").arg(CLMDateBox::toText(QDate::currentDate())));
    };
    // Connected before the direct call below, but that call only fills the label, so nothing is
    // spoken until the text changes.
    connect(m_firstDay, &QComboBox::editTextChanged, this, [this, showLastDay] {
        showLastDay();
        sayAtPause(m_lastDay->text());
    });
    showLastDay();
    // Must come after all fields are filled, or an untouched dialog would seem changed.
    m_before = GetChoices();
}

void CLMDrpPropertiesDialog::listBibles()
{
    const std::vector<std::int32_t>& checked = CLMSettings::Instance()->m_drpsettings.m_alternateTranslations;
    m_bible->addItem(tr("The default Bible"), 0);
    for (const NamedBook& bible : listByName(m_services.m_library->FindBooksByCategory(ebcBibles))) {
        m_bible->addItem(bible.name, int(bible.id));
        m_translations->addCheckItem(bible.name, std::ranges::count(checked, bible.id) > 0, int(bible.id));
    }
    // If the plan's book isn't found, 0 is looked up, which is the default Bible's entry. If the
    // book is no entry of this list, findData() gives -1, and max() makes that row 0, the default
    // again.
    const LMLibrary::BookPtr chosen = m_services.m_library->FindBook(m_plan.SOURCEBOOK);
    m_bible->setCurrentIndex(std::max(0, m_bible->findData(chosen ? chosen->BOOKID : 0)));
}

CLMDrpPropertiesDialog::Choices CLMDrpPropertiesDialog::GetChoices() const
{
    Choices choices{.name = m_name->text().simplified(),
                    .firstDay = m_firstDay->date(),
                    .bible = m_bible->currentData().toInt(),
                    .isMorningEvening = m_isMorningEvening->isChecked()};
    // Collected in the order of the rows, so ticking a translation and unticking it again gives an
    // equal list.
    for (int row = 0; row < m_translations->count(); ++row)
        if (const QListWidgetItem* const item = m_translations->item(row); item->checkState() == Qt::Checked)
            choices.translations.push_back(item->data(Qt::UserRole).toInt());
    return choices;
}

void CLMDrpPropertiesDialog::accept()
{
    const Choices chosen = GetChoices();
    if (chosen == m_before)
        return CLMVistaDialog::accept();
    if (!chosen.firstDay.isValid()) {
        m_firstDay->setFocus();
        return m_firstDay->lineEdit()->selectAll();
    }
    // Asked before m_plan and the settings change, because it compares with the old first day and
    // builds the schedule with the old setting.
    if (!beginAgain(chosen.firstDay))
        return;
    m_plan.NAME = chosen.name.toStdString();
    // A plan not yet begun shows today in the box. If only its name is changed, it must stay
    // without a first day.
    if (m_plan.STARTDATE.isValid() || chosen.firstDay != m_before.firstDay)
        m_plan.STARTDATE = chosen.firstDay;
    m_plan.SOURCEBOOK = BookId(chosen.bible);
    LMDRP::CLMDrpSettings& settings = CLMSettings::Instance()->m_drpsettings;
    // Kept whole, so that a failed update can put back both values.
    const LMDRP::CLMDrpSettings before = settings;
    settings.m_isMorningEvening = chosen.isMorningEvening;
    settings.m_alternateTranslations = chosen.translations;
    // Windows that hear of the change look at the settings too. The store tells the user itself what went wrong.
    if (m_services.m_plans->UpdatePlan(m_plan))
        CLMVistaDialog::accept();
    else
        settings = before;
}

/// Who has come to the end and reads the plan once more wants to see what he reads this time. False when he goes back.
bool CLMDrpPropertiesDialog::beginAgain(QDate firstDay)
{
    LMDRP::CLMPlanDatabase& plans = *m_services.m_plans;
    // The sum is the day after the last one. With 30 days from 1 March it is 31 March: a new first
    // day up to 30 March asks nothing, a later one goes on to the question.
    if (!m_plan.STARTDATE.isValid() || firstDay < m_plan.STARTDATE.addDays(plans.GetDays(m_plan.PKID)))
        return true;
    // Without a schedule the list stays empty, which counts as nothing read.
    const auto schedule = plans.CreateSchedule(m_plan.PKID, CLMSettings::Instance()->m_drpsettings.m_isMorningEvening);
    std::vector<std::uint32_t> read;
    for (const LMDRP::_sScheduleItem& item : schedule.value_or(LMDRP::CLMPlanSchedule()).items)
        if (item.READ)
            read.push_back(item.PKID);
    const int answer = read.empty()
                           ? idNo
                           : ShowMessageTaskDialog(this, tr("Else the days that you have read stay ticked."),
                                                   tr("Begin with nothing read?"), YesButton | NoButton | CancelButton);
    // No goes on and leaves the ticks. Yes goes on only if they could be cleared, and any other
    // answer keeps the dialog open.
    return answer == idNo || (answer == idYes && plans.SetItemsRead(read, false));
}

void CLMDrpPropertiesDialog::reject()
{
    // Yes can still leave the dialog open, since accept() may refuse. An answer other than Yes or
    // No does nothing, so the user is back at his changes.
    const int answer = GetChoices() == m_before ? idNo : ShowAppTaskDialog(this, QStringLiteral("DRPSaveChanges"));
    if (answer == idYes)
        accept();
    else if (answer == idNo)
        CLMVistaDialog::reject();
}
