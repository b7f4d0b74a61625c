-- A user book in the manner of a dictionary: a topic for each letter.

insert into TOPICS (PKID, CAPTION) values
    (0x20000000, 'A'), (0x20000001, 'B'), (0x20000002, 'C'), (0x20000003, 'D'), (0x20000004, 'E'),
    (0x20000005, 'F'), (0x20000006, 'G'), (0x20000007, 'H'), (0x20000008, 'I'), (0x20000009, 'J'),
    (0x2000000A, 'K'), (0x2000000B, 'L'), (0x2000000C, 'M'), (0x2000000D, 'N'), (0x2000000E, 'O'),
    (0x2000000F, 'P'), (0x20000010, 'Q'), (0x20000011, 'R'), (0x20000012, 'S'), (0x20000013, 'T'),
    (0x20000014, 'U'), (0x20000015, 'V'), (0x20000016, 'W'), (0x20000017, 'X'), (0x20000018, 'Y'),
    (0x20000019, 'Z');

-- The user's own subtopics are numbered from here on.
insert into SUBTOPICS (PKID, TOPICID, CAPTION, SUBTOPICINDEX) values
    (0x10000000, 0, 'Do not delete or change me, please!!!', '268435456');
