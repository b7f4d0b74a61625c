-- A new printing may also have other words on a page. So marks know the printing in which they have their place, and
-- bookmarks and highlights the words there. Both are empty until the program has looked into the book. What a search has
-- found is true for one printing.

alter table NOTES add column PRINTING text not null default '';
alter table BOOKMARKS add column PRINTING text not null default '';
alter table BOOKMARKS add column AROUND text not null default '';
alter table RESULT add column PRINTING text not null default '';
