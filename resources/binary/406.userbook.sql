-- The tables of a book that the user writes: "KD4.udf". Other programs read them, so they stay as they are.
--
-- The tree: TOPICS hold SUBTOPICS and SECTIONS, SUBTOPICS hold SECTIONS. One numbering serves all three: sections count
-- from 1, subtopics from 0x10000000, topics from 0x20000000; 0 is the book. A section's parent stands in
-- SECTIONPARENTS; PARENTTYPE is 0 for a topic, 1 for a subtopic, 2 for the book.
-- The file's user_version is the highest key that a deleted section had, its application_id that of a subtopic.

create table TOPICS (
    PKID INTEGER,
    CAPTION VARCHAR(50) DEFAULT NULL,
    PRIMARY KEY( PKID )
);
create table SUBTOPICS (
    PKID INTEGER,
    TOPICID INT NOT NULL,
    CAPTION VARCHAR(50) DEFAULT NULL,
    SUBTOPICINDEX VARCHAR(50) DEFAULT NULL,     -- a number as text that nobody reads
    PRIMARY KEY( PKID )
);
create table SECTIONS (
    PKID INTEGER,
    CAPTION VARCHAR(256) DEFAULT NULL,
    CREATETIONDATE DATE NOT NULL DEFAULT CURRENT_DATE,
    ISEMPTY INT,                                -- never written
    RAWDATA TEXT,                               -- HTML: a blob of UTF-16 with a zero at its end
    PRIMARY KEY( PKID )
);
create table SECTIONPARENTS (
    PKID INTEGER,                               -- of the section
    PARENTID INT DEFAULT NULL,
    PARENTTYPE INT,
    PRIMARY KEY( PKID )
);

create trigger DELETETOPIC_TRIGGER1 before delete on TOPICS for each row begin
    delete from SUBTOPICS where TOPICID = old.PKID;
    delete from SECTIONPARENTS where PARENTID = old.PKID;
    delete from SECTIONS where PKID = old.PKID;
end;
create trigger DELETESUBTOPIC_TRIGGER1 before delete on SUBTOPICS for each row begin
    delete from SECTIONPARENTS where PARENTID = old.PKID;
    delete from SECTIONS where PKID = old.PKID;
end;
create trigger DELETESECTIONPARENT_TRIGGER1 before delete on SECTIONPARENTS for each row begin
    delete from SECTIONS where PKID = old.PKID;
end;

-- Every word of every section, so that a search need not read them.

create table WORDLIST (
    PKID INTEGER,
    WORD VARCHAR(256) NOT NULL,                 -- in small letters
    PRIMARY KEY( PKID ),
    UNIQUE (WORD) ON CONFLICT IGNORE
);
create table SEARCHTABLE (
    PKID INTEGER,
    WORDID INT NOT NULL,
    SECTIONID INT NOT NULL,
    POSITION INT NOT NULL,                      -- number of the word in the section, from 0
    PRIMARY KEY( PKID )
);

-- What a topic, subtopic or section is about: a word, a verse or a day.

create table WSYNC (
    SECTIONID INTEGER,
    WORD VARCHAR(256),
    PRIMARY KEY(SECTIONID),
    UNIQUE (WORD) ON CONFLICT IGNORE
);
create table VSYNC (
    BCV INTEGER,                                -- book + chapter * 2^8 + verse * 2^16
    SECTIONID INTEGER,
    PRIMARY KEY(SECTIONID)
);
create table DSYNC (
    SYNCDATE INTEGER,                           -- month * 256 + day
    SECTIONID INTEGER,
    PRIMARY KEY(SECTIONID)
);
