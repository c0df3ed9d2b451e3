-- When the disk made the file, in milliseconds: no other file has both this and its number. Null where the disk keeps no
-- such time, or only a rough one.
ALTER TABLE project_files ADD COLUMN born_at REAL;
CREATE INDEX project_files_identity ON project_files (project_id, disk_number);
-- What the index knew of a file that is gone: by this it is found again, wherever it comes back.
ALTER TABLE asset_sources ADD COLUMN file_id TEXT;
ALTER TABLE asset_sources ADD COLUMN disk_number TEXT;
ALTER TABLE asset_sources ADD COLUMN born_at REAL;
CREATE TRIGGER project_files_lost BEFORE DELETE ON project_files
WHEN (SELECT is_purged FROM projects WHERE id = OLD.project_id) = 0 BEGIN
  UPDATE asset_sources SET file_id = OLD.id, disk_number = OLD.disk_number, born_at = OLD.born_at
  WHERE project_id = OLD.project_id AND relative_path = OLD.relative_path AND state = 'present';
END;
