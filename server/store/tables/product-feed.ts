export const productFeed = `
  -- What a device's copy of the catalogue has still to take over: one row a product, moved to the end by each change.
  CREATE TABLE product_feed (
    position INTEGER PRIMARY KEY AUTOINCREMENT,
    gid INTEGER NOT NULL UNIQUE,
    barcode TEXT NOT NULL,
    deleted INTEGER NOT NULL DEFAULT 0
  );
  -- Positions begin at the hour of the database's birth, so that a device never continues another database's copy here.
  CREATE TABLE product_feed_birth AS SELECT unixepoch() AS position;
  INSERT INTO sqlite_sequence (name, seq) SELECT 'product_feed', position FROM product_feed_birth;
  CREATE TRIGGER product_added AFTER INSERT ON products BEGIN
    INSERT OR REPLACE INTO product_feed (gid, barcode) VALUES (new.gid, new.barcode);
  END;
  CREATE TRIGGER product_changed AFTER UPDATE ON products BEGIN
    INSERT OR REPLACE INTO product_feed (gid, barcode) VALUES (new.gid, new.barcode);
  END;
  CREATE TRIGGER product_removed AFTER DELETE ON products BEGIN
    INSERT OR REPLACE INTO product_feed (gid, barcode, deleted) VALUES (old.gid, old.barcode, 1);
  END;
`;

/** Writers of links may say OR IGNORE, which would hold for an OR REPLACE in here too. */
export function followSupplierLinks(event: string): string {
  const gid = `${event === 'DELETE' ? 'old' : 'new'}.gid`;
  return `
  CREATE TRIGGER supplier_link_${event.toLowerCase()} AFTER ${event} ON product_suppliers BEGIN
    DELETE FROM product_feed WHERE gid = ${gid} AND NOT deleted;
    INSERT INTO product_feed (gid, barcode) SELECT gid, barcode FROM products WHERE gid = ${gid};
  END;`;
}

/** Numbers that a product may be without. No device has to take its copy of the products over anew for that. */
export function emptiable(...columns: string[]): string {
  const makeRoom = (name: string): string => `
  ALTER TABLE products RENAME COLUMN ${name} TO former_${name};
  ALTER TABLE products ADD COLUMN ${name} NUMERIC;`;
  return `
  DROP TRIGGER product_changed;
  ${columns.map(makeRoom).join('')}
  UPDATE products SET ${columns.map((name) => `${name} = former_${name}`).join(', ')};
  ${columns.map((name) => `ALTER TABLE products DROP COLUMN former_${name};`).join('\n  ')}
  CREATE TRIGGER product_changed AFTER UPDATE ON products BEGIN
    INSERT OR REPLACE INTO product_feed (gid, barcode) VALUES (new.gid, new.barcode);
  END;
  `;
}
