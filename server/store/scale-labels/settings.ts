import type { Database } from 'better-sqlite3';
import type { ScaleLabelRight, ScaleLabelRule, ScaleSyncMode } from '../../../contract/scale-labels';
import { readLabel } from './label-rule';

interface NumberedRule {
  rule: ScaleLabelRule;
  /** Each label keeps that of the rule by which it was read. */
  rule_version: number;
}

/** Of a shop that follows the labels of its scale. */
export interface ScaleSettings extends NumberedRule {
  /** Those before the present one, the newest first, with the moment at which each ended. Absent while there is none. */
  earlier_rules?: readonly (NumberedRule & { ended_at: number })[];
  sync_mode: ScaleSyncMode;
  /** By user number. */
  grants: Record<string, ScaleLabelRight[]>;
  /** The account and device that set it up: they may not have heard that it went well. */
  set_up_by: string;
}

const settingsName = 'scale_labels';

/** Undefined until the shop has set it up. */
export function scaleSettings(db: Database): ScaleSettings | undefined {
  const stored = db
    .prepare<[string], string>('SELECT value FROM store_settings WHERE name = ?')
    .pluck()
    .get(settingsName);
  return stored === undefined ? undefined : JSON.parse(stored);
}

export function saveScaleSettings(db: Database, settings: ScaleSettings): void {
  db.prepare('INSERT OR REPLACE INTO store_settings (name, value) VALUES (?, ?)').run(
    settingsName,
    JSON.stringify(settings),
  );
}

/**
 * The settings with the rule by which a label is to be read that may have waited on its device: the one that held when its
 * batch was begun, else the newest that fits. What fits none is left to the present rule, which says why.
 */
export function settingsForLabel(settings: ScaleSettings, barcode: string, batchBegan: number): ScaleSettings {
  const { earlier_rules = [] } = settings;
  const then = earlier_rules.findLast(({ ended_at }) => ended_at > batchBegan) ?? settings;
  const fitting = [then, settings, ...earlier_rules].find(({ rule }) => readLabel(rule, barcode)) ?? settings;
  return { ...settings, rule: fitting.rule, rule_version: fitting.rule_version };
}
