-- With the size, a space's files and their total size are counted in the index alone. Reading all rows of a large space
-- held up every window.
DROP INDEX project_files_newest;
CREATE INDEX project_files_newest ON project_files (project_id, modified_at, size);
