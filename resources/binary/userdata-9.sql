-- A new printing may number its chapters otherwise, or have other titles. So notes, bookmarks and highlights also know the
-- first words of their section. They are empty until the program has looked into the book, and "-" where others are alike.

alter table NOTES add column FIRSTWORDS text not null default '';
alter table BOOKMARKS add column FIRSTWORDS text not null default '';
