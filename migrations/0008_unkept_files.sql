-- The files that the state could not keep, as a JSON list of paths. Null for states of earlier builds: these name files as
-- well that were lost before.
ALTER TABLE project_versions ADD COLUMN unkept_paths TEXT;
