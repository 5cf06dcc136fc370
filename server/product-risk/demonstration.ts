/*
 * Fills the register with sample filings that look as if other shops had made them over the past
 * months. Each sample is dated, given to one of the authors in turn and passed to addReport, so
 * the repeat check and the monthly limit hold here as for real filings. The dates are therefore
 * spread so that the limit isn't met. The last filing is then withdrawn through deleteReport.
 */
import type { Database } from 'better-sqlite3';
import type { ProductRiskFiling } from '../../contract/product-risk';
import type { Id } from '../../contract/values';
import { dayMs, storeDay } from '../store/store-time';
import { addReport, deleteReport } from './reports';

type Sample = [
  barcode: string,
  name: string,
  color: ProductRiskFiling['color'],
  country: string | null,
  issues: string[],
  note?: string,
];

const samples: Sample[] = [
  ['77900012', 'Chicle de menta', 'blue', 'AR', ['变质'], '整盒发硬，三家批发来的都一样'],
  ['77900012', 'Chicle menta fuerte', 'blue', 'AR', ['标签错误', '过期'], '包装上的日期被重新贴过'],
  ['77900029', 'Papas fritas clásicas', 'pink', 'AR', ['漏气'], '十包里有两包没有气'],
  ['77900036', 'Yogur de frutilla', 'pink', 'AR', ['变质', '漏气']],
  ['69012341', 'Galletas de arroz', 'pink', 'CN', ['包装破损'], '箱子完好，里面压碎了'],
  ['77900043', 'Caramelos ácidos', 'blue', null, ['异物'], '糖里有塑料片，已退给供应商'],
  ['77900050', 'Azúcar en sobres', 'blue', 'AR', ['缺斤少两'], '标重和实重每盒差一成'],
  ['78912342', 'Café molido suave', 'pink', 'BR', ['假冒商品'], '印刷模糊，封口和正品不同'],
  ['77900029', 'Papas fritas', 'pink', 'AR', ['漏气', '过期']],
  ['77900067', 'Alfajor de maicena', 'blue', 'AR', ['变质'], '离到期还有两个月就发霉'],
  ['77900074', 'Jugo en polvo', 'pink', 'UY', ['标签错误'], '退货请打 11 5555 0148'],
  ['77900081', 'Fósforos de seguridad', 'blue', 'AR', []],
];

/** Of other shops, from months gone by: this month's are left to whoever tries it. */
export function addDemoReports(db: Database, authors: readonly Id[], now: number): void {
  const reports = samples.map(([barcode, product_name, color, country, issue_tags, note = null], place) => {
    const left = samples.length - place;
    // Counts back from now, so the oldest comes first: the first of the twelve lies 119 days and
    // 14.4 hours back, the last 42 days and 72 minutes. With two authors in turn, each files about
    // every 14 days, at most three times in a calendar month, which addReport just allows. A
    // single author would file weekly and be refused.
    const filed = now - (35 + 7 * left) * dayMs - left * 4_321_000;
    const filing: ProductRiskFiling = {
      barcode,
      product_name,
      color,
      country,
      issue_tags,
      transaction_start_date: storeDay(filed - 9 * dayMs),
      transaction_end_date: place % 3 === 0 ? storeDay(filed - 2 * dayMs) : null,
      note,
    };
    const author = authors[place % authors.length] ?? '';
    return { author, ...addReport(db, author, filing, filed, () => false) };
  });
  const last = reports.at(-1);
  // The row stays, with the status author_deleted.
  if (last) deleteReport(db, last.author, last.id);
}
