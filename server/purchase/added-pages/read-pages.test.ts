/*
 * Drives readPages from end to end: each test serves small HTML pages from a local site, lets the
 * generator run out and compares the collected offers and the final outcome. The helpers card and
 * next build markup that fits the shared rule, and site serves it by address. The tables further
 * down feed one price, stock, number or charset at a time through the whole path, so they also
 * cover how product cards are parsed.
 */
import type { RequestListener } from 'node:http';
import { expect, test } from 'vitest';
import type { RunOutcome, SupplierOffer } from '../runs/runs';
import type { PageRule } from './page-rule';
import { readPages } from './read-pages';
import { openSite } from './site-under-test';

const rule: PageRule = {
  product: '.producto',
  name: 'h3',
  price: '.precio',
  barcode: { selector: '[data-ean]', attribute: 'data-ean' },
  stock: '.stock',
  next_page: 'a.siguiente',
};

interface Reading {
  offers: SupplierOffer[];
  outcome: RunOutcome;
}

/**
 * The site's own origin is passed as the permitted one, so any other local address that a page
 * links to is refused. `start` needs its leading slash, as origin ends without one.
 */
async function read(answer: RequestListener, start = '/', by = rule): Promise<Reading> {
  const { origin, close } = await openSite(answer);
  try {
    const pages = readPages(origin + start, by, origin);
    const offers: SupplierOffer[] = [];
    for (;;) {
      const page = await pages.next();
      // Offers arrive through yield and the outcome through return, so the value means something
      // else once done is true.
      if (page.done) return { offers, outcome: page.value };
      offers.push(...page.value);
    }
  } finally {
    // In finally, so that the site is closed even when the reading throws.
    await close();
  }
}

const price = '<b class="precio">$ 100</b>';
/**
 * A card gets $ 100 unless `more` brings a price of its own, because readPages leaves out products
 * without one.
 */
const card = (name: string, more = ''): string =>
  `<li class="producto"><h3>${name}</h3>${more}${more.includes('"precio"') ? '' : price}</li>`;
const next = (address: string): string => `<a class="siguiente" href="${address}">Siguiente</a>`;
/** By their addresses; what isn't there is a 404. */
const site =
  (pages: Readonly<Record<string, string>>): RequestListener =>
  ({ url = '' }, reply) => {
    // The key is the path with its query, as the request carries it; a fragment such as #productos
    // never reaches the site.
    const page = pages[url];
    reply.writeHead(page === undefined ? 404 : 200, { 'content-type': 'text/html; charset=utf-8' }).end(page);
  };
const names = ({ offers }: Reading): string[] => offers.map(({ name }) => name);

test('all pages are read, whatever their links are relative to', async () => {
  const reading = await read(
    site({
      '/lista/yerba?orden=nombre': card('Yerba 500 g') + next('yerba/2#productos'),
      '/lista/yerba/2': `<base href="/tienda/">${card('Yerba 1 kg', '<a href="p/7?x=1">Ver</a>')}${next('3')}`,
      '/tienda/3': card('Yerba 2 kg') + next('javascript:void(0)'),
    }),
    '/lista/yerba?orden=nombre',
  );
  // 'yerba/2' is relative to /lista/yerba and gives /lista/yerba/2. There the base tag turns '3'
  // into /tienda/3, whose javascript: link is no web address and so ends the reading.
  expect(names(reading)).toEqual(['Yerba 500 g', 'Yerba 1 kg', 'Yerba 2 kg']);
  expect(reading.offers[1]?.url).toMatch(/^http:\/\/127\.0\.0\.1:\d+\/tienda\/p\/7\?x=1$/);
  expect(reading.outcome).toEqual({ status: 'completed' });
});

test('links of megabytes aren’t kept with the products', async () => {
  // A million characters are far beyond the 2000 that a link may have, so the offer loses its url
  // but not its place.
  const endless = `<a href="/${'a'.repeat(1e6)}">Ver</a>`;
  const [offer] = (await read(site({ '/': card('Yerba', endless) }))).offers;
  expect([offer?.name, offer?.url]).toEqual(['Yerba', undefined]);
});

// The first two rows end at an address already seen, the fragment having been cut off. In the
// third, /2 shows nothing new, so /3, which would be a 404, is never asked for.
test.each<[string, Readonly<Record<string, string>>]>([
  ['links to itself', { '/': card('A') + next('/#arriba') }],
  ['leads back to the first', { '/': card('A') + next('/2'), '/2': card('B') + next('/') }],
  ['is shown again under a new number', { '/': card('A') + next('/2'), '/2': card('A') + next('/3') }],
])('a last page that %s ends the reading', async (_what, pages) => {
  const reading = await read(site(pages));
  expect([...new Set(names(reading))]).toEqual(names(reading));
  expect(reading.outcome).toEqual({ status: 'completed' });
});

test('a site without an end is left after five hundred pages', async () => {
  // Each card is named after its address, so every page has something new. Number('') is 0, which
  // makes '/' lead to '/1'.
  const { offers, outcome } = await read(({ url = '' }, reply) =>
    reply.end(card(url) + next(`/${Number(url.slice(1)) + 1}`)),
  );
  expect([offers.length, outcome.status]).toEqual([500, 'partial']);
});

// What was read before a failure decides the status: a 404 on page 2 is partial, on page 1 failed.
// In the last row B and C have no pesos, since dollar amounts are removed first, and both are
// counted.
test.each<[RunOutcome['status'], RegExp, string[], Readonly<Record<string, string>>]>([
  ['partial', /^第 2 页没有读到：网站回答了错误 404。/, ['A'], { '/': card('A') + next('/2') }],
  ['partial', /本机或局域网/, ['A'], { '/': card('A') + next('http://127.0.0.1:9/') }],
  ['failed', /404/, [], {}],
  ['needs_attention', /没有找到商品/, [], { '/': '<p>Estamos renovando la tienda</p>' }],
  ['needs_attention', /没有读到价格/, [], { '/': card('A', '<b class="precio">Consultar</b>') }],
  [
    'completed',
    /有 2 件商品没有比索价格/,
    ['A'],
    { '/': card('A') + card('B', '<b class="precio">Consultar</b>') + card('C', '<b class="precio">USD 3,50</b>') },
  ],
])('a reading that is %s says why: %s', async (status, error, offered, pages) => {
  const reading = await read(site(pages));
  expect(names(reading)).toEqual(offered);
  expect(reading.outcome).toEqual({ status, error: expect.stringMatching(error) });
});

// undefined stands for a price read as 0, which keeps the product out. The amount for one piece
// goes first: 'x6 $ 6.000,00 | c/u $ 1.000,00' gives 1000. A number without a sign counts only
// beside words known to go with prices, so 'Pack x 6' gives none.
test.each<[string, number | undefined]>([
  ['$ 1.234,50', 1234.5],
  ['$1.234', 1234],
  ['1234.5', 1234.5],
  ['1,234.50', 1234.5],
  ['0,99', 0.99],
  ['0.750', 0.75],
  ['12 x $ 980,00 c/u.', 980],
  ['$&nbsp;12.345.', 12_345],
  ['$ 1.234<sup>50</sup>', 1234.5],
  ['<i>$</i> <span>1</span><span>.</span><span>234</span><span>,</span><span>50</span>', 1234.5],
  ['<del>$ 2.000</del> <ins>$ 1.500</ins>', 1500],
  ['x6 $ 6.000,00 | c/u $ 1.000,00', 1000],
  ['Caja $ 6.000 - $ 1.000 c/u', 1000],
  ['Lista - $ 1.000', 1000],
  ['USD 1,20 / $ 1.740', 1740],
  ['$ 1.740 USD 1,20', 1740],
  ['Precio x mayor: 980 + IVA', 980],
  ['Sin precio', undefined],
  ['Consultar - Pack x 6', undefined],
  ['Llamar al 0810 555 1234', undefined],
  ['20% OFF', undefined],
  ['Agotado hasta el 12/01', undefined],
  ['U$S 3,50', undefined],
  ['3,50 dólares', undefined],
  ['-5,00', undefined],
  ['-$ 500', undefined],
])('%s is read as %s pesos', async (shown, price) => {
  // Otro holds place 0, so A stands at 1 or is missing.
  const { offers } = await read(
    site({ '/': card('Otro', '<b class="precio">$ 1</b>') + card('A', `<p class="precio">${shown}</p>`) }),
  );
  expect(offers[1]?.price).toBe(price);
});

// Without a .stock element the text is empty and the stock unknown. Words outweigh digits: 'Sin
// stock hasta el 12/01' is false in spite of its 12.
test.each<[string, boolean | null]>([
  ['', null],
  ['<i class="stock">Disponible</i>', true],
  ['<i class="stock">24 unidades</i>', true],
  ['<i class="stock">0</i>', false],
  ['<i class="stock">Sin stock hasta el 12/01</i>', false],
  ['<i class="stock">AGOTADO</i>', false],
])('%s stands for a stock of %s', async (shown, inStock) => {
  expect((await read(site({ '/': card('A', shown) }))).offers[0]?.inStock).toBe(inStock);
});

// Twelve digits or more pass by length alone, while eight need a correct check digit: 77900364 has
// one, 77900361 doesn't and stays a mere article number.
test.each<[string, { ean: string; code: string }]>([
  ['EAN: 7790387013627', { ean: '7790387013627', code: '7790387013627' }],
  ['77900364', { ean: '77900364', code: '77900364' }],
  ['Art. 77900361', { ean: '', code: '77900361' }],
  ['Cód. 10-443/B', { ean: '', code: '10-443/B' }],
  ['', { ean: '', code: '' }],
])('“%s” where the barcode stands is %j', async (shown, numbers) => {
  const { offers } = await read(site({ '/': card('A', `<i data-ean="${shown}"></i>`) }));
  expect(offers[0]).toMatchObject(numbers);
});

// The last row names no charset at all. Its bytes still mustn't be taken for UTF-8, in which Ñ as
// the single byte 0xD1 isn't valid.
test.each<[string, string]>([
  ['text/html; charset=ISO-8859-1', ''],
  ['text/html', '<meta charset="iso-8859-1">'],
  ['text/html', ''],
])('names keep their letters on an old page (%s%s)', async (type, meta) => {
  const { offers } = await read((_request, reply) =>
    reply.writeHead(200, { 'content-type': type }).end(Buffer.from(meta + card('Ñoquis de sémola'), 'latin1')),
  );
  expect(offers[0]?.name).toBe('Ñoquis de sémola');
});
