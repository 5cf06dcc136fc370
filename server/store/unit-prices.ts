/*
 * Keeps one label region for the whole store as a named row of `store_settings`, which reads as
 * null until one has been chosen.
 */
import type { Database } from 'better-sqlite3';
import type { LabelRegion } from '../../contract/label-print';

/** Whose rules the prices follow that customers compare packs by. */

const setting = 'label_region';

/**
 * The type is only asserted: the stored text comes back without a check that it is a
 * `LabelRegion`.
 */
export const labelRegion = (db: Database): LabelRegion | null =>
  db.prepare<[string], LabelRegion>('SELECT value FROM store_settings WHERE name = ?').pluck().get(setting) ?? null;

export function chooseLabelRegion(db: Database, region: LabelRegion): void {
  // Replacing, so that a second choice takes the place of the first.
  db.prepare('INSERT OR REPLACE INTO store_settings (name, value) VALUES (?, ?)').run(setting, region);
}
