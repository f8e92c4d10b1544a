-- How many reads of a document have begun since one ended in order. An application that dies leaves them here.

ALTER TABLE document ADD COLUMN reads_begun INTEGER NOT NULL DEFAULT 0;
