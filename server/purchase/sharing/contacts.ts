import type { Database } from 'better-sqlite3';
import type { Id } from '../../../contract/values';

/** What an owner has stored about another one. */
export interface Choice {
  /** He wants to see the other one's prices. */
  views: boolean;
  /** He lets the other one see his. */
  shares: boolean;
}

/** Another owner, with the choices of both. */
export interface Relation {
  id: Id;
  name: string;
  user_number: string;
  /** Empty when he has no shop any more. */
  shop_name: string;
  is_contact: 0 | 1;
  views: 0 | 1;
  shares: 0 | 1;
  views_mine: 0 | 1;
  shares_his: 0 | 1;
}

const relation = `
  SELECT a.id, a.display_name AS name, a.user_number, mine.contact_id IS NOT NULL AS is_contact,
    coalesce((SELECT group_concat(shop_name, '、') FROM resources WHERE owner_id = a.id), '') AS shop_name,
    coalesce(mine.views, 0) AS views, coalesce(mine.shares, 0) AS shares,
    coalesce(his.views, 0) AS views_mine, coalesce(his.shares, 0) AS shares_his
  FROM accounts a
  LEFT JOIN price_contacts mine ON mine.account_id = :account AND mine.contact_id = a.id
  LEFT JOIN price_contacts his ON his.account_id = a.id AND his.contact_id = :account`;

/** Everybody whom the account has chosen, and who has chosen it for more than his list. */
export function relationsOf(db: Database, account: Id): Relation[] {
  return db
    .prepare<[{ account: Id }], Relation>(
      `${relation}
       WHERE a.id IN (
         SELECT contact_id FROM price_contacts WHERE account_id = :account
         UNION ALL SELECT account_id FROM price_contacts WHERE contact_id = :account AND (views OR shares))
       ORDER BY is_contact DESC, name, a.id`,
    )
    .all({ account });
}

/** One or none: only owners of a shop can be found. */
export function findByNumber(db: Database, account: Id, number: string): Relation[] {
  return db
    .prepare<[{ account: Id; number: string }], Relation>(
      `${relation}
       WHERE a.user_number = :number AND EXISTS (SELECT 1 FROM resources WHERE owner_id = a.id)`,
    )
    .all({ account, number });
}

/** Takes the place of everything that the account has chosen before. */
export function saveContacts(db: Database, account: Id, contacts: ReadonlyMap<Id, Choice>): void {
  db.transaction(() => {
    db.prepare('DELETE FROM price_contacts WHERE account_id = ?').run(account);
    const add = db.prepare('INSERT INTO price_contacts (account_id, contact_id, views, shares) VALUES (?, ?, ?, ?)');
    for (const [contact, { views, shares }] of contacts) add.run(account, contact, Number(views), Number(shares));
  })();
}
