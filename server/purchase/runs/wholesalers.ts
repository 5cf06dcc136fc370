import { supplierBranches, suppliersWithoutReader } from '../../../contract/crawlers';
import { conflict, invalidInput } from '../../requests/errors';

/** A wholesaler that everybody knows. */
export interface Wholesaler {
  key: string;
  name: string;
  branches: readonly string[];
  /** It shows its prices to people whom it knows. */
  asksWho: boolean;
}

/** Those whose prices can be read. */
const wholesalers: readonly Wholesaler[] = [
  { key: 'carrefour', name: 'Carrefour', branches: supplierBranches.carrefour, asksWho: true },
  { key: 'vital', name: 'Vital', branches: supplierBranches.vital, asksWho: true },
  { key: 'nini', name: 'Nini', branches: supplierBranches.nini, asksWho: true },
  { key: 'luvik', name: 'Luvik', branches: supplierBranches.luvik, asksWho: false },
];

export function findWholesaler(key: string): Wholesaler | undefined {
  if (suppliersWithoutReader.includes(key)) throw conflict('该网站的采集程序尚未接入，暂时不能采集。', 'NOT_CONNECTED');
  return wholesalers.find((wholesaler) => wholesaler.key === key);
}

/** One account has many names on the pages, and one list of results. */
export function branchOf({ name, branches }: Wholesaler, asked: string | null): string {
  const [first = ''] = branches;
  if (asked === null || branches.length === 1) return first;
  if (!branches.includes(asked)) throw invalidInput(`${name} 没有“${asked}”，请重新选择。`, 'branch');
  return asked;
}
