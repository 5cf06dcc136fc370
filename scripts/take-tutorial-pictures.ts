// Takes the tutorial's pictures, client/assets/tutorial/screenshots/, in a demonstration shop, and notes in
// client/ui/tutorial/places.css where their arrows point. Run it when a screen looks different:
//   node --import tsx scripts/take-tutorial-pictures.ts
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { createCanvas, loadImage } from '@napi-rs/canvas';
import { type Browser, chromium, type Page } from 'playwright';
import { phone, signIn } from '../journeys/shop.ts';
import { launchShop, type ShopProcess } from '../journeys/shop-process.ts';
import { buildClient } from './build.ts';
import { chromiumArguments, chromiumPath } from './chromium.ts';
import { palettePng } from './tutorial-pictures/palette-png.ts';
import { screens } from './tutorial-pictures/screens.ts';

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const pictures = join(root, 'client/assets/tutorial/screenshots');
const time = '2026-09-07T18:00:00-03:00';
/** As much of the screen as the manual shows in its true size on a phone. */
const shown = { width: phone.width, height: 470 };
const sharpness = 2;
/** Every device loads the pictures with every release. */
const largestPicture = 60_000;

const folder = mkdtempSync(join(tmpdir(), 'tutorial-'));
const client = join(folder, 'client');
// A version of its own: the next release changes no picture.
await buildClient({ outDir: client, version: '1.0.0' });
const executablePath = chromiumPath();
const browser = await chromium.launch({ args: chromiumArguments, ...(executablePath ? { executablePath } : {}) });
const shop = await launchShop({
  client,
  dataDir: join(folder, 'data'),
  host: 'android',
  env: {
    PICTURE_TIME: time,
    NODE_OPTIONS: `--import=${pathToFileURL(join(root, 'scripts/tutorial-pictures/slow-clock.mjs'))}`,
  },
});
try {
  mkdirSync(pictures, { recursive: true });
  const places: string[] = [];
  for (const [name, { open, last, arrows }] of Object.entries(screens)) {
    const page = await openPhone(browser, shop, name !== 'install');
    await open(page);
    await page.locator(last).filter({ visible: true }).first().waitFor();
    await pageStands(page);
    const tips = await Promise.all(
      Object.entries(arrows).map(async ([step, to]) => ({ step, ...(await tipAt(page, to)) })),
    );
    const top = topOfPicture(name, tips);
    writeFileSync(join(pictures, `${name}.png`), await takePicture(page, name, top));
    for (const { step, x, y } of tips) places.push(place(`${name}-${step}`, x / shown.width, (y - top) / shown.height));
    await page.context().close();
  }
  const about = '/* Where the arrows point. Written by scripts/take-tutorial-pictures.ts */\n';
  writeFileSync(join(root, 'client/ui/tutorial/places.css'), about + places.join(''));
} finally {
  await browser.close();
  await shop.stop();
  rmSync(folder, { recursive: true, force: true });
}

async function openPhone(browser: Browser, shop: ShopProcess, isSignedIn: boolean): Promise<Page> {
  const context = await browser.newContext({
    viewport: phone,
    deviceScaleFactor: sharpness,
    hasTouch: true,
    reducedMotion: 'reduce',
    timezoneId: 'America/Argentina/Buenos_Aires',
    serviceWorkers: 'block',
  });
  const page = await context.newPage();
  await page.clock.setFixedTime(time);
  if (isSignedIn) await signIn(page, shop, 'demo', '演示手机');
  await page.goto(`${shop.url}/${isSignedIn ? 'app' : 'login'}`);
  if (isSignedIn) {
    await page.locator('#posSyncButton', { hasText: '已连接' }).waitFor();
    // The tutorial's own program comes last: all that adds something to a screen is there.
    await page.waitForFunction(`'VarnoTutorial' in window`);
  }
  return page;
}

/** Nothing is being read, no message covers the page, and it has looked the same for a second. */
async function pageStands(page: Page): Promise<void> {
  const passing = page.locator('.bones, [aria-busy="true"], .ui-toast').filter({ visible: true });
  await passing.first().waitFor({ state: 'hidden' });
  for (let before = ''; ; ) {
    const now = (await page.screenshot({ animations: 'disabled' })).toString('base64');
    if (now === before) return;
    before = now;
    await page.waitForTimeout(1000);
  }
}

/** Just before what it points at, but never so far left that its words would leave the picture. */
async function tipAt(page: Page, selector: string): Promise<{ x: number; y: number }> {
  const box = await page.locator(selector).filter({ visible: true }).first().boundingBox();
  if (!box) throw new Error(`Nothing on screen is ${selector}.`);
  return { x: Math.max(box.x - 3, 22), y: box.y + box.height / 2 };
}

/** From the top of the screen where that shows both arrows, else as far down as they need. */
function topOfPicture(name: string, tips: readonly { y: number }[]): number {
  const heights = tips.map(({ y }) => y);
  const lowest = phone.height - shown.height;
  const top = Math.min(lowest, Math.round(Math.max(0, Math.max(...heights) + 64 - shown.height)));
  if (Math.min(...heights) - top < 40) throw new Error(`The arrows of ${name} are too far from each other.`);
  return top;
}

async function takePicture(page: Page, name: string, top: number): Promise<Buffer> {
  const screen = await loadImage(await page.screenshot({ clip: { x: 0, y: top, ...shown }, animations: 'disabled' }));
  const canvas = createCanvas(screen.width, screen.height).getContext('2d');
  canvas.drawImage(screen, 0, 0);
  const { width, height, data } = canvas.getImageData(0, 0, screen.width, screen.height);
  const picture = palettePng({ width, height, dots: data });
  console.log(`${name}: ${picture.length} bytes`);
  if (picture.length > largestPicture) throw new Error(`The picture of ${name} is too large: ${picture.length} bytes.`);
  return picture;
}

function place(callout: string, x: number, y: number): string {
  const percent = (share: number): string => `${Number((share * 100).toFixed(1))}%`;
  return `[data-callout="${callout}"] {\n  left: ${percent(x)};\n  top: ${percent(y)};\n}\n`;
}
