// Draws the pictures of the calendar's days, client/assets/calendar-photos/, on nothing, so that they lie on any ground:
//   node --import tsx scripts/draw-calendar-photos.ts
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { createCanvas, loadImage } from '@napi-rs/canvas';
import { chromium } from 'playwright';
import { argentinaPhotos } from './calendar-photos/argentina.ts';
import { chinaPhotos } from './calendar-photos/china.ts';
import { grounds, type Photo } from './calendar-photos/shapes.ts';
import { chromiumArguments, chromiumPath } from './chromium.ts';

const edge = 360;

/**
 * The disc reaches from 158 to 502 across and from 8 to 352 down, which leaves 12 units free on
 * each side. The drawing follows it in the markup and so lies on top.
 */
const svg = ({ ground, drawing }: Photo): string =>
  `<svg width="${edge}" height="${edge}" viewBox="146 -4 368 368" stroke-linejoin="round" stroke-linecap="round">
    <circle cx="330" cy="180" r="172" fill="${grounds[ground]}"/>${drawing}
  </svg>`;

const folder = join(dirname(dirname(fileURLToPath(import.meta.url))), 'client/assets/calendar-photos');
mkdirSync(folder, { recursive: true });
const executablePath = chromiumPath();
const browser = await chromium.launch({ args: chromiumArguments, ...(executablePath ? { executablePath } : {}) });
const page = await browser.newPage({ viewport: { width: edge, height: edge } });
// Were a name in both collections, the Argentine drawing would take the place of the Chinese one.
for (const [name, photo] of Object.entries({ ...chinaPhotos, ...argentinaPhotos })) {
  await page.setContent(`<style>body { margin: 0 } svg { display: block }</style>${svg(photo)}`);
  const canvas = createCanvas(edge, edge);
  // The screenshot is a PNG, which the canvas turns into WebP. Without omitBackground the corners
  // round the disc would be white instead of clear.
  canvas.getContext('2d').drawImage(await loadImage(await page.screenshot({ omitBackground: true })), 0, 0);
  writeFileSync(join(folder, `${name}.webp`), await canvas.encode('webp', 80));
}
await browser.close();
