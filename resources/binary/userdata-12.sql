-- Each file whose notes were imported, and when somebody there had last written one. What was written until then has come.
-- Where it is missing since, the reader has deleted it.

create table TAKEN (
    SOURCE text not null unique,            -- its path
    LASTWRITTEN text not null
);
