/*
 * Makes up the supplier tables of the demonstration from the same articles that its products come
 * from. demoTables pairs each range with the shelves it may draw on and a Random of its own;
 * rowsOf then walks the articles and packages turns each chosen one into one or two rows. Rows are
 * generated while they are read, so a table can be gone through only once.
 */
import type { CatalogCandidate } from '../../../contract/suppliers';
import { Barcodes } from '../../store/demo/articles-as-products';
import { type Article, articles, readShelves, type Shelf } from '../../store/demo/assortment';
import { Random } from '../../store/demo/random';

/** One package that a supplier sells. */
export interface TableRow extends CatalogCandidate {
  ean: string;
  /** Somebody has made sure that the barcode belongs to it. */
  is_checked: boolean;
}

interface DemoTable {
  id: string;
  name: string;
  version: string;
  rows: Iterable<TableRow>;
}

interface Range {
  id: string;
  name: string;
  count: number;
  /** Else all of them. */
  shelves?: readonly string[];
}

const ranges: readonly Range[] = [
  { id: 'bees', name: 'BEES / Quilmes', count: 82, shelves: ['饮料', '酒类'] },
  { id: 'compreahora', name: 'Compre Ahora', count: 742, shelves: ['清洁用品', '个人护理', '粮油调味'] },
  { id: 'granix', name: 'Granix', count: 115, shelves: ['面包糕点', '休闲零食'] },
  { id: 'nini', name: 'Nini', count: 11_538 },
  { id: 'serenisima', name: 'La Serenísima', count: 254, shelves: ['乳品冷藏'] },
  { id: 'virginia', name: 'La Virginia', count: 259, shelves: ['冲调早餐'] },
  { id: 'vital', name: 'Vital', count: 12_892 },
];

/** Invented, and always the same: most of what the demonstration shop sells is in one of them. */
export function demoTables(): DemoTable[] {
  // Read once for all tables: rowsOf looks shelves up by object identity, so a second reading
  // would match nothing.
  const shelves = readShelves();
  return ranges.map(({ id, name, count, shelves: chosen }, place) => {
    const offered = chosen ? shelves.filter((shelf) => chosen.includes(shelf.name)) : shelves;
    // The place in the list starts the Random, so a range put in before others changes the
    // contents of those behind it.
    return { id, name, version: '2026-10-18.1', rows: rowsOf(shelves, new Set(offered), count, new Random(place)) };
  });
}

function* rowsOf(
  shelves: readonly Shelf[],
  offered: ReadonlySet<Shelf>,
  count: number,
  random: Random,
): Generator<TableRow> {
  const barcodes = new Barcodes();
  let written = 0;
  for (const article of articles(shelves, Number.POSITIVE_INFINITY)) {
    // Taken before the article may be skipped, so that each table asks for barcodes in the same
    // sequence, whatever it leaves out.
    const ean = barcodes.next(article);
    if (!article.brand || !offered.has(article.shelf) || !random.chance(0.8)) continue;
    for (const row of packages(article, ean, written, random)) {
      // The articles have no limit, so this is what ends the loop, if need be between the two
      // packages of one article.
      if (written === count) return;
      written += 1;
      yield row;
    }
  }
}

/** Some makers print the barcode of the single piece on their packs too. */
function packages(article: Article, ean: string, place: number, random: Random): TableRow[] {
  // The order of the random draws below is part of the result: another order gives other tables.
  const { kind, variety, size, brand, shelf } = article;
  const name = [kind.spanish, variety.spanish, brand?.spanish, `X ${size.amount} ${size.unit}`]
    .filter(Boolean)
    .join(' ');
  const isBottle = shelf.name === '饮料' || shelf.name === '酒类';
  const container = isBottle ? { name: random.of(['BOTELLA PET', 'BOTELLA VIDRIO', 'LATA']) } : { name: '' };
  // Drawn once for the article, so its packages are either all checked or all unchecked.
  const is_checked = !random.chance(0.015);
  const sizes = random.chance(0.05) ? ['UNIDAD', 'PACK X 6'] : ['UNIDAD'];
  // Codes go up by 7 for each row written: at place 3 a single piece gets 100021 and its pack
  // 100028, and the next article starts at place 5 with 100035.
  return sizes.map((packaging, index) => ({
    id: `${ean}-${index + 1}`,
    ean,
    item_code: String(100_000 + (place + index) * 7),
    item_name: (index === 0 ? name : `${name} ${packaging}`).toUpperCase(),
    brand: brand?.spanish ?? '',
    packaging: { name: packaging },
    container: isBottle ? { ...container, returnable: container.name === 'BOTELLA VIDRIO' } : container,
    is_checked,
  }));
}
