/*
 * Answers questions about the stored payments: how many there are by kind, what was kept by day,
 * and which stand on a page. The constructor turns the query into kind numbers and, where an
 * amount or reference is looked for, into a condition on payments; the methods then build their
 * SQL from these two. Figures take whole days from payment_sums and the rest from payments, while
 * pages read payments alone. The kinds and the found numbers are read once, at construction, so an
 * instance serves one question and isn't to be kept.
 */
import type { Database } from 'better-sqlite3';
import type { Day } from '../../../contract/values';
import { invalidInput } from '../../requests/errors';
import type { TimeRange } from '../../sales/range';
import { Conditions } from '../../store/conditions';
import { type StoredKind, storedKinds } from './kinds';
import { isChosen, type PaymentsQuery } from './query';

/** Movements of one kind, and what of their amounts was kept. */
export interface CountedKind {
  kind: StoredKind;
  count: number;
  kept: number;
}

interface Sql {
  sql: string;
  values: (string | number)[];
}

/** The movements that a query is about. Whole days come from their sums; only what is left of others is counted anew. */
export class ChosenPayments {
  private readonly kinds: ReadonlyMap<number, StoredKind>;
  /** Undefined where every kind is chosen. */
  private readonly chosenKinds: readonly number[] | undefined;
  /** Some movements, by amount or reference. */
  private readonly looked: Sql[];

  constructor(
    private readonly db: Database,
    private readonly query: PaymentsQuery,
  ) {
    const known = storedKinds(db);
    const chosen = known.filter(isChosen(query));
    this.kinds = new Map(chosen.map((kind) => [kind.id, kind]));
    // With no kind chosen this is an empty list, which matches nothing; undefined means no
    // condition at all, so the two must not be swapped.
    this.chosenKinds = chosen.length < known.length ? [...this.kinds.keys()] : undefined;
    this.looked = readLookedFor(db, query);
  }

  byKind(): CountedKind[] {
    // Sums that have gone back to zero, because movements changed their kind or day, keep their
    // row in payment_sums; HAVING leaves them out.
    const { sql, values } = this.counted(this.chosenKinds);
    return this.db
      .prepare<unknown[], { kind: number; count: number; kept: number }>(
        `SELECT kind, sum(count) AS count, sum(kept_minor) AS kept FROM ${sql} GROUP BY kind HAVING sum(count) > 0`,
      )
      .all(...values)
      .flatMap(({ kind: id, ...counted }) => {
        const kind = this.kinds.get(id);
        return kind ? { kind, ...counted } : [];
      });
  }

  /** What was kept on each day, of some of the kinds. */
  byDay(kinds: readonly StoredKind[]): { day: Day; kept: number }[] {
    const { sql, values } = this.counted(kinds.map(({ id }) => id));
    return this.db
      .prepare<unknown[], { day: Day; kept: number }>(
        `SELECT day, sum(kept_minor) AS kept FROM ${sql} GROUP BY day HAVING sum(count) > 0 ORDER BY day`,
      )
      .all(...values);
  }

  /** The newest first; those of one second keep their order on every page. */
  page(size: number, offset: number): number[] {
    const { sql, values } = this.movementsBetween(this.query.range, this.chosenKinds);
    return this.db
      .prepare<unknown[], number>(
        `SELECT number FROM payments ${sql} ORDER BY paid_at DESC, number DESC LIMIT ? OFFSET ?`,
      )
      .pluck()
      .all(...values, size, offset);
  }

  private counted(kinds: readonly number[] | undefined): Sql {
    const { range } = this.query;
    // payment_sums knows neither amounts nor references, so such a search counts the entire range
    // from payments, one by one.
    const { whole, parts } = this.looked.length === 0 ? range : { whole: undefined, parts: [range] };
    const days = whole && withKinds(new Conditions().where('day BETWEEN ? AND ?', whole.first, whole.last), kinds);
    // The values are bound by place, so they are joined in the same order as the pieces of SQL:
    // days first, then the parts.
    const sources = [
      ...(days
        ? [{ sql: `SELECT day, kind, count, kept_minor FROM payment_sums ${days.sql}`, values: days.values }]
        : []),
      ...parts.map((part) => {
        const { sql, values } = this.movementsBetween(part, kinds);
        return {
          sql: `SELECT substr(paid_at, 1, 10) AS day, kind, 1 AS count, kept_minor FROM payments ${sql}`,
          values,
        };
      }),
    ];
    return {
      sql: `(${sources.map(({ sql }) => sql).join(' UNION ALL ')})`,
      values: sources.flatMap(({ values }) => values),
    };
  }

  private movementsBetween({ from, to }: TimeRange, kinds: readonly number[] | undefined): Conditions {
    const conditions = withKinds(new Conditions().where('paid_at BETWEEN ? AND ?', from, to), kinds);
    for (const { sql, values } of this.looked) conditions.where(sql, ...values);
    return conditions;
  }
}

const among = 'IN (SELECT value FROM json_each(?))';

/**
 * The list travels as one JSON value, so its length doesn't change the number of placeholders.
 */
const withKinds = (conditions: Conditions, kinds: readonly number[] | undefined): Conditions =>
  kinds ? conditions.where(`kind ${among}`, JSON.stringify(kinds)) : conditions;

/** Whoever looks for one payment means none of so many. */
const mostFound = 1000;

function readLookedFor(db: Database, { amountMinor, reference }: PaymentsQuery): Sql[] {
  // Compared with undefined because 0 is an amount that can be looked for.
  if (amountMinor !== undefined) return [{ sql: 'amount_minor = ?', values: [amountMinor] }];
  if (!reference) return [];
  const found = db
    .prepare<unknown[], number>(
      'SELECT number FROM payments WHERE instr(id, ?) > 0 OR instr(upper(reference), upper(?)) > 0 LIMIT ?',
    )
    .pluck()
    .all(reference, reference, mostFound);
  // 999 matches pass and 1000 are refused, as the limit may have cut off more. They are counted
  // over all payments, not just those of the range.
  if (found.length === mostFound) throw invalidInput('符合的记录太多，请把凭证号输入得更完整。', 'query');
  return [{ sql: `number ${among}`, values: [JSON.stringify(found)] }];
}
