import { html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { type IconName, icon } from '../../ui/look/icons';
import type { StagedPrintRow } from '../services';

/** One label in the list, with what can be done about it. */

export const cardActions = ['print', 'check', 'remove'] as const;
export type CardAction = (typeof cardActions)[number];

export interface ListedPrint {
  row: StagedPrintRow;
  isSending: boolean;
}

interface Stage {
  /** In the button, where nothing else says what it is about. */
  label: string;
  words: string;
  look: string;
  sign: IconName;
  actions: readonly CardAction[];
}

const stages = {
  sending: { label: '正在打印', words: '正在打印', look: 'plain', sign: 'refresh', actions: [] },
  waiting: { label: '待打印', words: '待打印', look: 'wait', sign: 'history', actions: ['print'] },
  attention: { label: '待核对打印', words: '待核对', look: 'bad', sign: 'warn', actions: ['check', 'remove'] },
} as const satisfies Record<string, Stage>;

const keyTexts: Record<CardAction, string> = { print: '现在打印', check: '去打印页核对', remove: '移除提示' };
const printers = { bluetooth: '手机打印', computer: '电脑打印', none: '' };

/** One that an earlier page was at may have come out or not. */
export function stageOf({ row, isSending }: ListedPrint): Stage {
  if (isSending) return stages.sending;
  return row.state === 'waiting' ? stages.waiting : stages.attention;
}

/** "待打印 3 件 · 待核对打印 1 件"; empty without rows. */
export function countText(prints: readonly ListedPrint[]): string {
  const counts = new Map<string, number>();
  for (const { label } of prints.map(stageOf)) counts.set(label, (counts.get(label) ?? 0) + 1);
  return [...counts].map(([label, number]) => `${label} ${number} 件`).join(' · ');
}

function markupOf(print: ListedPrint): Markup {
  const { barcode, target, error } = print.row;
  const { words, look, sign, actions } = stageOf(print);
  return html`<h3>${barcode}</h3>
    <p class="pending-save-state">
      <span>${printers[target]}</span>
      <span class="state ${look}">${rawHtml(icon(sign, 'small'))}${words}</span>
    </p>
    ${error && html`<p class="pending-save-notes">${error}</p>`}
    <div class="pending-save-keys">
      ${actions.map((action) => html`<button class="key" type="button" data-print-action="${action}">${keyTexts[action]}</button>`)}
    </div>`;
}

/** What each card was drawn from: one that says the same stays, with a finger on its keys. */
const sources = new WeakMap<Element, string>();

export function drawCards(list: Element, prints: readonly ListedPrint[]): void {
  const before = new Map([...list.children].map((card) => [sources.get(card), card]));
  const after = prints.map((print) => {
    const source = JSON.stringify([print.row.id, markupOf(print).text]);
    const known = before.get(source);
    if (known) return known;
    const card = document.createElement('li');
    card.dataset.printRow = print.row.id;
    setHtml(card, markupOf(print));
    sources.set(card, source);
    return card;
  });
  const isSame = after.length === list.childElementCount && after.every((card, index) => card === list.children[index]);
  if (!isSame) list.replaceChildren(...after);
}
