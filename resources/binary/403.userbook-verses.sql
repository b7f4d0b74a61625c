-- A user book that follows the Bible: a topic for each book, a subtopic for each of its chapters. Whoever makes it may say
-- in ASKED what books are called, and how many chapters they have in his Bible.

create temp table BOOKS (N integer primary key, NAME text, CHAPTERS integer);
insert into BOOKS (NAME, CHAPTERS) values
    ('Genesis', 50), ('Exodus', 40), ('Leviticus', 27), ('Numbers', 36), ('Deuteronomy', 34), ('Joshua', 24),
    ('Judges', 21), ('Ruth', 4), ('1 Samuel', 31), ('2 Samuel', 24), ('1 Kings', 22), ('2 Kings', 25),
    ('1 Chronicles', 29), ('2 Chronicles', 36), ('Ezra', 10), ('Nehemiah', 13), ('Esther', 10), ('Job', 42),
    ('Psalm', 150), ('Proverbs', 31), ('Ecclesiastes', 12), ('Song of Songs', 8), ('Isaiah', 66),
    ('Jeremiah', 52), ('Lamentations', 5), ('Ezekiel', 48), ('Daniel', 12), ('Hosea', 14), ('Joel', 3),
    ('Amos', 9), ('Obadiah', 1), ('Jonah', 4), ('Micah', 7), ('Nahum', 3), ('Habakkuk', 3), ('Zephaniah', 3),
    ('Haggai', 2), ('Zechariah', 14), ('Malachi', 4), ('Matthew', 28), ('Mark', 16), ('Luke', 24), ('John', 21),
    ('Acts', 28), ('Romans', 16), ('1 Corinthians', 16), ('2 Corinthians', 13), ('Galatians', 6),
    ('Ephesians', 6), ('Philippians', 4), ('Colossians', 4), ('1 Thessalonians', 5), ('2 Thessalonians', 3),
    ('1 Timothy', 6), ('2 Timothy', 4), ('Titus', 3), ('Philemon', 1), ('Hebrews', 13), ('James', 5),
    ('1 Peter', 5), ('2 Peter', 3), ('1 John', 5), ('2 John', 1), ('3 John', 1), ('Jude', 1),
    ('Revelation', 22);

create temp table if not exists ASKED (N integer primary key, NAME text, CHAPTERS integer);
update BOOKS set NAME = ASKED.NAME, CHAPTERS = ASKED.CHAPTERS from ASKED where ASKED.N = BOOKS.N;

insert into TOPICS (PKID, CAPTION) select 0x20000000 + N, NAME from BOOKS;
insert into VSYNC (SECTIONID, BCV) select 0x20000000 + N, N from BOOKS;

create temp table CHAPTERS (PKID integer primary key, BOOK integer, CHAPTER integer);
insert into CHAPTERS
    with recursive NUMBERS (N) as (select 1 union all select N + 1 from NUMBERS where N < 150)
    select 0x10000000 + row_number() over (order by BOOKS.N, NUMBERS.N), BOOKS.N, NUMBERS.N
    from BOOKS join NUMBERS on NUMBERS.N <= CHAPTERS;

insert into SUBTOPICS (PKID, TOPICID, CAPTION, SUBTOPICINDEX)
    select PKID, 0x20000000 + BOOK, NAME || ' ' || CHAPTER, PKID from CHAPTERS join BOOKS on BOOK = N;
insert into VSYNC (SECTIONID, BCV) select PKID, BOOK + CHAPTER * 256 from CHAPTERS;

drop table CHAPTERS;
drop table BOOKS;
drop table ASKED;
