-- A new printing of a book may leave out a section on which the reader has written, and a later one may have it again. So
-- notes, bookmarks and highlights know the last printing that had their place, and its key there. What stood where in each
-- of these printings is kept, too: so the place is found in the next one, whatever numbers and titles that gives.

alter table NOTES drop column FIRSTWORDS;
alter table BOOKMARKS drop column FIRSTWORDS;

alter table NOTES add column LASTPRINTING text not null default '';     -- empty while SECTIONKEY has the place
alter table NOTES add column LASTKEY integer not null default -1;
alter table BOOKMARKS add column LASTPRINTING text not null default '';
alter table BOOKMARKS add column LASTKEY integer not null default -1;

create table OUTLINES (
    PKID integer primary key,
    BOOKID integer not null,
    PRINTING text not null,
    OUTLINE blob not null,                  -- as lm::Outline packs it
    unique (BOOKID, PRINTING)
);
