/**
 * Replaces the one-row table `product_feed_birth` with `chapters`, whose first row takes over its
 * position, so the copying must come before the drop.
 */
export const chapters = `
  -- A file that was put back from a copy looks like any other, so each opening begins a chapter (store/chapters.ts). Of the
  -- earlier ones it is written down how far they came.
  CREATE TABLE chapters (
    begins INTEGER PRIMARY KEY,
    last_product INTEGER,
    last_change INTEGER,
    last_sale INTEGER
  );
  INSERT INTO chapters (begins) SELECT position FROM product_feed_birth;
  DROP TABLE product_feed_birth;
`;
