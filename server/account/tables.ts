/** What the devices at which an account has signed in say of themselves, and the pictures that people have chosen. */
export const accountTables = `
  ALTER TABLE known_devices ADD COLUMN device_name TEXT NOT NULL DEFAULT '';
  ALTER TABLE known_devices ADD COLUMN device_info TEXT NOT NULL DEFAULT '';
  ALTER TABLE known_devices ADD COLUMN client_platform TEXT NOT NULL DEFAULT '';
  ALTER TABLE known_devices ADD COLUMN client_version TEXT NOT NULL DEFAULT '';
  ALTER TABLE known_devices ADD COLUMN address TEXT NOT NULL DEFAULT '';
  ALTER TABLE known_devices ADD COLUMN first_signed_in_at INTEGER NOT NULL DEFAULT 0;
  ALTER TABLE known_devices ADD COLUMN last_signed_in_at INTEGER NOT NULL DEFAULT 0;
  ALTER TABLE known_devices ADD COLUMN disabled INTEGER NOT NULL DEFAULT 0;
  UPDATE known_devices SET (device_name, device_info, client_platform, client_version, address, first_signed_in_at, last_signed_in_at) =
    (SELECT device_name, device_info, client_platform, client_version, address, created_at, created_at FROM sign_ins
     WHERE sign_ins.account_id = known_devices.account_id AND sign_ins.device_key = known_devices.device_key
     ORDER BY created_at DESC LIMIT 1)
  WHERE EXISTS (SELECT 1 FROM sign_ins
     WHERE sign_ins.account_id = known_devices.account_id AND sign_ins.device_key = known_devices.device_key);

  -- Either a picture of their own or one of ours.
  CREATE TABLE avatars (
    account_id TEXT PRIMARY KEY REFERENCES accounts (id) ON DELETE CASCADE,
    default_id TEXT,
    picture BLOB,
    changed_at INTEGER NOT NULL
  );
`;
