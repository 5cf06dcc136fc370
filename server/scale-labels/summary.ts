import type { Database } from 'better-sqlite3';
import type { ScaleTrackingSummary } from '../../contract/scale-labels';
import type { Instant } from '../../contract/values';
import { scaleSettings } from '../store/scale-labels/settings';
import { instantOf, storeDay } from '../store/store-time';
import { inState } from './label-states';

/** Each open page asks every five seconds: everything here is counted in an index. */
export function scaleLabelSummary(db: Database, now: number): ScaleTrackingSummary {
  const count = (from: string, ...values: number[]): number =>
    db
      .prepare<number[], number>(`SELECT count(*) FROM ${from}`)
      .pluck()
      .get(...values) ?? 0;
  return {
    total: count('scale_labels'),
    unsold: count(`scale_labels WHERE ${inState.unsold}`, now),
    today_sold: count(`scale_labels WHERE state = 'sold' AND sold_at >= ?`, instantOf(storeDay(now))),
    overdue: count(`scale_labels WHERE ${inState.overdue}`, now),
    voided: count(`scale_labels WHERE ${inState.voided}`),
    exceptions: count('scale_exceptions WHERE resolved_at IS NULL'),
    sources: sourcesOf(db),
  };
}

/** Up to when sales are known, in the shop's books and of its tills. Without matching, none of them says anything. */
function sourcesOf(db: Database): ScaleTrackingSummary['sources'] {
  const mode = scaleSettings(db)?.sync_mode ?? 'off';
  if (mode === 'off') return [];
  const booked = db.prepare<[], string | null>('SELECT max(sold_at) FROM sales').pluck().get();
  const sent = db.prepare<[], Instant>('SELECT created_at FROM till_receipts ORDER BY id DESC LIMIT 1').pluck().get();
  return [
    { source: 'pos', last_success: booked ? `${booked.replace(' ', 'T')}-03:00` : null, error: '' },
    { source: 'checkout', last_success: sent ?? null, error: '' },
  ];
}
