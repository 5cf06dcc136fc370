/*
 * Launches a shop with 200,000 products and times keyword searches in it, those that find nothing
 * apart from those that find much. One search goes ahead untimed, so that its extra work falls on
 * none of the figures.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { inquiryPaths } from '../../contract/inquiry.ts';
import { launchShop, password } from '../../journeys/shop-process.ts';
import { Visitor } from '../../server/shop-under-test.ts';
import type { Figure } from './figures.ts';
import { timeQuestions } from './questions.ts';

const productCount = 200_000;

/** A wholesaler's catalogue: what stands nowhere in it is known as soon as what stands everywhere. */
export async function measureSearch(): Promise<Figure[]> {
  const shop = await launchShop({
    dataDir: mkdtempSync(join(tmpdir(), 'bench-shop-')),
    env: { DEMO_PRODUCTS: String(productCount) },
  });
  try {
    const owner = new Visitor(shop.url);
    await owner.signIn('demo', 'bench-owner', password);
    // Encoding matters for the search of two words: "leche zzz" goes out as leche%20zzz.
    const search = (text: string): string =>
      `${inquiryPaths.search}?q=${encodeURIComponent(text)}&mode=keyword&limit=51`;
    // The first one reads all products.
    await owner.get(search('a'));
    // Two groups because each has an aim of its own: 5 ms for nothing found, 20 ms for a first
    // page.
    const nowhere = { 'a word that stands nowhere': search('zzz'), 'two, one of them in many': search('leche zzz') };
    const found = { 'the first page of a word': search('leche'), 'of a part of nearly all': search('a') };
    return [
      { name: 'products', value: productCount, unit: '' },
      ...(await timeQuestions(owner, nowhere, 'at most 5')).figures,
      ...(await timeQuestions(owner, found, 'at most 20')).figures,
    ];
  } finally {
    await shop.stop();
  }
}
