-- More reading plans, for every length that one may want to read in.

insert into DURATION (PKID, DAYS, DESCRIPTION) values
    (3, 30, '1 Month Reading Plans'),
    (4, 60, '2 Months Reading Plans'),
    (5, 180, '6 Months Reading Plans'),
    (6, 270, '9 Months Reading Plans'),
    (7, 730, '2 Years Reading Plans');
insert into PLAN (PKID, DURATIONID, NAME, ISSYSTEM) values
    (4, 1, 'Four Readings a Day in a Year', 1),
    (5, 3, 'The Psalms in a Month', 1),
    (6, 3, 'The Four Gospels in a Month', 1),
    (7, 4, 'The Psalms and the Proverbs in Two Months', 1),
    (8, 4, 'The Books of Moses in Two Months', 1),
    (9, 5, 'The New Testament in Six Months', 1),
    (10, 5, 'The New Testament and the Psalms in Six Months', 1),
    (11, 6, 'The Old Testament in Nine Months', 1),
    (12, 7, 'The Whole Bible in Two Years', 1);
insert into SEGMENT (PLANID, NAME, FIRSTBOOK, LASTBOOK) values
    (4, 'History', 1, 17),
    (4, 'Poetry', 18, 22),
    (4, 'Prophets', 23, 39),
    (4, 'New Testament', 40, 66),
    (5, 'Psalms', 19, 19),
    (6, 'Gospels', 40, 43),
    (7, 'Psalms', 19, 19),
    (7, 'Proverbs', 20, 20),
    (8, 'Books of Moses', 1, 5),
    (9, 'New Testament', 40, 66),
    (10, 'Gospels and Acts', 40, 44),
    (10, 'Letters and Revelation', 45, 66),
    (10, 'Psalms', 19, 19),
    (11, 'Old Testament', 1, 39),
    (12, 'Bible', 1, 66);
