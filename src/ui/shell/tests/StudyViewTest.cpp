/*
 * Checks that study views kept as XML in the user archive can be read, and that what Save() writes
 * can be read again. The main test stores a sample, loads it, adds a layout entry, loads the same
 * view once more, then saves it under a new name and reads that into a second view. checkContent()
 * holds the old and the new result to the same values.
 */
#include "shell/StudyView.h"
#include "core/UserArchive.h"

#include <QtTest>

/// A study view as earlier versions wrote it.
const char* const storedView = R"(<?xml version="1.0" encoding="UTF-8" standalone="yes" ?>
<!DOCTYPE boost_serialization>
<boost_serialization signature="serialization::archive" version="3">
<StudyView class_id="0" tracking_level="0" version="0">
	<m_name>Romans &amp; Galatians</m_name>
	<m_documents class_id="1" tracking_level="0" version="0">
		<count>1</count>
		<item class_id="2" tracking_level="1" version="0" object_id="_0">
			<m_strFileName>/books/kjv.zid</m_strFileName>
			<m_strURL>lm://book/default/52035860/12/refortree.html#1</m_strURL>
			<m_strDesc>KJV - Rom 1:1</m_strDesc>
			<m_eDocType>0</m_eDocType>
			<m_lBookId>-16711933</m_lBookId>
			<m_cWorkSpaceInfo class_id="3" tracking_level="0" version="0">
				<m_lWorkspaceIndex>1</m_lWorkspaceIndex>
				<m_lWorkspaceTabIndex>2</m_lWorkspaceTabIndex>
			</m_cWorkSpaceInfo>
			<m_bTOCVisible>1</m_bTOCVisible>
			<m_bNotesVisible>0</m_bNotesVisible>
			<m_bSyncable>1</m_bSyncable>
			<m_bDocked>0</m_bDocked>
			<m_nDockId>0</m_nDockId>
		</item>
	</m_documents>
	<m_thumbnail></m_thumbnail>
	<m_horizsplit>0</m_horizsplit>
	<m_wspaceheights class_id="4" tracking_level="0" version="0">
		<count>2</count>
		<item>0.33333333333333331</item>
		<item>0.66666666666666663</item>
	</m_wspaceheights>
</StudyView>
)";

// Stored under the view's entry name with ".layout" added. Its two items are expected in
// m_fronttabs as {0, 2}, and ActiveGroup in m_activegroup as 1.
const char* const storedLayout = R"(<?xml version="1.0" encoding="UTF-8" standalone="yes" ?>
<!DOCTYPE boost_serialization>
<boost_serialization signature="serialization::archive" version="3">
<LayoutRoot class_id="0" tracking_level="0" version="0">
	<FrontTabs class_id="1" tracking_level="0" version="0">
		<count>2</count>
		<item>0</item>
		<item>2</item>
	</FrontTabs>
	<ActiveGroup>1</ActiveGroup>
</LayoutRoot>
)";

class StudyViewTest : public QObject
{
    Q_OBJECT

private slots:
    void readsWhatEarlierVersionsStored()
    {
        QVERIFY(WriteUserArchiveEntry("studyview\\old.studyview", std::string(storedView)));
        CLMStudyView view("studyview\\old.studyview", "");
        // The test has not written a layout entry yet, so a view must load without one too.
        QVERIFY(view.Load());
        checkContent(view);

        // The front tabs stood in the layout.
        QVERIFY(WriteUserArchiveEntry("studyview\\old.studyview.layout", std::string(storedLayout)));
        // This fills the same object a second time. The copy saved from it must still hold one
        // document, so Load() has to replace the entries and not append to them.
        QVERIFY(view.Load());
        QCOMPARE(view.m_fronttabs, (std::vector<std::int32_t>{0, 2}));
        QCOMPARE(view.m_activegroup, 1);

        // And what it writes itself.
        view.m_strEntryName = "studyview\\new.studyview";
        QVERIFY(view.Save());
        // Reading into a new object makes sure that the values come from the archive and not from
        // the view that was saved.
        CLMStudyView again("studyview\\new.studyview", "");
        QVERIFY(again.Load());
        checkContent(again);
    }

    void aMissingOneIsNotLoaded() { QVERIFY(!CLMStudyView("studyview\\none.studyview", "").Load()); }

private:
    // A failed QCOMPARE returns from this helper only; the failure is recorded, but the calling
    // test goes on.
    void checkContent(const CLMStudyView& view)
    {
        QCOMPARE(view.m_name, std::string("Romans & Galatians"));
        QCOMPARE(view.m_documents.size(), size_t(1));
        const CLMStudyViewEntry& entry = view.m_documents.front();
        QCOMPARE(entry.m_strDesc, std::string("KJV - Rom 1:1"));
        QCOMPARE(entry.m_lBookId, -16711933);
        QCOMPARE(entry.m_cWorkSpaceInfo, (CLMWorkspaceInfo{1, 2}));
        QVERIFY(entry.m_bTOCVisible && !entry.m_bNotesVisible && entry.m_bSyncable);
        QVERIFY(!view.m_horizsplit);
        // The comparison is exact. Seventeen digits in the sample are enough to give back the very
        // double that 1.0 / 3 yields.
        QCOMPARE(view.m_wspaceheights, (std::vector<double>{1.0 / 3, 2.0 / 3}));
    }
};

QTEST_GUILESS_MAIN(StudyViewTest)
#include "StudyViewTest.moc"
