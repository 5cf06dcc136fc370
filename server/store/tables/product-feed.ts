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

/**
 * Tills on phones sell from the device's copy, so each product is sent again with its offers. Those on whole purchases
 * are asked for at the end of every copying: one product, whichever, makes the devices come for them.
 */
export const offersInFeed = `
  ${followOffers('INSERT', 'new')}
  ${followOffers('UPDATE', 'old', 'new')}
  ${followOffers('DELETE', 'old')}
  -- Copies made before have no offers yet, and are only completed when there is something to copy.
  UPDATE promotion_rules SET revision = revision;
  UPDATE products SET barcode = barcode WHERE promotion_price > 0 OR gid = (SELECT min(gid) FROM products);
`;

/** A shop that is taken over from a file may have terms that can't be read: it is refused once all of it is here. */
function followOffers(event: string, ...rows: ('old' | 'new')[]): string {
  const sendAgain = rows.map(
    (rule) => `
    UPDATE products SET barcode = barcode WHERE barcode IN (
      SELECT ${rule}.barcode UNION ALL
      SELECT iif(key = 'type', (SELECT min(barcode) FROM products), atom)
      FROM json_tree(iif(json_valid(${rule}.terms), ${rule}.terms, '{}'))
      WHERE key IN ('barcode', 'related_barcode') OR (key = 'type' AND atom = 'order_total')
    );`,
  );
  return `CREATE TRIGGER offer_${event.toLowerCase()} AFTER ${event} ON promotion_rules BEGIN${sendAgain.join('')}
  END;`;
}
