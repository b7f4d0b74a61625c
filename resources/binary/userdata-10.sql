-- Notes, bookmarks and highlights know in which printing of their book they were made, and where. What stood where in each of
-- these printings is kept, too. So they are found in every other one, whatever numbers and titles that gives, and are where
-- they were when theirs comes back.

alter table NOTES drop column FIRSTWORDS;
alter table BOOKMARKS drop column FIRSTWORDS;

alter table NOTES add column MADEIN text not null default '';
alter table NOTES add column MADEKEY integer not null default -1;
alter table BOOKMARKS add column MADEIN text not null default '';
alter table BOOKMARKS add column MADEKEY integer not null default -1;
alter table BOOKMARKS add column MADEWORD integer not null default -1;
update NOTES set MADEIN = PRINTING, MADEKEY = SECTIONKEY where SECTIONKEY >= 0;
update BOOKMARKS set MADEIN = PRINTING, MADEKEY = SECTIONKEY, MADEWORD = ifnull(POSITION, MSTART) where SECTIONKEY >= 0;

create table OUTLINES (
    PKID integer primary key,
    BOOKID integer not null,
    PRINTING text not null,
    OUTLINE blob not null,                  -- as lm::Outline packs it
    unique (BOOKID, PRINTING)
);
