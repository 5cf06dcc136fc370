import { type Markup, rawHtml, setHtml } from '../../core/dom';
import { putLast } from '../../ui/reorder/lists';
import { columnsSignature, rememberInLine } from '../columns/table';
import type { InquiryTablePreferences } from '../services';

/**
 * What each row on screen was made from. A row that would say the same stays as it is: while the user scrolls, only the
 * rows that come into view are made, and the focus stays where it was.
 */
const madeFrom = new WeakMap<Element, string>();

function makeRows(rows: readonly Markup[]): HTMLElement[] {
  const template = document.createElement('template');
  setHtml(template, rawHtml(rows.join('')));
  return [...template.content.children].filter((child) => child instanceof HTMLElement);
}

/** Takes the rows on screen that say what is wanted, each once. */
function reusableRows(body: HTMLElement, rows: readonly Markup[]): (HTMLElement | undefined)[] {
  const present = new Map<string, HTMLElement[]>();
  for (const child of body.children) {
    const markup = madeFrom.get(child);
    if (markup === undefined || !(child instanceof HTMLElement)) continue;
    const same = present.get(markup);
    if (same) same.push(child);
    else present.set(markup, [child]);
  }
  return rows.map(({ text }) => present.get(text)?.shift());
}

/** Shows these rows and no others; answers their elements. */
export function drawRows(
  body: HTMLElement,
  rows: readonly Markup[],
  preferences: InquiryTablePreferences,
): HTMLElement[] {
  const reused = reusableRows(body, rows);
  const made = makeRows(rows.filter((_, index) => !reused[index])).values();
  const drawn = reused.flatMap((row) => row ?? made.next().value ?? []);
  for (const [index, row] of drawn.entries()) madeFrom.set(row, rows[index]?.text ?? '');
  rememberInLine(drawn, columnsSignature(preferences));
  if (reused.some(Boolean)) {
    const wanted = new Set<Element>(drawn);
    for (const child of [...body.children]) if (!wanted.has(child)) child.remove();
    putLast(body, drawn);
  } else body.replaceChildren(...drawn);
  return drawn;
}

/** The row was changed by hand: it is made anew the next time. */
export function forgetDrawnRow(row: Element): void {
  madeFrom.delete(row);
}
