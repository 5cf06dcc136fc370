/*
 * Stores the web pages that users add, with the rule as JSON text and the logo as bytes in the
 * same row. Most reads share one SELECT and pageOf, which parses the rule again; they learn only
 * whether there is a logo, and logoOf alone loads the image. Outside this table a page goes by a
 * supplier key made from its id.
 */
import type { Database } from 'better-sqlite3';
import { type CustomCrawler, crawlerPaths } from '../../../contract/crawlers';
import type { Id } from '../../../contract/values';
import { conflict, invalidInput, notFound } from '../../requests/errors';
import { collectedFields, type PageRule } from './page-rule';

export interface NewPage {
  name: string;
  url: string;
  rule: PageRule;
  logo?: Buffer;
}

interface AddedPage extends Omit<NewPage, 'logo'> {
  id: number;
  has_logo: 0 | 1;
}

type PageRow = Omit<AddedPage, 'rule'> & { rule: string };

/** Each is read to its last page when it is due. */
const mostPages = 30;
/**
 * findAddedPage takes this form apart again, so the two must change together: 7 becomes page-7 and
 * back.
 */
const keyOf = (id: number): string => `page-${id}`;
const select = 'SELECT id, name, url, rule, logo IS NOT NULL AS has_logo FROM added_pages';
const pageOf = (row: PageRow): AddedPage => ({ ...row, rule: JSON.parse(row.rule) });

/** The same page isn't added again: its request may arrive twice. */
export function addPage(db: Database, { name, url, rule, logo }: NewPage): Id {
  // In the order of the placeholders in both statements below.
  const columns = [name, url, JSON.stringify(rule), logo ?? null];
  // The logo is compared with IS because = is never true for NULL, and a page without a logo would
  // be added again each time.
  const known = db
    .prepare<unknown[], number>('SELECT id FROM added_pages WHERE name = ? AND url = ? AND rule = ? AND logo IS ?')
    .pluck()
    .get(columns);
  if (known) return String(known);
  // Counted after the search for a known page, so a repeated request still gets its id when all 30
  // places are taken.
  const count = db.prepare<[], number>('SELECT count(*) FROM added_pages').pluck().get() ?? 0;
  if (count >= mostPages)
    throw conflict(`最多可以添加 ${mostPages} 个网页，请先删除不再使用的网页。`, 'TOO_MANY_PAGES');
  const added = db.prepare('INSERT INTO added_pages (name, url, rule, logo) VALUES (?, ?, ?, ?)').run(columns);
  return String(added.lastInsertRowid);
}

export function findAddedPage(db: Database, supplier: string): AddedPage | undefined {
  // Any other supplier key gives undefined. Fifteen digits at most keep Number exact, as it is up
  // to 2^53, a number of sixteen digits.
  const [, id] = /^page-(\d{1,15})$/.exec(supplier) ?? [];
  const row = id && db.prepare<[number], PageRow>(`${select} WHERE id = ?`).get(Number(id));
  return row ? pageOf(row) : undefined;
}

/** `resourceId`: pictures are asked for without the headers that name a store. */
export const addedPages = (db: Database, resourceId: Id): CustomCrawler[] =>
  db
    .prepare<[], PageRow>(`${select} ORDER BY id`)
    .all()
    .map(pageOf)
    .map(({ id, name, url, rule, has_logo }) => ({
      id: String(id),
      supplier: keyOf(id),
      name,
      url,
      url_label: url.replace(/^https?:\/\/(www\.)?|[?#].*$|\/$/gi, ''),
      has_logo: has_logo === 1,
      logo_url: has_logo
        ? `${crawlerPaths.customCrawlers}/${id}/logo?resource_id=${encodeURIComponent(resourceId)}`
        : '',
      collected_fields: collectedFields(rule),
    }));

/** Answers the key that it had. */
export function removePage(db: Database, id: number): string {
  // No changed row means that the id wasn't there, so a second removal is answered with not found.
  if (db.prepare('DELETE FROM added_pages WHERE id = ?').run(id).changes === 0) throw noSuchPage();
  return keyOf(id);
}

const noSuchPage = () => notFound('没有找到这个网页，可能已经删除。');

/**
 * A file too short for a signature simply doesn't match, as subarray and toString stop at its end.
 * For WebP the four bytes between the two words are the length, which differs from file to file.
 */
const imageTypes: readonly [type: string, isOne: (file: Buffer) => boolean][] = [
  ['image/png', (file) => file.subarray(0, 8).equals(Buffer.from('89504e470d0a1a0a', 'hex'))],
  ['image/jpeg', (file) => file.subarray(0, 3).equals(Buffer.from('ffd8ff', 'hex'))],
  ['image/webp', (file) => file.toString('latin1', 0, 4) === 'RIFF' && file.toString('latin1', 8, 12) === 'WEBP'],
];
const imageTypeOf = (file: Buffer): string | undefined => imageTypes.find(([, isOne]) => isOne(file))?.[0];

/** By its bytes: a browser would run what is only called a picture. */
export function checkLogo(file: Buffer): Buffer {
  if (!imageTypeOf(file)) throw invalidInput('Logo 必须是 PNG、JPEG 或 WebP 图片。', 'logo');
  return file;
}

export function logoOf(db: Database, id: number): { type: string; image: Buffer } {
  const image = db.prepare<[number], Buffer | null>('SELECT logo FROM added_pages WHERE id = ?').pluck().get(id);
  // The type isn't stored but read from the bytes again. A missing row gives undefined and a page
  // without a logo null; both end as not found.
  const type = image && imageTypeOf(image);
  if (!type) throw noSuchPage();
  return { type, image };
}
