/*
 * Reads the assortment from indented text into shelves, sections and kinds, and then deals out
 * articles from it, each one kind in one variety and size, by one maker or none. readShelves must
 * run first, as articles takes its result. Nothing here is random, so the same text and count give
 * the same articles in the same order.
 */
import { type Brand, type BrandGroup, brandAt } from './brands';
import { drinksAndHousehold } from './drinks-and-household';
import { food } from './food';

export interface Shelf {
  name: string;
  taxPercent: number;
  profitPercent: number;
  sections: Section[];
}

export interface Section {
  name: string;
  taxPercent: number;
  kinds: Kind[];
}

interface Name {
  chinese: string;
  spanish: string;
}

export interface Size {
  amount: number;
  unit: string;
}

/** One kind of product, which several makers offer in several sizes. */
export interface Kind extends Name {
  /**
   * For the first of the sizes; priceOf works out the others from it.
   */
  price: number;
  sizes: Size[];
  varieties: Name[];
  brands: BrandGroup;
  /** Its varieties have names of their own: "牛腩 FALDA". */
  headingOnly: boolean;
  /** Weighed in the shop: no maker, no size. */
  loose: boolean;
}

/**
 * Shelves that aren't listed get the 'argentine' brands.
 */
const brandsByShelf: Readonly<Record<string, BrandGroup>> = {
  酒类: 'cellars',
  清洁用品: 'household',
  个人护理: 'household',
};

export function readShelves(): Shelf[] {
  const shelves: Shelf[] = [];
  for (const line of `${food}${drinksAndHousehold}`.split('\n')) {
    const text = line.trim();
    // Each line belongs to the shelf and section opened last, so the order of the lines carries
    // the structure.
    const shelf = shelves.at(-1);
    const section = shelf?.sections.at(-1);
    if (text === '') continue;
    // Tests the untrimmed line: without a leading space it opens a shelf. Among indented lines, a
    // leading - or * marks a kind, and the rest are sections.
    if (!line.startsWith(' ')) {
      const [name = '', tax, profit] = text.split(' ');
      shelves.push({ name, taxPercent: Number(tax), profitPercent: Number(profit), sections: [] });
    } else if (/^[-*]/.test(text)) {
      section?.kinds.push(readKind(text, brandsByShelf[shelf?.name ?? ''] ?? 'argentine'));
    } else {
      const [name = '', tax] = text.split(' ');
      // A section without a tax of its own takes over its shelf's.
      shelf?.sections.push({ name, taxPercent: Number(tax ?? shelf.taxPercent), kinds: [] });
    }
  }
  return shelves;
}

function readKind(text: string, shelfBrands: BrandGroup): Kind {
  // The mark in front is cut off, then come name, price, sizes and varieties between semicolons.
  // Without the last part, '=' gives one nameless variety, so the kind still yields articles.
  const [name = '', price, sizes = '', varieties = '='] = text
    .slice(1)
    .split(';')
    .map((part) => part.trim());
  return {
    ...readName(name.replace(/[()]/g, '')),
    headingOnly: name.startsWith('('),
    price: Number(price),
    sizes: sizes.split(', ').map((size) => {
      const [amount, unit] = size.split(' ');
      // "500 g" becomes 500 and g, while a lone "kg" becomes 1 and kg.
      return unit === undefined ? { amount: 1, unit: size } : { amount: Number(amount), unit };
    }),
    varieties: varieties
      .split(', ')
      .map((variety) => (variety === '=' ? { chinese: '', spanish: '' } : readName(variety))),
    brands: text.startsWith('*') ? 'chinese' : shelfBrands,
    loose: sizes === 'kg',
  };
}

function readName(text: string): Name {
  // Only the first space divides, so the Spanish part may have several words.
  const end = text.indexOf(' ');
  return { chinese: text.slice(0, end), spanish: text.slice(end + 1) };
}

export interface Article {
  shelf: Shelf;
  section: Section;
  kind: Kind;
  variety: Name;
  size: Size;
  /**
   * Null for what is sold loose.
   */
  brand: Brand | null;
  /** 0 for what a shop of any size has. */
  rank: number;
}

/** As many articles as asked, every section growing alike: first all that is sold loose, then maker after maker. */
export function* articles(shelves: readonly Shelf[], count: number): Generator<Article> {
  const kinds = shelves.flatMap((shelf) =>
    shelf.sections.flatMap((section) => section.kinds.map((kind) => ({ shelf, section, kind }))),
  );
  let left = count;
  for (const place of kinds.filter(({ kind }) => kind.loose))
    for (const variety of place.kind.varieties) {
      const [size] = place.kind.sizes;
      // Loose goods use only their first size. The count goes down only when an article is really
      // given out.
      if (size && left-- > 0) yield { ...place, variety, size, brand: null, rank: 0 };
    }
  const packed = kinds.filter(({ kind }) => !kind.loose);
  // One round gives each packed kind one article, so a small count still spreads over all
  // sections.
  for (let rank = 0; left > 0; rank++)
    for (const [index, place] of packed.entries()) {
      const { varieties, sizes, brands } = place.kind;
      // Sizes change fastest, then varieties, then makers. With two sizes and three varieties,
      // ranks 0 and 1 are the first variety, 2 and 3 the second, and rank 6 starts again with the
      // next maker.
      const variety = varieties[Math.floor(rank / sizes.length) % varieties.length];
      const size = sizes[rank % sizes.length];
      const maker = Math.floor(rank / (sizes.length * varieties.length));
      // Each kind has its own best known maker.
      if (variety && size && left-- > 0)
        yield { ...place, variety, size, brand: brandAt(brands, makerPlace(maker, index, brands)), rank };
    }
}

const makers: Record<BrandGroup, number> = { argentine: 30, cellars: 12, household: 16, chinese: 10 };

/**
 * Shifts the makers by 7 for each kind, within blocks of the group's size, so none repeats for a
 * kind. Among 30, maker 0 of kind 5 gets place 5, and maker 30 gets 30 + 65 % 30 = 35.
 */
function makerPlace(maker: number, kind: number, group: BrandGroup): number {
  const known = makers[group];
  return Math.floor(maker / known) * known + ((maker + kind * 7) % known);
}
