-- Searches: what was asked for, and what was found where the user keeps it.

create table PARAM (
    PKID integer primary key,
    ID integer not null unique,             -- when the request was made, in seconds since 1970
    LASTTIME integer not null,              -- when it ran last
    SAVETYPE integer not null,              -- who asked
    SEARCHSTR text not null,
    SEARCHTYPE integer not null,
    CASESENS integer not null,
    WORDFORMS integer not null,
    SYNONYMS integer not null,
    DIACRITIC integer not null,
    LEMMA integer not null,
    JESUSWORDS integer not null,
    RANGE text not null,
    PROXIMITY integer not null
);
-- The books to search, and the Bibles that show the references found.
create table PARAMBOOK (
    PKID integer primary key,
    ID integer not null references PARAM (ID) on delete cascade,
    BOOKID integer not null
);
create index PARAMBOOK_ID on PARAMBOOK (ID);
create table PARAMBIBLE (
    PKID integer primary key,
    ID integer not null references PARAM (ID) on delete cascade,
    BIBLEID integer not null
);
create index PARAMBIBLE_ID on PARAMBIBLE (ID);

create table RESULT (
    PKID integer primary key,
    ID integer not null,                    -- when the search ran, in seconds since 1970; below 0 until it is saved
    PARAMID integer not null references PARAM (ID),
    BOOKID integer not null,                -- 0 for notes
    RESDATA blob not null,                  -- 32-bit numbers: the sections found, and the words in them
    unique (ID, BOOKID)
);
create index RESULT_PARAMID on RESULT (PARAMID);
