CREATE TABLE projects (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  source_directory TEXT NOT NULL,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  deleted_at TEXT,
  file_index_revision INTEGER NOT NULL DEFAULT 0
) STRICT;

CREATE TABLE project_canvases (
  project_id TEXT PRIMARY KEY REFERENCES projects (id) ON DELETE CASCADE,
  payload TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;

CREATE TABLE project_files (
  id TEXT PRIMARY KEY,
  project_id TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
  relative_path TEXT NOT NULL,
  name TEXT NOT NULL,
  extension TEXT NOT NULL,
  size INTEGER NOT NULL,
  created_at TEXT NOT NULL,
  modified_at TEXT NOT NULL,
  -- Hash and pixel size describe the file at this size and modification time, or are null.
  content_hash TEXT,
  width INTEGER,
  height INTEGER,
  -- The scan, import or restored version that last changed the row.
  scan_token TEXT NOT NULL,
  indexed_at TEXT NOT NULL,
  UNIQUE (project_id, relative_path)
) STRICT;
CREATE INDEX project_files_newest ON project_files (project_id, modified_at);
CREATE INDEX project_files_content ON project_files (content_hash);

CREATE TABLE content_blobs (
  hash TEXT PRIMARY KEY,
  size INTEGER NOT NULL,
  mime_type TEXT NOT NULL,
  storage_path TEXT NOT NULL,
  integrity_state TEXT NOT NULL,
  created_at TEXT NOT NULL,
  last_verified_at TEXT NOT NULL
) STRICT;

CREATE TABLE assets (
  id TEXT PRIMARY KEY,
  project_id TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
  title TEXT NOT NULL,
  kind TEXT NOT NULL,
  status TEXT NOT NULL CHECK (status IN ('draft', 'review', 'approved', 'archived')),
  -- No foreign keys: an asset is written before its first version, and each removal would search the other table.
  working_version_id TEXT NOT NULL,
  confirmed_version_id TEXT NOT NULL,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  deleted_at TEXT
) STRICT;
CREATE INDEX assets_project ON assets (project_id);

CREATE TABLE asset_sources (
  id TEXT PRIMARY KEY,
  asset_id TEXT NOT NULL UNIQUE REFERENCES assets (id) ON DELETE CASCADE,
  project_id TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
  relative_path TEXT NOT NULL,
  -- Not unique: a missing source keeps its path, and another file can take it.
  normalized_path TEXT NOT NULL,
  size INTEGER NOT NULL,
  modified_at TEXT NOT NULL,
  content_hash TEXT NOT NULL,
  state TEXT NOT NULL CHECK (state IN ('present', 'missing')),
  last_seen_at TEXT NOT NULL
) STRICT;
CREATE INDEX asset_sources_lookup ON asset_sources (project_id, normalized_path);
CREATE INDEX asset_sources_page ON asset_sources (project_id, relative_path, id, state);
CREATE INDEX asset_sources_content ON asset_sources (content_hash, project_id);

CREATE TABLE asset_versions (
  id TEXT PRIMARY KEY,
  asset_id TEXT NOT NULL REFERENCES assets (id) ON DELETE CASCADE,
  ordinal INTEGER NOT NULL,
  blob_hash TEXT NOT NULL REFERENCES content_blobs (hash),
  source_relative_path TEXT NOT NULL,
  origin TEXT NOT NULL CHECK (origin IN ('import', 'watcher', 'manual')),
  state TEXT NOT NULL CHECK (state IN ('pending', 'confirmed', 'rejected')),
  note TEXT,
  detected_at TEXT NOT NULL,
  created_at TEXT NOT NULL,
  confirmed_at TEXT,
  UNIQUE (asset_id, ordinal)
) STRICT;
CREATE INDEX asset_versions_content ON asset_versions (blob_hash);

CREATE TABLE change_candidates (
  id TEXT PRIMARY KEY,
  project_id TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
  asset_id TEXT NOT NULL REFERENCES assets (id) ON DELETE CASCADE,
  asset_version_id TEXT,
  kind TEXT NOT NULL CHECK (kind IN ('modified', 'missing')),
  state TEXT NOT NULL CHECK (state IN ('pending', 'confirmed', 'rejected')),
  confidence REAL NOT NULL,
  evidence TEXT NOT NULL,
  detected_at TEXT NOT NULL,
  resolved_at TEXT
) STRICT;
CREATE INDEX change_candidates_asset ON change_candidates (asset_id, kind, state);

CREATE TABLE project_versions (
  id TEXT PRIMARY KEY,
  project_id TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
  ordinal INTEGER NOT NULL,
  name TEXT NOT NULL,
  kind TEXT NOT NULL CHECK (kind IN ('manual', 'auto', 'restore')),
  payload TEXT NOT NULL,
  asset_version_map TEXT NOT NULL,
  image_count INTEGER NOT NULL,
  group_count INTEGER NOT NULL,
  asset_count INTEGER NOT NULL,
  restored_from_version_id TEXT,
  created_at TEXT NOT NULL,
  UNIQUE (project_id, ordinal)
) STRICT;

-- The revision of a space moves whenever its list of files or sources gains, loses or re-paths an entry.
-- Whoever reads such a list page by page notices by it that the list has changed.
CREATE TRIGGER project_files_added AFTER INSERT ON project_files BEGIN
  UPDATE projects SET file_index_revision = file_index_revision + 1 WHERE id = NEW.project_id;
END;
CREATE TRIGGER project_files_removed AFTER DELETE ON project_files BEGIN
  UPDATE projects SET file_index_revision = file_index_revision + 1 WHERE id = OLD.project_id;
END;
CREATE TRIGGER project_files_moved AFTER UPDATE OF relative_path ON project_files
WHEN NEW.relative_path <> OLD.relative_path BEGIN
  UPDATE projects SET file_index_revision = file_index_revision + 1 WHERE id = NEW.project_id;
END;
CREATE TRIGGER asset_sources_added AFTER INSERT ON asset_sources BEGIN
  UPDATE projects SET file_index_revision = file_index_revision + 1 WHERE id = NEW.project_id;
END;
CREATE TRIGGER asset_sources_removed AFTER DELETE ON asset_sources BEGIN
  UPDATE projects SET file_index_revision = file_index_revision + 1 WHERE id = OLD.project_id;
END;
CREATE TRIGGER asset_sources_moved AFTER UPDATE OF relative_path ON asset_sources
WHEN NEW.relative_path <> OLD.relative_path BEGIN
  UPDATE projects SET file_index_revision = file_index_revision + 1 WHERE id = NEW.project_id;
END;
