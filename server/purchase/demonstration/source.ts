/*
 * Wraps the invented offers as a price source that is read portion by portion. read pauses,
 * fetches the next products after the last gid, yields them, and finally returns the configured
 * ending; a refusal ends it before the first portion.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { Database } from 'better-sqlite3';
import type { Crawls, PriceSource } from '../runs/crawls';
import { branchOf, type Wholesaler } from '../runs/wholesalers';
import { countDemoProducts, demoCombos, demoOffers, expectedOffers } from './prices';

/** Products looked at for each portion. */
const portion = 300;

/** Stands in for the wholesaler's website: no prices of its own leave it. */
export function demoSource(
  db: Database,
  wholesaler: Wholesaler,
  askedBranch: string | null,
  { pauseMs, ending, refusal }: Crawls['demonstration'] & { refusal: string | undefined },
): PriceSource {
  const branch = branchOf(wholesaler, askedBranch);
  return {
    supplier: wholesaler.key,
    branch,
    name: `${wholesaler.name} · ${branch}`,
    totalCount: refusal === undefined ? expectedOffers(db, wholesaler) : 0,
    message: `演示数据：这些价格由本店商品推算，不是 ${wholesaler.name} 的真实报价。`,
    async *read(signal) {
      if (refusal !== undefined) return { status: 'needs_attention', error: refusal };
      // 301 products make two portions; an ending other than completed reads one of them.
      const portions = Math.ceil(countDemoProducts(db) / portion);
      // What ends early has read half of it.
      const read = ending.status === 'completed' ? portions : Math.ceil(portions / 2);
      for (let index = 0, after = 0; index < read; index += 1) {
        // An aborted signal rejects this wait, so the reading stops with an error instead of an
        // ending.
        await wait(pauseMs, undefined, { signal });
        const { offers, last } = demoOffers(db, wholesaler, branch, after, portion);
        yield { offers, combos: index % 4 === 0 ? demoCombos(offers) : [] };
        // The portions come from a looser count, so the products may run out before they do.
        if (last === undefined) break;
        after = last;
      }
      return ending;
    },
  };
}
