-- Bibles count some verses differently: the translation whose verses the passages of a search are. It is empty where all
-- count them alike, and where the program didn't note it yet.

alter table PARAM add column NUMBERING text not null default '';
