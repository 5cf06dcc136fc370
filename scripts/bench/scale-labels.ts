/*
 * Times the questions about a butcher's labels against a shop that holds 100,000 of them. The shop
 * is launched first, then the labels are written straight into its database file, past the server,
 * and one answer supplies the total and the id that the questions need.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import BetterSqlite3 from 'better-sqlite3';
import { type ScaleLabelPage, scaleLabelPath, scaleLabelPaths } from '../../contract/scale-labels.ts';
import { launchShop, password } from '../../journeys/shop-process.ts';
import { demoResource } from '../../server/demo.ts';
import { Visitor } from '../../server/shop-under-test.ts';
import type { Figure } from './figures.ts';
import { timeQuestions } from './questions.ts';

const labels = 100_000;

/** How long a page waits that asks for the butcher's labels every five seconds, after a year of them. */
export async function measureScaleLabels(): Promise<Figure[]> {
  const dataDir = mkdtempSync(join(tmpdir(), 'bench-shop-'));
  const shop = await launchShop({ dataDir });
  try {
    const owner = new Visitor(shop.url);
    await owner.signIn('demo', 'bench-owner', password);
    addLabels(join(dataDir, 'stores', `${demoResource}.db`));
    const { body } = await owner.get<ScaleLabelPage>(`${scaleLabelPath}?status=sold`);
    // From 40 days ago to 10 days ago, so a span of 30 days.
    const month = `start=${instantBefore(40)}&end=${instantBefore(10)}`;
    const questions = {
      'the counts': scaleLabelPath + scaleLabelPaths.summary,
      'the newest labels': `${scaleLabelPath}?page=1`,
      'those that lie too long': `${scaleLabelPath}?status=overdue&page=1`,
      'the last page of those that were sold': `${scaleLabelPath}?status=sold&page=${Math.ceil(body.total / 50)}`,
      'sold within a month': `${scaleLabelPath}?status=sold&date_field=sold_at&${month}`,
      'void ones of a month': `${scaleLabelPath}?status=voided&${month}`,
      'by a part of the name': `${scaleLabelPath}?query=pollo`,
      'one label': `${scaleLabelPath}/${body.items[0]?.id}`,
    };
    return (await timeQuestions(owner, questions, 'at most 50')).figures;
  } finally {
    await shop.stop();
  }
}

const instantBefore = (days: number): string => new Date(Date.now() - days * 86_400_000).toISOString();

/** Most are sold within a day, some are void, and every tenth has been lying there ever since. */
function addLabels(path: string): void {
  const db = new BetterSqlite3(path);
  // The running server works on the same file; a lock that it holds is waited for up to ten
  // seconds instead of failing at once.
  db.pragma('busy_timeout = 10000');
  // One label every 315,000 ms makes 100,000 of them reach back about 364.6 days, the last one
  // being made now. Tens are tested first, so 170 is open and not void: 10,000 open, 5,294 void
  // and 84,706 sold. A label is due after 604,800,000 ms, 7 days, and sold after about 5.6 hours.
  // The products take turns by remainder, and seven characters of barcode and six of place make
  // 13.
  db.prepare(
    `WITH RECURSIVE places (place) AS (SELECT 1 UNION ALL SELECT place + 1 FROM places WHERE place < @labels),
       trays AS (SELECT place, @now - (@labels - place) * 315000 AS at,
         iif(place % 10 = 0, 'open', iif(place % 17 = 0, 'voided', 'sold')) AS state FROM places),
       goods AS (SELECT barcode, name, row_number() OVER () AS place FROM products WHERE barcode GLOB '20?????')
     INSERT INTO scale_labels (session_id, request_id, barcode, product_code, product_name, amount_minor, rule_version,
       created_at, due_at, state, sale_id, sold_at)
     SELECT 'bench', 'bench-' || t.place, goods.barcode || printf('%06d', t.place), goods.barcode, name, t.place * 100, 1,
       at, at + 604800000, state, iif(state = 'sold', t.place, NULL), iif(state = 'sold', at + 20000000, NULL)
     FROM trays t JOIN goods ON goods.place = 1 + t.place % (SELECT count(*) FROM goods)`,
  ).run({ labels, now: Date.now() });
  db.close();
}
