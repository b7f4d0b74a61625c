-- What the user makes with the program: "userdata.db3". Nothing in here can be had again from anywhere else.
--
-- Texts are UTF-8. Times are UTC, such as 2026-01-31T09:30:00Z; days are such as 2026-01-31.
-- BOOKID is the book's id in the catalogue, SECTIONKEY the book's own key of a section.
-- A later version of the program adds a script of its own that changes these tables; this one then stays as it is.


-- Notes on sections of books. Ids are never given again: links and kept searches hold them.

create table NOTES (
    PKID integer primary key autoincrement,
    BOOKID integer not null,
    SECTIONKEY integer not null,
    POSITION integer not null,              -- word of the page that the note is about; -1 for the section
    NAME text not null,
    TEXT text not null,                     -- HTML
    CREATED text not null,
    CHANGED text not null
);
create index NOTES_PLACE on NOTES (BOOKID, SECTIONKEY);

-- Every word of every note, so that a search need not read them.
create table NOTESWORDSEARCH (
    NOTEID integer not null references NOTES on delete cascade,
    POSITION integer not null,              -- number of the word in the note, from 0
    WORD text not null,
    WORDLOWER text not null,
    primary key (NOTEID, POSITION)
) without rowid;
create index NOTESWORDSEARCH_WORD on NOTESWORDSEARCH (WORD);
create index NOTESWORDSEARCH_WORDLOWER on NOTESWORDSEARCH (WORDLOWER);


-- Bookmarks stand at a word, highlights cover the words from MSTART to MEND.

create table CATEGORIES (
    PKID integer primary key autoincrement,
    NAME text not null
);
insert into CATEGORIES (NAME) values ('Default');

create table BOOKMARKS (
    PKID integer primary key autoincrement,
    BOOKID integer not null,
    SECTIONKEY integer not null,
    POSITION integer,
    MSTART integer,
    MEND integer,
    WORDCOUNTER integer not null,           -- the way of counting words that these three numbers come from
    COLOR integer not null,                 -- 0x00BBGGRR
    CATEGORY integer references CATEGORIES on delete set null,
    NAME text not null,
    MTEXT text not null,                    -- the words marked, or what the user wrote about the bookmark
    CREATED text not null,
    check (POSITION is not null and MSTART is null and MEND is null or POSITION is null and MSTART <= MEND)
);
create index BOOKMARKS_PLACE on BOOKMARKS (BOOKID, SECTIONKEY);
create index BOOKMARKS_CATEGORY on BOOKMARKS (CATEGORY);


-- Reading plans. Each day has a reading from every segment. Books are numbered from 1, Genesis, to 66, Revelation.

create table DURATION (
    PKID integer primary key,
    DAYS integer not null,
    DESCRIPTION text not null
);
create table PLAN (
    PKID integer primary key autoincrement,
    DURATIONID integer not null references DURATION,
    NAME text not null,
    ISSYSTEM integer not null,              -- came with the program
    STARTDATE text,                         -- null until the plan is first opened
    SOURCEBOOK integer not null default 0   -- the Bible to read it in; 0 is the default one
);
create index PLAN_DURATIONID on PLAN (DURATIONID);
create table SEGMENT (
    PKID integer primary key autoincrement,
    PLANID integer not null references PLAN on delete cascade,
    NAME text not null,
    FIRSTBOOK integer not null,
    LASTBOOK integer not null
);
create index SEGMENT_PLANID on SEGMENT (PLANID);

-- The readings of a plan, worked out when it is first opened. From then on they stay, whatever the program learns.
create table SCHEDULE_ITEM (
    PKID integer primary key autoincrement,
    PLANID integer not null references PLAN on delete cascade,
    SEGMENTID integer not null references SEGMENT on delete cascade,
    DAY integer not null,                   -- 0 is the plan's STARTDATE
    PARTOFTHEDAY integer not null,          -- 1 in the morning, 2 in the evening, 0 at any time
    TRANSLATION text not null,              -- whose numbering the verses follow
    B1 integer not null, C1 integer not null, V1 integer not null,
    B2 integer not null, C2 integer not null, V2 integer not null,
    READ integer not null default 0         -- of a whole day: 2 when only its morning was read, 3 only the evening
);
create index SCHEDULE_ITEM_PLANID on SCHEDULE_ITEM (PLANID, DAY);
create index SCHEDULE_ITEM_SEGMENTID on SCHEDULE_ITEM (SEGMENTID);

insert into DURATION (PKID, DAYS, DESCRIPTION) values
    (1, 365, '1 Year Reading Plans'),
    (2, 90, '3 Months Reading Plans');
insert into PLAN (PKID, DURATIONID, NAME, ISSYSTEM) values
    (1, 1, 'The Whole Bible in a Year', 1),
    (2, 1, 'The Old and the New Testament Side by Side in a Year', 1),
    (3, 2, 'The New Testament in 90 Days', 1);
insert into SEGMENT (PLANID, NAME, FIRSTBOOK, LASTBOOK) values
    (1, 'Bible', 1, 66),
    (2, 'Old Testament', 1, 39),
    (2, 'New Testament', 40, 66),
    (3, 'New Testament', 40, 66);


-- Feeds and their items.

create table RSSCHANNEL (
    PKID integer primary key autoincrement,
    URL text not null unique,
    TITLE text not null,
    LINK text not null,
    REFRESHED text not null                 -- when the feed was last read
);
create table RSSITEM (
    PKID integer primary key autoincrement,
    CHANNELID integer not null references RSSCHANNEL on delete cascade,
    GUID text not null,                     -- by which the feed tells its items apart
    TITLE text not null,
    LINK text not null,
    DESCRIPTION text not null,              -- HTML as the feed has it
    ENCLOSUREURL text not null,
    PUBDATE text not null,                  -- as the feed writes it
    LISTED text not null,                   -- when the feed was last seen to have the item
    READ integer not null default 0,
    REMOVED integer not null default 0,     -- by the user; kept so that it doesn't come back
    unique (CHANNELID, GUID)
);
