/*
 * Renders single rules through `rowMarkup` and looks for the words a reader would see. Badge,
 * period and fallback name are checked by the table of cases, the reason for a locked activity by
 * the second test. Markup is stripped first, so tags and classes can change without breaking these
 * cases.
 */
import { expect, test } from 'vitest';
import type { PromotionRule } from '../../../contract/promotions';
import { rowMarkup } from './row';

const rule: PromotionRule = {
  id: '"><b>',
  revision: 1,
  editable: true,
  type: 'order_total',
  name: '',
  starts_on: null,
  ends_on: null,
  weekdays: [0, 1, 2, 3, 4, 5, 6],
};

function row(changes: Partial<PromotionRule>, blocked = ''): string {
  const changed = { ...rule, ...changes };
  // The rule is its own only member, so it is drawn as a single activity, not as a group. Dropping
  // the word joiners lets the expected texts be typed plainly.
  return rowMarkup({ rule: changed, members: [changed] }, { today: '2026-03-05', blocked, blockedBy: 'access' })
    .text.replaceAll(/<[^>]*>|\s+/g, ' ')
    .replaceAll('\u2060', '');
}

test.each<[Partial<PromotionRule>, string]>([
  [{ ends_on: '2026-03-04' }, '已结束'],
  [{ ends_on: '2026-03-05' }, '今天结束'],
  [{ ends_at: '2026-03-06T23:59:59' }, '剩 1 天'],
  [{ starts_on: '2026-03-07', ends_on: '2026-03-09' }, '2 天后开始'],
  [{ starts_on: '2026-03-01', weekdays: [4, 0] }, '只限周四、日'],
  [{ schedule: [{ weekday: 1, starts_at: '19:00:00', ends_at: '21:30:00' }] }, '只限周一 19:00–21:30'],
  [
    { schedule: [{ weekday: 1, starts_at: '08:00', ends_at: '23:59:59' }, { weekday: 2 }] },
    '只限周一 08:00–24:00；周二 全天',
  ],
  [{}, '未命名活动'],
])('%o says %s', (changes, text) => {
  expect(row(changes)).toContain(text);
});

test('an activity can be changed unless it or the whole page forbids it', () => {
  const keys = (changes: Partial<PromotionRule>, blocked?: string) =>
    row(changes, blocked).includes('只能在那里修改') ? 'own reason' : 'none';
  // In the third case the page's reason replaces the rule's own.
  expect([keys({}), keys({ editable: false }), keys({ editable: false }, '正在核对')]).toEqual([
    'none',
    'own reason',
    'none',
  ]);
});
