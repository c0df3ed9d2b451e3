-- The generation of thumbnails for which the file, at this size and modification time, could not be drawn, or null.
ALTER TABLE project_files ADD COLUMN unreadable_generation TEXT;
