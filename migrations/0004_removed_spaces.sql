-- 1 for a space that was removed for good: what remains of it is on its way out.
ALTER TABLE projects ADD COLUMN is_purged INTEGER NOT NULL DEFAULT 0;
