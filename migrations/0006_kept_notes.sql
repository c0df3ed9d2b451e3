-- People's last note on each file. Pages read it from their own storage, which may lose what it was given last.
CREATE TABLE kept_notes (
  project_id TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
  asset_id TEXT NOT NULL,
  note TEXT NOT NULL,
  saved_at INTEGER NOT NULL,
  PRIMARY KEY (project_id, asset_id)
) STRICT;
CREATE INDEX kept_notes_newest ON kept_notes (saved_at);
