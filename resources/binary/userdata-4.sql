-- A new printing of a book may number its sections otherwise. So notes, bookmarks and highlights also know what their
-- section is about, as the address of a verse, a word or a day, and by it find their place again. It is empty until the
-- program has looked into the book. What stands at a place that the present printing lacks has the SECTIONKEY -1.

alter table NOTES add column SUBJECT text not null default '';
alter table BOOKMARKS add column SUBJECT text not null default '';
