-- A user book that follows the calendar: a topic for each month, a subtopic for each day of a leap year.

create temp table MONTHS (N integer primary key, NAME text, DAYS integer);
insert into MONTHS (NAME, DAYS) values
    ('January', 31), ('February', 29), ('March', 31), ('April', 30), ('May', 31), ('June', 30), ('July', 31),
    ('August', 31), ('September', 30), ('October', 31), ('November', 30), ('December', 31);

insert into TOPICS (PKID, CAPTION) select 0x20000000 + N, NAME from MONTHS;
insert into DSYNC (SECTIONID, SYNCDATE) select 0x20000000 + N, N * 256 + 1 from MONTHS;

create temp table DAYS (PKID integer primary key, MONTH integer, DAY integer);
insert into DAYS
    with recursive NUMBERS (N) as (select 1 union all select N + 1 from NUMBERS where N < 31)
    select 0x10000000 + row_number() over (order by MONTHS.N, NUMBERS.N), MONTHS.N, NUMBERS.N
    from MONTHS join NUMBERS on NUMBERS.N <= DAYS;

insert into SUBTOPICS (PKID, TOPICID, CAPTION, SUBTOPICINDEX)
    select PKID, 0x20000000 + MONTH, NAME || ' ' || DAY, PKID from DAYS join MONTHS on MONTH = N;
insert into DSYNC (SECTIONID, SYNCDATE) select PKID, MONTH * 256 + DAY from DAYS;

drop table DAYS;
drop table MONTHS;
