/** People and devices of all stores: they sign in before anybody knows to which store they belong. */
export const teamTables = `
  -- Stores that look after their people here.
  CREATE TABLE teams (
    resource_id TEXT PRIMARY KEY REFERENCES resources (id) ON DELETE CASCADE,
    enabled_at INTEGER NOT NULL
  ) WITHOUT ROWID;

  CREATE TABLE people (
    id TEXT PRIMARY KEY,
    resource_id TEXT NOT NULL REFERENCES resources (id) ON DELETE CASCADE,
    object_type TEXT NOT NULL CHECK (object_type IN ('person', 'cashier_device')),
    display_name TEXT NOT NULL,
    device_name TEXT NOT NULL,
    job_key TEXT NOT NULL,
    status TEXT NOT NULL DEFAULT 'active',
    staff_number TEXT NOT NULL,
    -- Ten digits; null for devices of the shop's older program, which never sign in here.
    login_account TEXT UNIQUE,
    source_device_id TEXT,
    fields TEXT NOT NULL DEFAULT '{}',
    permissions TEXT NOT NULL DEFAULT '[]',
    -- Of a cashier device: when it may be used.
    policy TEXT,
    revision INTEGER NOT NULL DEFAULT 1,
    -- By which a creation that is sent again is known.
    request_id TEXT,
    request_hash TEXT,
    created_at INTEGER NOT NULL,
    -- What the person chose when the device was activated.
    password_hash TEXT,
    activated_at INTEGER,
    last_lan_seen_at INTEGER,
    UNIQUE (resource_id, request_id)
  );
  CREATE INDEX people_by_resource ON people (resource_id, created_at);

  -- The one device that a person works at. Its token is new with each sign-in there.
  CREATE TABLE staff_devices (
    person_id TEXT PRIMARY KEY REFERENCES people (id) ON DELETE CASCADE,
    device_key TEXT NOT NULL,
    device_name TEXT NOT NULL,
    device_info TEXT NOT NULL,
    token_hash TEXT NOT NULL UNIQUE,
    bound_at INTEGER NOT NULL
  ) WITHOUT ROWID;

  CREATE TABLE staff_codes (
    person_id TEXT NOT NULL REFERENCES people (id) ON DELETE CASCADE,
    purpose TEXT NOT NULL CHECK (purpose IN ('activation', 'reset')),
    request_id TEXT NOT NULL,
    code_hash TEXT NOT NULL,
    state TEXT NOT NULL DEFAULT 'issued',
    expires_at INTEGER NOT NULL,
    PRIMARY KEY (person_id, purpose, request_id)
  ) WITHOUT ROWID;

  CREATE TABLE staff_sessions (
    token_hash TEXT PRIMARY KEY,
    person_id TEXT NOT NULL REFERENCES people (id) ON DELETE CASCADE,
    created_at INTEGER NOT NULL,
    last_used_at INTEGER NOT NULL,
    expires_at INTEGER NOT NULL
  ) WITHOUT ROWID;

  -- Who worked with the shop's older program and hasn't got a number here yet.
  CREATE TABLE legacy_people (
    id TEXT PRIMARY KEY,
    resource_id TEXT NOT NULL REFERENCES resources (id) ON DELETE CASCADE,
    -- The person that was made of her.
    operator_id TEXT REFERENCES people (id),
    display_name TEXT NOT NULL,
    legacy_name TEXT NOT NULL,
    number TEXT NOT NULL,
    job_key TEXT NOT NULL DEFAULT '',
    status TEXT NOT NULL DEFAULT 'active'
  );
  CREATE INDEX legacy_people_by_resource ON legacy_people (resource_id);

  CREATE TABLE registers (
    id TEXT PRIMARY KEY,
    resource_id TEXT NOT NULL REFERENCES resources (id) ON DELETE CASCADE,
    number TEXT NOT NULL,
    display_name TEXT NOT NULL,
    device_id TEXT UNIQUE REFERENCES people (id),
    created_at INTEGER NOT NULL
  );

  CREATE TABLE payment_terminals (
    person_id TEXT PRIMARY KEY REFERENCES people (id) ON DELETE CASCADE,
    serial TEXT NOT NULL DEFAULT '',
    model TEXT NOT NULL DEFAULT '',
    revision INTEGER NOT NULL DEFAULT 1
  ) WITHOUT ROWID;
`;
