-- A search may look only in what another one has found: the query of that one.

alter table PARAM add column WITHIN text not null default '';
