/*
 * Keeps an account's tasks and credentials in one table, their content as JSON, and in another a
 * mark for each day that was ticked off or opened again. Items are read through one query and one
 * mapping, which parse the content and add the reopened days. An id that comes from outside passes
 * through item(), which looks only within this account and kind, before delete() or mark() writes
 * anything. change() relies on its caller having done so.
 */
import { randomUUID } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type { CalendarCompletion, CalendarCompletionChange } from '../../contract/calendar';
import type { Day, Id } from '../../contract/values';
import { notFound } from '../requests/errors';
import { canonicalJson } from '../requests/idempotency';
import { requireRoom } from '../requests/room';
import { storeDay } from '../store/store-time';

/** What an account has written into its calendar: tasks and credentials, and which of their days are done. */

type ItemKind = CalendarCompletion['item_kind'];

/**
 * For each kind in an account; the marks below are counted over all of its items together.
 */
const mostItems = 500;
const mostMarks = 20_000;

interface StoredItem {
  id: Id;
  content: string;
  start_date: Day;
  created_at: number;
  /** As JSON. */
  reopened_dates: string;
}

/**
 * The type is taken on trust, as the content comes from JSON.parse: ask for the Input that belongs
 * to the kind.
 */
export interface Item<Input> extends Pick<StoredItem, 'id' | 'start_date' | 'created_at'> {
  input: Input;
  reopened_dates: Day[];
}

/** The calendar of one account. Somebody else's items are not found, like those that never were. */
export class AccountCalendar {
  constructor(
    private readonly db: Database,
    private readonly accountId: Id,
  ) {}

  /** In the order in which they were made. */
  items<Input>(kind: ItemKind): Item<Input>[] {
    // By rowid, since two items can share the same created_at.
    return this.db
      .prepare<[Id, ItemKind], StoredItem>(
        `${selectItems} WHERE account_id = ? AND kind = ? ORDER BY calendar_items.rowid`,
      )
      .all(this.accountId, kind)
      .map(itemOf<Input>);
  }

  item<Input>(kind: ItemKind, id: Id): Item<Input> {
    const found = this.db
      .prepare<[Id, ItemKind, Id], StoredItem>(`${selectItems} WHERE account_id = ? AND kind = ? AND id = ?`)
      .get(this.accountId, kind, id);
    if (!found) throw notFound('没有找到这条记录，可能已经删除了。请刷新后再看。');
    return itemOf(found);
  }

  /** Creations carry no number of their own: the same content within a minute is one whose answer was lost. */
  add<Input>(kind: ItemKind, input: Input, now: number): Item<Input> {
    // Repeats are found by comparing this text, so whatever writes content has to go through
    // canonicalJson.
    const content = canonicalJson(input);
    const add = this.db.transaction((): Id => {
      const first = this.db
        .prepare<[Id, ItemKind, string, number], Id>(
          'SELECT id FROM calendar_items WHERE account_id = ? AND kind = ? AND content = ? AND created_at > ?',
        )
        .pluck()
        .get(this.accountId, kind, content, now - 60_000);
      // Comes before the check for room, so a repeat gets its answer even when the calendar is
      // full.
      if (first) return first;
      const rows = 'calendar_items WHERE account_id = ? AND kind = ?';
      requireRoom(this.db, { rows, values: [this.accountId, kind], most: mostItems });
      const id = randomUUID();
      this.db
        .prepare(
          `INSERT INTO calendar_items (id, account_id, kind, content, start_date, created_at)
           VALUES (?, ?, ?, ?, ?, ?)`,
        )
        .run(id, this.accountId, kind, content, storeDay(now), now);
      return id;
    });
    // Immediate takes the write lock before the search, so two equal requests cannot both find
    // nothing and both insert.
    return this.item(kind, add.immediate());
  }

  /**
   * The UPDATE goes by id alone, so the item must come from item() of this same calendar. Without
   * a start_date the old one stays.
   */
  change<Input>(item: Item<Input>, input: Input, start_date = item.start_date): Item<Input> {
    this.db
      .prepare('UPDATE calendar_items SET content = ?, start_date = ? WHERE id = ?')
      .run(canonicalJson(input), start_date, item.id);
    return { ...item, input, start_date };
  }

  delete(kind: ItemKind, id: Id): void {
    this.db.prepare('DELETE FROM calendar_items WHERE id = ?').run(this.item(kind, id).id);
  }

  completions(): CalendarCompletion[] {
    return this.db
      .prepare<[Id], CalendarCompletion>(
        `SELECT kind AS item_kind, item_id, occurrence_date FROM calendar_items
         JOIN calendar_marks ON item_id = id WHERE account_id = ? AND completed ORDER BY occurrence_date`,
      )
      .all(this.accountId);
  }

  mark({ item_kind, item_id, occurrence_date, completed }: CalendarCompletionChange): void {
    // Throws for an item of another account or kind, before a mark is written.
    const { id } = this.item(item_kind, item_id);
    const rows = 'calendar_marks WHERE item_id IN (SELECT id FROM calendar_items WHERE account_id = ?)';
    requireRoom(this.db, { rows, values: [this.accountId], most: mostMarks });
    // Opening a day again writes 0 and keeps the row, because reopened_dates is read from those
    // rows. A day that was never marked has none.
    this.db
      .prepare('INSERT OR REPLACE INTO calendar_marks (item_id, occurrence_date, completed) VALUES (?, ?, ?)')
      .run(id, occurrence_date, completed ? 1 : 0);
  }
}

/**
 * Without marks json_group_array gives '[]', so itemOf can parse it in any case.
 */
const selectItems = `
  SELECT *, (SELECT json_group_array(occurrence_date) FROM calendar_marks WHERE item_id = id AND NOT completed)
    AS reopened_dates
  FROM calendar_items`;

const itemOf = <Input>({ id, content, start_date, created_at, reopened_dates }: StoredItem): Item<Input> => ({
  id,
  start_date,
  created_at,
  input: JSON.parse(content),
  reopened_dates: JSON.parse(reopened_dates),
});
