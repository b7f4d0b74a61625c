-- Run once in every user book, also in those of older programs.

-- They left the words and passages of deleted sections behind, and gave the numbers of these sections to new ones.
create temp view ITEMS as
    select PKID from SECTIONS union all select PKID from SUBTOPICS union all select PKID from TOPICS;
delete from SEARCHTABLE where SECTIONID not in (select PKID from ITEMS);
delete from WSYNC where SECTIONID not in (select PKID from ITEMS);
delete from VSYNC where SECTIONID not in (select PKID from ITEMS);
drop view ITEMS;

-- The name of the first one tells how words were cut when they were entered: at other names, all are entered anew.
drop index if exists SEARCHTABLE_WORD;
drop index if exists SEARCHTABLE_WORDID;
create index SEARCHTABLE_WHOLEWORD on SEARCHTABLE (WORDID);
create index if not exists SEARCHTABLE_SECTION on SEARCHTABLE (SECTIONID);
create index if not exists SECTIONPARENTS_PARENT on SECTIONPARENTS (PARENTID);
create index if not exists SUBTOPICS_TOPIC on SUBTOPICS (TOPICID);
create index if not exists VSYNC_BCV on VSYNC (BCV);
