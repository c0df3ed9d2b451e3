-- 1 for a space whose folder was itself where a disk is mounted: without the disk, the folder is there but empty.
ALTER TABLE projects ADD COLUMN is_mount_point INTEGER NOT NULL DEFAULT 0;
-- By this number the disk knows the file, whatever its name; null until a scan has ended.
ALTER TABLE project_files ADD COLUMN disk_number TEXT;
