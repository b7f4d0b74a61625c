-- Run once in every user book, also in those of older programs.

-- They left the words and passages of deleted sections behind, and gave the numbers of these sections to new ones.
create temp view ITEMS as
    select PKID from SECTIONS union all select PKID from SUBTOPICS union all select PKID from TOPICS;
delete from SEARCHTABLE where SECTIONID not in (select PKID from ITEMS);
delete from WSYNC where SECTIONID not in (select PKID from ITEMS);
delete from VSYNC where SECTIONID not in (select PKID from ITEMS);
drop view ITEMS;

create index SEARCHTABLE_WORD on SEARCHTABLE (WORDID);
create index SEARCHTABLE_SECTION on SEARCHTABLE (SECTIONID);
create index SECTIONPARENTS_PARENT on SECTIONPARENTS (PARENTID);
create index SUBTOPICS_TOPIC on SUBTOPICS (TOPICID);
create index VSYNC_BCV on VSYNC (BCV);
