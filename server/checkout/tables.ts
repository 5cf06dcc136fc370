/** Whatever ends a grant, or takes the role from its account, passes here. */
const noteEnd = `
    INSERT INTO ended_tills
    VALUES (old.resource_id, old.account_id, iif(old.any_device, '', old.device_id), round(unixepoch('subsec') * 1000))
    ON CONFLICT DO UPDATE SET ended_at = excluded.ended_at;`;

/**
 * Both triggers ask for a grant that was active and had a staff role, so deleting a grant that had
 * already ended leaves the earlier time as it was. The time is in milliseconds: 12.345 seconds
 * become 12345. A second end under the same three keys moves ended_at forward instead of failing.
 */
export const endedTillTables = `
  -- Until when an account sold at a device; an empty device stands for all of them.
  CREATE TABLE ended_tills (
    resource_id TEXT NOT NULL REFERENCES resources (id) ON DELETE CASCADE,
    account_id TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    device_id TEXT NOT NULL,
    ended_at INTEGER NOT NULL,
    PRIMARY KEY (resource_id, account_id, device_id)
  ) WITHOUT ROWID;
  CREATE TRIGGER till_changed AFTER UPDATE OF status, staff_role ON grants
  WHEN old.status = 'active' AND old.staff_role IS NOT NULL AND (new.status <> 'active' OR new.staff_role IS NULL) BEGIN
    ${noteEnd}
  END;
  CREATE TRIGGER till_removed AFTER DELETE ON grants WHEN old.status = 'active' AND old.staff_role IS NOT NULL BEGIN
    ${noteEnd}
  END;
`;
