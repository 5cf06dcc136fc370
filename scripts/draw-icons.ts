// Draws the pictures in client/assets/icons, and the logo beside them, from the program's own seal and icons:
//   node --import tsx scripts/draw-icons.ts
import { readFileSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright';
import { methodPictures } from '../client/checkout/payment-methods/pictures.ts';
import { drawings } from '../client/ui/look/drawings.ts';
import { icon } from '../client/ui/look/icons.ts';
import { type PaymentMethod, paymentMethods } from '../contract/checkout.ts';
import { chromiumArguments, chromiumPath } from './chromium.ts';

const client = join(dirname(dirname(fileURLToPath(import.meta.url))), 'client');
const tokens = readFileSync(join(client, 'ui/look/tokens.css'), 'utf8');
/**
 * Only the lines are taken, as each icon brings a ground of its own. If the seal has no such path,
 * the icons show the bare ground.
 */
const sealLines = /<path class="seal-lines"[^>]*>/.exec(drawings.seal)?.[0] ?? '';

/** What an icon shows, and the rectangle of the picture that the checkout cuts out for it. */
type Placed = [drawing: string, x: number, y: number, width: number, height: number];

/**
 * Has the form that placed() searches for: a path whose first attribute is d.
 */
const line = (path: string): string => `<path d="${path}"/>`;
const methodDrawings: Readonly<Record<PaymentMethod, string>> = {
  qr: icon('qr'),
  transfer: icon('transfer'),
  pvs: line('M2 6H22V18H2ZM5 9H12V15H5ZM14.5 10H16M18 10H19.5M14.5 14H16M18 14H19.5'),
  mercado_pago: icon('wallet'),
  point: icon('terminal'),
  cuenta_dni: icon('dni'),
  pesos: icon('cash'),
  dollars: icon('dollar'),
  credit: icon('card'),
  debit: line('M2 5H22V19H2ZM6 9H11V13H6ZM14 15H18'),
  fiado: icon('book'),
  coupon: icon('coupon'),
};

/** Each icon fills three quarters of the square that its rectangle is shown in. */
function placed([drawing, x, y, width, height]: Placed): string {
  // Measured by the longer side, so an icon may reach beyond the shorter one. A rectangle of 80 by
  // 40 at 10, 20 gives a size of 60, with left 20 and top 10.
  const size = Math.max(width, height) * 0.75;
  const left = x + (width - size) / 2;
  const top = y + (height - size) / 2;
  // Takes the first path alone; whatever else an icon consists of is not drawn.
  const lines = /<path d=[^>]*>/.exec(drawing)?.[0] ?? '';
  return `<svg x="${left}" y="${top}" width="${size}" height="${size}" viewBox="0 0 24 24">${lines}</svg>`;
}

const payment = (icons: Placed[]): string =>
  `<g fill="none" stroke="var(--ink-2)" stroke-width="2" stroke-linejoin="miter">${icons.map(placed).join('')}</g>`;
/**
 * Has no width or height, so it fills the picture around it, and one drawing serves 144, 192 and
 * 512 pixels.
 */
const seal = (ground: string, viewBox: string): string =>
  `<svg viewBox="${viewBox}" fill="none" stroke="var(--on-slab)" stroke-width="2.7">${ground}${sealLines}</svg>`;
const sealGround =
  '<path d="M7 1H33Q39 1 39 7V33Q39 39 33 39H7Q1 39 1 33V7Q1 1 7 1Z" fill="var(--seal)" stroke="none"/>';
// A phone may cut a mask of any shape out of this one, so the lines keep to the middle.
const wholeGround = '<path d="M-40 -40H80V80H-40Z" fill="var(--seal)" stroke="none"/>';
/**
 * The blue shape comes first and lies behind the lines of the icon.
 */
const bank = `<svg viewBox="0 0 24 24" fill="none" stroke="var(--blue-ink)" stroke-width="2">
  <path d="M3 9L12 3L21 9ZM5 9H19V18H5Z" fill="var(--blue)" stroke="none"/>${/<path d=[^>]*>/.exec(icon('bank'))?.[0]}</svg>`;

type Drawn = [name: string, width: number, height: number, drawing: string];

/** Several ways to pay share a picture. */
const paymentPictures = new Map(
  paymentMethods.map((method): [string, Drawn] => {
    const { path, imageWidth, imageHeight } = methodPictures[method];
    // Gathers all methods that are cut out of the same picture. Each of them sets the same key of
    // the map with the same content, so the picture is drawn just once.
    const icons = paymentMethods.filter((other) => methodPictures[other].path === path).map(placedMethod);
    return [path, [basename(path, '.png'), imageWidth, imageHeight, payment(icons)]];
  }),
);

/**
 * Called while the map above is being built, which works because function declarations are
 * hoisted. The constant methodDrawings is not, and has to stay above the map.
 */
function placedMethod(method: PaymentMethod): Placed {
  const { x, y, width, height } = methodPictures[method].crop;
  return [methodDrawings[method], x, y, width, height];
}

/**
 * The maskable icon shows 52 units instead of 40, so the seal's square takes up about 77% of the
 * edge, and its ground reaches far past all sides. A name with ../ lands in assets, beside the
 * icons folder.
 */
const pictures: Drawn[] = [
  ['startup-icon-192', 192, 192, seal(sealGround, '0 0 40 40')],
  ['startup-icon-512', 512, 512, seal(sealGround, '0 0 40 40')],
  ['startup-icon-maskable-512', 512, 512, seal(wholeGround, '-6.5 -6 52 52')],
  ...paymentPictures.values(),
  ['funding-bank-account', 96, 96, bank],
  ['../lumatra-logo', 144, 144, seal(sealGround, '0 0 40 40')],
];

const executablePath = chromiumPath();
const browser = await chromium.launch({ args: chromiumArguments, ...(executablePath ? { executablePath } : {}) });
const page = await browser.newPage();
for (const [name, width, height, drawing] of pictures) {
  // The screenshot is as large as the viewport, so this has to be set anew for each picture.
  await page.setViewportSize({ width, height });
  // The drawings name their colours as variables such as --seal, which have no value without the
  // tokens.
  await page.setContent(
    `<style>${tokens} body{margin:0;background:none} body>svg{display:block}</style>
     <svg width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">${drawing}</svg>`,
  );
  writeFileSync(join(client, 'assets/icons', `${name}.png`), await page.screenshot({ omitBackground: true }));
}
await browser.close();
