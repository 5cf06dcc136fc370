import { $ } from '../../core/dom';
import { quantity } from '../../ui/numbers/amounts';
import { round2 } from '../../ui/numbers/argentine-numbers';

/** The sales figures of the editor: how they are written, and what stands there without one. */

export const promptWord = '点击查询';
const failureWord = '未读到';

export const posQuantityFormatter = {
  format: (sold: number): string => window.VarnoArgentinaNumbers?.format(round2(sold)) ?? quantity(sold, { atMost: 2 }),
};

/** The shop's today. */
const always = ['posSalesToday', 'posSales30Days'];
const chosen = ['posSalesSelected'];

function write(id: string, text: string, isBusy = false): void {
  const figure = document.getElementById(id);
  if (!figure) return;
  figure.textContent = text;
  figure.classList.toggle('loading', isBusy);
  figure.classList.toggle('failed', text === failureWord);
  figure.classList.toggle('prompt', text === promptWord);
  figure.ariaBusy = isBusy ? 'true' : null;
}

/** Writes into the figures of today and of thirty days, or into that of the chosen range alone. */
export function setPosSalesReadState(text = '—', busy = false, selectedOnly = false): void {
  for (const id of selectedOnly ? chosen : always) write(id, text, busy);
}

export interface RangeFigures {
  /** Every figure that the read is for. */
  always: boolean;
  selected: boolean;
}

export function showReading({ always, selected }: RangeFigures): void {
  if (always) setPosSalesReadState('', true);
  if (selected) setPosSalesReadState('', true, true);
}

export function showFailed({ always, selected }: RangeFigures): void {
  if (always) setPosSalesReadState(failureWord);
  if (selected) setPosSalesReadState(failureWord, false, true);
}

export function showUsualQuantities(today = 0, last30Days = 0): void {
  write('posSalesToday', posQuantityFormatter.format(today));
  write('posSales30Days', posQuantityFormatter.format(last30Days));
}

export function showSelectedQuantity(label: string | undefined, quantity = 0): void {
  $('#posSalesSelectedLabel')?.replaceChildren(label || '所选范围');
  write('posSalesSelected', posQuantityFormatter.format(quantity));
}

export const areUsualQuantitiesAwaited = (): boolean => $('#posSales30Days')?.ariaBusy === 'true';

export function hasUsualQuantities(): boolean {
  return !['', '—', failureWord].includes($('#posSales30Days')?.textContent ?? '');
}

export function showSelectedCard(isShown: boolean): void {
  $('#posSalesSelectedCard')?.classList.toggle('hidden', !isShown);
}

export function tellSalesStatus(text: string): void {
  $('#posSalesStatus')?.replaceChildren(text);
}

/** Back to no choice: only today and the thirty days are shown. */
export function forgetChosenRange(): void {
  const range = $<HTMLSelectElement>('#posSalesRange');
  if (range) range.value = '';
  $('#posSalesCustom')?.classList.add('hidden');
  showSelectedCard(false);
  setPosSalesReadState('—', false, true);
}
