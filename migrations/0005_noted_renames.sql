-- Renames of people's files that are under way: what is left here when the library is opened was cut off.
CREATE TABLE noted_renames (
  id INTEGER PRIMARY KEY,
  source_path TEXT NOT NULL,
  target_path TEXT NOT NULL
);
