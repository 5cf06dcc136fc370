/*
 * Starts a test shop with demo products and gives tests short ways to make products, build
 * requests and send them as the owner. Every request carries the resource and fingerprint read
 * once at the start, which the write routes compare with the shop's own. One counter numbers
 * requests and products alike, so their names, request ids and barcodes don't collide within a
 * shop.
 */
import BetterSqlite3, { type Database } from 'better-sqlite3';
import {
  type PromotionContent,
  type PromotionDirectory,
  type PromotionRule,
  type PromotionRuleRequest,
  promotionPaths,
} from '../../contract/promotions';
import type { Id } from '../../contract/values';
import { demoResource } from '../demo';
import { type Answer, startTestShop, type Visitor } from '../shop-under-test';

/**
 * Joins the fields of a rule with those of a refusal, so a test can read either without first
 * narrowing the type.
 */
export type ActivityReply = Answer<PromotionRule & { detail?: string; code?: string; conflict?: unknown }>;

/** What every activity has, and which one a change is about. */
export type General = Partial<Omit<PromotionRuleRequest, keyof PromotionContent>>;

/** A shop in which activities are made as its pages make them. */
export async function startActivityShop() {
  const shop = await startTestShop({ demoProducts: 5 });
  const owner = await shop.signedIn();
  const readDirectory = async () => (await owner.get<PromotionDirectory>(promotionPaths.directory)).body;
  const { resource_id, database_fingerprint } = await readDirectory();
  const scope = { resource_id, database_fingerprint };
  let made = 0;

  const requestOf = (content: PromotionContent, general: General = {}): PromotionRuleRequest => {
    made += 1;
    const always = { starts_on: null, ends_on: null, weekdays: [1, 2, 3, 4, 5, 6, 0] };
    // The order matters: general comes last and can replace the name, the days or even the
    // request_id.
    return { name: `活动 ${made}`, ...always, ...scope, request_id: `request-${made}`, ...content, ...general };
  };
  return {
    shop,
    owner,
    scope,
    requestOf,
    // Throws if the shop refuses, so a test doesn't go on with a barcode that isn't there.
    async newProduct(retail_price: number, extra: object = {}): Promise<string> {
      made += 1;
      // Thirteen digits that rise with the counter: the third thing made gets 7790000000003.
      const barcode = String(7790000000000 + made);
      const product = { barcode, name: `ARTÍCULO ${made}`, retail_price, unit_code: 'g', specification: 500, ...extra };
      const { status } = await owner.post('/api/pos-products', { ...product, request_id: `product-${made}` });
      if (status !== 200) throw new Error('The product was refused.');
      return barcode;
    },
    rules: async () => (await readDirectory()).items,
    /** Each rule's, as an editor has read them. */
    async revisionsOf({ id, group_key }: PromotionRule): Promise<Record<Id, number>> {
      const { items } = await readDirectory();
      // A rule without a group is an activity by itself, so it is looked up by its id.
      const own = items.filter((rule) => (group_key ? rule.group_key === group_key : rule.id === id));
      return Object.fromEntries(own.map((rule) => [rule.id, rule.revision]));
    },
    create: (request: PromotionRuleRequest, as: Visitor = owner): Promise<ActivityReply> =>
      as.post(promotionPaths.rules, request),
    change: (id: Id, request: PromotionRuleRequest): Promise<ActivityReply> =>
      owner.send('PUT', `${promotionPaths.rules}/${id}`, request),
    // The scope goes into the body of the DELETE as well, since that route checks it like the
    // other writes.
    remove: (id: Id, expected_revisions: Record<Id, number>): Promise<ActivityReply> =>
      owner.send('DELETE', `${promotionPaths.rules}/${id}`, { ...scope, expected_revisions }),
    // Opens a second connection to the store's file and closes it as soon as work returns. Work
    // must therefore be synchronous and hand back finished values, not a promise or an open
    // iterator.
    withStore<Result>(work: (db: Database) => Result): Result {
      const db = new BetterSqlite3(`${shop.dataDir}/stores/${demoResource}.db`);
      try {
        return work(db);
      } finally {
        db.close();
      }
    },
  };
}

export type ActivityShop = Awaited<ReturnType<typeof startActivityShop>>;
