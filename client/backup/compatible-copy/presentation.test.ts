/*
 * Hands partial statuses to `presentation` and compares just the fields that a case names, since
 * `toMatchObject` ignores the others.
 */
import { expect, test } from 'vitest';
import type { CompatibleBackupStatus } from '../../../contract/backup';
import { presentation } from './presentation';

type Status = Partial<CompatibleBackupStatus>;
type View = Partial<ReturnType<typeof presentation>>;
const counts = { products: 5120 };

// The limits are traced here: a running copy with progress 150 stays at 99 even though `complete`
// is set, and -3 becomes 0. In the metadata phase 1.200 is counted against `phase_total`, 3.000;
// the `total` of 9.000 merely makes the bar determinate.
test.each<[string, Status, View]>([
  [
    'whole',
    { state: 'completed', complete: true, counts },
    { progress: 100, busy: false, detail: '5.120 种商品 · 资料齐全' },
  ],
  [
    'whole but for what could not be read',
    { state: 'completed', complete: true, counts, source_warning: 'x' },
    { detail: '5.120 种商品 · 有些资料没有读到' },
  ],
  [
    'said to be whole while it is made',
    { state: 'running', complete: true, progress: 150 },
    { progress: 99, busy: true },
  ],
  ['at its start', { state: 'running', progress: -3 }, { progress: 0, indeterminate: true }],
  [
    'past the products',
    { state: 'running', phase: 'metadata', products_completed: true, processed: 1200, phase_total: 3000, total: 9000 },
    { detail: '商品已就绪 · 分类和单位 · 1.200/3.000 条', indeterminate: false },
  ],
  ['failed', { state: 'failed', progress: 40 }, { retry: true, busy: false, progress: 40 }],
  ['not begun', { state: 'pending' }, { retry: true, busy: false }],
])('a copy that is %s', (_name, status, view) => {
  expect(presentation(status)).toMatchObject(view);
});
