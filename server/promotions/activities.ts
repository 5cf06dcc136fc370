import { randomUUID } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type { PromotionRule } from '../../contract/promotions';
import type { Day, Id } from '../../contract/values';
import { conflict, notFound } from '../requests/errors';
import type { Fields } from '../requests/input';
import {
  addPromotionRule,
  barcodesOf,
  changePromotionRule,
  deletePromotionRule,
  type PromotionTerms,
  promotionRules,
} from '../store/promotions';
import type { Activity, Member } from './activity-input';
import { requireFittingProducts, requireFreeName, requireFreeProducts } from './products';

/**
 * An activity is what the user made in one go. One by product has a rule for each product, joined by a group key; every
 * other is a single rule. Callers hold the transaction.
 */

export interface WrittenActivity {
  /** The one that was written to, or the first product's if it has gone. */
  rule: PromotionRule;
  /** Of all products that cost something else now. */
  barcodes: string[];
}

const changedElsewhere = '该活动已在其他设备修改，请关闭后重新打开。';

export function createActivity(db: Database, activity: Activity): WrittenActivity {
  requireFitting(db, activity, promotionRules(db));
  const group_key = activity.isByProduct ? randomUUID() : undefined;
  // The newest stand first, and so does the first product of an activity.
  const ids = activity.members
    .toReversed()
    .map((member) => addPromotionRule(db, member.barcode, termsOf(activity, member, { group_key })));
  return writtenActivity(db, ids.at(-1), []);
}

export function changeActivity(db: Database, id: Id, activity: Activity, seen: Fields): WrittenActivity {
  const all = promotionRules(db);
  const { edited, rules } = requireSeenRules(all, id, seen);
  if (edited.type !== activity.type) throw conflict('活动的类型不能更改，请新建活动。');
  requireFitting(
    db,
    activity,
    all.filter((rule) => !rules.includes(rule)),
  );

  const kept = {
    group_key: activity.isByProduct ? (edited.group_key ?? randomUUID()) : undefined,
    schedule: holdsOnSameDays(edited, activity) ? edited.schedule : undefined,
  };
  // A rule stays with its product. The only rule of an activity stays whatever it is about.
  const placeOf = ({ barcode }: { barcode?: string | null }): string => (activity.isByProduct && barcode) || '';
  const former = new Map(rules.map((rule) => [placeOf(rule), rule]));
  const ids = activity.members.toReversed().map((member) => {
    const terms = termsOf(activity, member, kept);
    const present = former.get(placeOf(member));
    if (present === undefined) return addPromotionRule(db, member.barcode, terms);
    former.delete(placeOf(member));
    changePromotionRule(db, present.id, member.barcode, { ...terms, ...piecePrices(present, terms) });
    return present.id;
  });
  for (const gone of former.values()) deletePromotionRule(db, gone.id);
  return writtenActivity(db, ids.includes(id) ? id : ids.at(-1), rules);
}

/** Answers whose prices it changes. */
export function deleteActivity(db: Database, id: Id, seen: Fields): string[] {
  const { rules } = requireSeenRules(promotionRules(db), id, seen);
  for (const rule of rules) deletePromotionRule(db, rule.id);
  return rules.flatMap(barcodesOf);
}

function requireFitting(db: Database, activity: Activity, others: readonly PromotionRule[]): void {
  requireFreeName(activity.name, others);
  requireFreeProducts(activity, others);
  requireFittingProducts(db, activity);
}

/** The rules of an activity, if they are still those that the user saw. */
function requireSeenRules(
  all: readonly PromotionRule[],
  id: Id,
  seen: Fields,
): { edited: PromotionRule; rules: PromotionRule[] } {
  const revisions = seen.has('expected_revisions')
    ? seen.record('expected_revisions').values
    : { [id]: seen.values.expected_revision };
  const edited = all.find((rule) => rule.id === id);
  if (!edited) {
    // Its product may have been taken out, while the activity goes on with others.
    if (all.some((rule) => Object.hasOwn(revisions, rule.id))) throw conflict(changedElsewhere);
    throw notFound('该活动已被删除。');
  }
  if (!edited.editable) throw conflict('该活动由其他程序设置，这里只能查看。', 'READ_ONLY_ACTIVITY');
  const { type, group_key } = edited;
  const rules = group_key ? all.filter((rule) => rule.type === type && rule.group_key === group_key) : [edited];
  const isAsSeen = rules.every((rule) => String(revisions[rule.id]) === String(rule.revision));
  if (!isAsSeen || Object.keys(revisions).length !== rules.length) throw conflict(changedElsewhere);
  return { edited, rules };
}

const lastDayOf = ({ ends_on, ends_at }: PromotionRule): Day | null => (ends_on ?? ends_at)?.slice(0, 10) ?? null;

/** Null without one, and for a rule that has gone. */
export function lastDayOfRule(db: Database, id: Id): Day | null {
  const rule = promotionRules(db).find((one) => one.id === id);
  return rule ? lastDayOf(rule) : null;
}

/** Another program's activity may hold for some hours only. They go when the days change. */
function holdsOnSameDays(rule: PromotionRule, { starts_on, ends_on, weekdays }: Activity): boolean {
  const first = (rule.starts_on ?? rule.starts_at)?.slice(0, 10) ?? null;
  const isSameWeek = rule.weekdays.toSorted().join() === weekdays.toSorted().join();
  return first === starts_on && lastDayOf(rule) === ends_on && isSameWeek;
}

/**
 * Another program may have stored what one piece costs, which holds for pieces beyond a tier too. The editor shows and
 * sends what the tiers cost together: while that is the same, so is what customers pay.
 */
function piecePrices({ type, price_mode, tiers = [] }: PromotionRule, sent: PromotionTerms): Partial<PromotionTerms> {
  const isSame = tiers.every(({ quantity, unit_price = 0 }, place) => {
    const tier = sent.tiers?.[place];
    return (
      tier?.quantity === quantity &&
      Math.round(unit_price * quantity * 100) === Math.round(Number(tier.unit_price) * 100)
    );
  });
  const isKept = type === 'quantity_price' && !price_mode && isSame && tiers.length === sent.tiers?.length;
  return isKept ? { tiers, price_mode: undefined } : {};
}

const termsOf = (
  { type, name, starts_on, ends_on, weekdays }: Activity,
  { terms }: Member,
  kept: Pick<PromotionTerms, 'group_key' | 'schedule'>,
): PromotionTerms => ({ type, name, starts_on, ends_on, weekdays, ...kept, ...terms });

function writtenActivity(db: Database, id: Id | undefined, former: readonly PromotionRule[]): WrittenActivity {
  const all = promotionRules(db);
  const rule = all.find((candidate) => candidate.id === id);
  if (!rule) throw new Error('The activity was not written.');
  const rules = rule.group_key ? all.filter(({ group_key }) => group_key === rule.group_key) : [rule];
  return { rule, barcodes: [...new Set([...former, ...rules].flatMap(barcodesOf))] };
}
