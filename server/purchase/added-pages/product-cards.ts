import { type CheerioAPI, loadBuffer } from 'cheerio';
import { checkDigit } from '../../../client/core/values/ean13';
import { parseNumber } from '../../../client/ui/numbers/argentine-numbers';
import type { SupplierOffer } from '../runs/runs';
import { isWebAddress, type Page } from './fetch-page';
import type { PageRule, Place } from './page-rule';

interface ReadPage {
  offers: SupplierOffer[];
  next: URL | undefined;
}

type Found = ReturnType<CheerioAPI>;

/** Struck prices are those of yesterday, and scripts are no texts. */
const unread = 'script, style, del, s, strike';
const longestText = 300;
/** It is kept with every product, and a site may write megabytes into each link. */
const longestLink = 2000;

export function readProductCards({ url, content, contentType }: Page, rule: PageRule): ReadPage {
  const page = loadBuffer(content, { encoding: { transportLayerEncodingLabel: charsetOf(contentType) } });
  const base = addressFrom(page('base[href]').attr('href'), url) ?? url;
  page(unread).remove();
  const cards = page(rule.product).toArray();
  return {
    // What has no name is no product.
    offers: cards.map((card) => offerOf(page(card), rule, base)).filter(({ name }) => name !== ''),
    next: rule.next_page ? addressFrom(linkOf(page(rule.next_page).first()), base) : undefined,
  };
}

const charsetOf = (contentType: string): string | undefined => /charset="?([\w-]+)/i.exec(contentType)?.[1];

function offerOf(card: Found, rule: PageRule, base: URL): SupplierOffer {
  const url = addressFrom(linkOf(card), base);
  return {
    name: textAt(card, rule.name),
    price: amountIn(priceTextAt(card, rule.price)),
    ...numbersOf(rule.barcode ? textAt(card, rule.barcode) : ''),
    inStock: rule.stock ? stockIn(textAt(card, rule.stock)) : null,
    ...(url && { url: url.href }),
  };
}

/** The card's own link, else the first in it. */
const linkOf = (card: Found): string | undefined => card.attr('href') ?? card.find('a[href]').first().attr('href');

function addressFrom(link: string | undefined, base: URL): URL | undefined {
  if (link === undefined || link.length > longestLink || !URL.canParse(link, base.href)) return undefined;
  const url = new URL(link, base);
  url.hash = '';
  return isWebAddress(url) ? url : undefined;
}

function elementAt(card: Found, place: Place): Found {
  const selector = typeof place === 'string' ? place : place.selector;
  const within = card.find(selector).first();
  return within.length > 0 ? within : card.filter(selector);
}

function textAt(card: Found, place: Place): string {
  const element = elementAt(card, place);
  const text = typeof place === 'string' ? element.text() : (element.attr(place.attribute) ?? '');
  return text.replace(/\s+/g, ' ').trim().slice(0, longestText);
}

/** Many pages write the cents small and without a comma: 1.234⁵⁰. */
function priceTextAt(card: Found, place: Place): string {
  if (typeof place !== 'string') return textAt(card, place);
  const element = elementAt(card, place).clone();
  element.find('*').before(edge).after(edge);
  return element.text().slice(0, longestText).replace(smallCents, '$1,$2').replaceAll(edge, '');
}

const edge = '¦';
const smallCents = /(\d)¦+(\d\d)(?!\d|¦*[.,])/g;

const dollars = /(?:U\$[SD]|US\$|USD)\s*\d[\d.,]*|\d[\d.,]*\s*(?:U\$[SD]|US\$|USD|d[oó]lar)(?!\s*\d)/gi;
const ofOnePiece = String.raw`(?:c\/u|cada un[oa]|(?:por|x) unidad)`;
/** The first that fits is the price: of one piece, else in pesos. */
const amounts = [
  new RegExp(String.raw`${ofOnePiece}[.:]?\s*\$\s*(\d[\d.,]*)`, 'i'),
  new RegExp(String.raw`\$\s*(\d[\d.,]*)\s*${ofOnePiece}`, 'i'),
  /(?<!-)\$\s*(\d[\d.,]*)/,
];
const anyNumber = /(?<![\d.,-]|-\$\s*)(\d[\d.,]*)/;
/** Beside other words than these, a number without a sign is none: "Consultar, pack x 6", "20 % OFF". */
const wordsForPrice = new RegExp(
  String.raw`${ofOnePiece}|(?:por|x) mayor|precio|lista|oferta|final|contado|mayorista|ARS|pesos|(?:con|sin)? iva(?: incl\w*)?`,
  'gi',
);
const otherWords = /[\p{L}%/]/u;

/** "Lista: $ 1.234,50 c/u" and "1234.5"; 0 where there are no pesos. */
function amountIn(text: string): number {
  const pesos = text.replace(dollars, ' ');
  const forms = otherWords.test(pesos.replace(wordsForPrice, ' ')) ? amounts : [...amounts, anyNumber];
  const [, amount = ''] = forms.flatMap((form) => form.exec(pesos) ?? []);
  return parseNumber(amount.replace(/[.,]+$/, '')) ?? 0;
}

/**
 * Where a page shows no barcodes, its own article numbers often stand in their place. Either can be bound to a product of the
 * shop, as that of a carton has to be.
 */
function numbersOf(text: string): { ean: string; code: string } {
  const [digits = ''] = /(?<!\d)\d{8,14}(?!\d)/.exec(text) ?? [];
  const isBarcode = digits.length >= 12 || hasCheckDigit(digits);
  return isBarcode ? { ean: digits, code: digits } : { ean: '', code: /[\w./-]*\d[\w./-]*/.exec(text)?.[0] ?? '' };
}

const hasCheckDigit = (digits: string): boolean =>
  Number(digits) > 0 && checkDigit(digits.slice(0, -1).padStart(14, '0')) === Number(digits.at(-1));

const noneLeft =
  /sin (stock|existencia)|no (hay|disponible)|agotad|out ?of ?stock|sold ?out|缺货|无货|售罄|^(no|false)$/i;

function stockIn(text: string): boolean | null {
  if (text === '') return null;
  const [count] = /\d+/.exec(text) ?? [];
  return !noneLeft.test(text) && (count === undefined || Number(count) > 0);
}
