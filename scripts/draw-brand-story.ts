// Draws the card that tells what the product's name means, client/assets/brand-story-approved.png:
//   node --import tsx scripts/draw-brand-story.ts
import { readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright';
import { drawings } from '../client/ui/look/drawings.ts';
import { chromiumArguments, chromiumPath } from './chromium.ts';

const client = join(dirname(dirname(fileURLToPath(import.meta.url))), 'client');
const style = (name: string): string =>
  readFileSync(join(client, 'ui', `${name}.css`), 'utf8').replace(/@import[^;]+;/g, '');

/** The page shows this part of the picture, and lies its buttons over what is painted at fixed places in it. */
const picture = { width: 841, height: 1386 };
/**
 * Ends at the foot of the picture, as 459 + 927 = 1386, and leaves 39 free on its left and 38 on
 * its right.
 */
const card = { left: 39, top: 459, width: 764, height: 927 };

/**
 * With 'clay' the classes are a and f-clay, so the colours come from the styles. Without a ground
 * only a remains.
 */
const path = (line: string, ground = ''): string => `<path class="a ${ground && `f-${ground}`}" d="${line}"/>`;
const at = (x: number, y: number, drawing: string, turn = 0): string =>
  `<g transform="translate(${x} ${y}) rotate(${turn})">${drawing}</g>`;

// Like the goods of the shelves: each has its foot at 0 and grows upwards.
const cypress =
  path('M-7 -40V-66H7V-40', 'clay') +
  path(
    'M0 -262C22 -222 41 -172 41 -124C41 -82 26 -58 0 -58C-26 -58 -41 -82 -41 -124C-41 -172 -22 -222 0 -262Z',
    'leaf',
  ) +
  path('M-11 -200L0 -213L11 -200M-20 -166L0 -187L20 -166M-26 -130L0 -157L26 -130M-26 -94L0 -121L26 -94') +
  path('M-33 -44H33V-34H-33Z', 'card') +
  path('M-28 -34H28L23 0H-23Z', 'clay');
const brush =
  path('M0 0C-9 -16 -10 -30 -7 -42H7C10 -30 9 -16 0 0Z', 'ink') +
  path('M-7 -54H7V-42H-7Z', 'strip') +
  path('M-5 -204H5V-54H-5Z', 'clay') +
  path('M0 -204V-216');
/**
 * The brush comes after the pool of ink, so its tip lies over it. Turned by 24 degrees about that
 * tip, it leans to the right: its upper end at 0, -216 lands near 94, -247.
 */
const inkstone =
  path('M-95 -34L-74 -74H74L95 -34Z', 'glass') +
  path('M-58 -42C-66 -42 -52 -66 -42 -66H42C52 -66 66 -42 58 -42Z', 'ink') +
  at(6, -50, brush, 24) +
  path('M-95 -34H95V0H-95Z', 'ink');

/**
 * Reaches from -9 to 49, beyond the board's 2 to 38 on both sides, so it must be drawn after the
 * board.
 */
const tag = (x: number, character: string): string =>
  `<rect class="a-tag" x="${x - 38}" y="-9" width="76" height="58" rx="5"/><text class="a-t" x="${x}" y="37" font-size="46" text-anchor="middle">${character}</text>`;
/**
 * About 206 and 542. They serve as units of the shelf's drawing and as pixels of the texts below
 * it, which agree only while the viewBox is as wide as the shelf is shown.
 */
const [left, right] = [card.width * 0.27, card.width * 0.71];

/**
 * The viewBox starts at -330 to leave room for the cypress, whose top at -262 rises to about -314
 * when scaled by 1.2.
 */
const markup = `<div class="card-picture">
  <div class="name">${drawings.seal}<span>柏砚<small>varno</small></span></div>
  <svg class="cross" viewBox="0 0 24 24"><path d="M5 5L19 19M19 5L5 19"/></svg>
  <svg class="shelf" viewBox="0 -330 ${card.width} 380">
    ${at(left, 0, `<g transform="scale(1.2)">${cypress}</g>`)}${at(right, 0, `<g transform="scale(1.2)">${inkstone}</g>`)}
    <path class="a-edge" d="M0 2H${card.width}V38H0Z"/><path class="a" d="M0 2H${card.width}M0 38H${card.width}"/>
    ${tag(left, '柏')}${tag(right, '砚')}
  </svg>
  <p style="left:${left}px"><b>四季常青</b><br>愿小店长长久久</p>
  <p style="left:${right}px"><b>磨墨记账</b><br>每一笔都清清楚楚</p>
  <p class="latin">门常开，客常来</p>
  <div class="confirm">知道了</div>
</div>`;

/**
 * The cross is placed by its middle, at shares of the card's width and height; 24 is half of its
 * 48 pixels. That puts its left edge at about 677 and its top at about 44.
 */
const look = `
  body { margin: 0; background: var(--paper); }
  .card-picture { position: absolute; left: ${card.left}px; top: ${card.top}px; width: ${card.width}px; height: ${card.height}px; }
  .card-picture > * { position: absolute; }
  .name { left: 44px; top: 40px; display: flex; align-items: center; gap: 22px; color: var(--ink); font: var(--bold) 54px/58px var(--font); letter-spacing: 6px; }
  .name .seal { width: 92px; height: 92px; }
  .name small { display: block; font: var(--regular) 28px/32px var(--font); letter-spacing: 9px; color: var(--ink-3); }
  .cross { left: ${0.9175 * card.width - 24}px; top: ${0.07335 * card.height - 24}px; width: 48px; fill: none; stroke: var(--ink-2); stroke-width: 2; }
  .shelf { left: 0; top: 160px; width: ${card.width}px; }
  .shelf .a { stroke-width: 3.2; }
  .shelf .a-tag { stroke-width: 3; }
  p { top: 560px; transform: translateX(-50%); text-align: center; font: var(--regular) 32px/46px var(--font); color: var(--ink-2); white-space: nowrap; }
  .latin { left: 50%; top: 678px; font-size: 28px; color: var(--ink-3); }
  .confirm { left: 5%; top: 84.4%; width: 90%; height: 11.4%; display: grid; place-items: center; box-sizing: border-box; border-bottom: 5px solid var(--seal-edge); border-radius: 15px; background: var(--seal); color: var(--on-seal); font: var(--bold) 34px/1 var(--font); }
`;

const executablePath = chromiumPath();
/**
 * Without a path of its own the option is left out altogether, and Playwright looks for its own
 * browser.
 */
const browser = await chromium.launch({ args: chromiumArguments, ...(executablePath ? { executablePath } : {}) });
const page = await browser.newPage({ viewport: picture });
// The look comes last, so that its rules win over equally specific ones of the shared styles.
await page.setContent(`<style>${style('tokens')}${style('components')}${look}</style>${markup}`);
writeFileSync(join(client, 'assets/brand-story-approved.png'), await page.screenshot());
await browser.close();
