/*
 * Picks the picture for a row of the choice dialogs from the filter's name and the row's code.
 * Directions, stores and statuses get a drawn icon, partly with a tone; terminals, channels and
 * funding sources go through moneyPicture().
 */
import { html, type Markup, rawHtml } from '../../core/dom';
import { type IconName, icon } from '../../ui/look/icons';
import { fundingLooks } from '../console-state/funding';
import { moneyPicture } from '../totals/pictograms';
import type { PhoneFilterName } from './chosen';

const sources = new Map<string, string>(Object.entries(fundingLooks).map(([code, look]) => [code, look.icon]));

type Tone = '' | 'is-good' | 'is-waiting' | 'is-bad';

const drawn = (name: IconName, tone: Tone = ''): Markup =>
  html`<span class="option-dialog-glyph ${tone}">${rawHtml(icon(name))}</span>`;

const directions: Readonly<Record<string, Markup>> = {
  '': drawn('transfer'),
  income: drawn('down', 'is-good'),
  expense: drawn('up'),
};

function statusPicture(codes: string): Markup {
  // Statuses that share a name come joined by commas, and the first decides for them all:
  // "rejected,cancelled" gets the cross of `rejected`. A status in neither list gets the neutral
  // picture.
  const [first = ''] = codes.split(',');
  if (first === 'approved') return drawn('check', 'is-good');
  if (['pending', 'in_process', 'authorized', 'in_mediation'].includes(first)) return drawn('history', 'is-waiting');
  return ['rejected', 'cancelled', 'refunded', 'charged_back'].includes(first)
    ? drawn('close', 'is-bad')
    : drawn('all');
}

/** What stands before a choice; "" is the choice of them all. */
export function choicePicture(name: PhoneFilterName, code: string): Markup {
  if (name === 'direction') return directions[code] ?? drawn('transfer');
  if (name === 'store') return drawn('overview');
  if (name === 'pos') return html`<span class="option-dialog-glyph">${moneyPicture('point', 'point')}</span>`;
  // Stands after direction, store and terminal, which have a picture of their own for "", and
  // before the lookups below, which need a real code.
  if (!code || code === 'unknown') return drawn('all');
  if (name === 'status') return statusPicture(code);
  const picture = name === 'funding' ? (sources.get(code) ?? '') : code;
  return html`<span class="option-dialog-glyph">${moneyPicture(picture, 'card')}</span>`;
}
