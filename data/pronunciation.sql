-- Spoken words: each leads to a recording, which several words may share.
create table words(word text primary key, waveid integer not null); -- "Jerusalem": a capital first, small letters then
create table waves(id integer primary key, data blob not null); -- MP3
