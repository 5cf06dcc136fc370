/*
 * Turns rows into list items and touches the page only where something changed. `drawRows`
 * compares the JSON of each row with what the present elements were drawn from, keeps the equal
 * ones and builds the others. `toggleNotes` then works on the built markup alone, finding a row's
 * notes through the id in its key's aria-controls.
 */
import { html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { type IconName, icon } from '../../ui/look/icons';
import type { JobAction, Stage, StageTone } from './job-stages';

/** One save or one kept change in the list. */
export interface ListRow {
  /** Tells it from the other rows; a job's row has the job's id. */
  key: string;
  title: string;
  barcode: string;
  stage: Stage;
  notes: string[];
  keys: { action: JobAction; text: string }[];
}

const looks: Record<StageTone, [classes: string, sign: IconName]> = {
  done: ['ok', 'check'],
  sending: ['plain', 'refresh'],
  queued: ['wait', 'history'],
  waiting: ['wait', 'refresh'],
  attention: ['bad', 'warn'],
};

function rowMarkup({ title, barcode, stage, notes, keys }: ListRow, index: number): Markup {
  const [classes, sign] = looks[stage.tone];
  const notesId = `productSaveNotes${index}`;
  // Names and notes go in as plain values and stay words; only the icon passes as raw markup.
  return html`<h3>${title || barcode}</h3>
    <p class="pending-save-state">
      <span>${barcode}</span>
      <span class="state ${classes}" data-tone="${stage.tone}">${rawHtml(icon(sign, 'small'))}${stage.words}</span>
    </p>
    <p class="pending-save-notes" id="${notesId}" hidden>${notes.join('\n')}</p>
    <div class="pending-save-keys">
      ${
        notes.length > 0 &&
        html`<button class="key bare" type="button" data-save-notes aria-expanded="false" aria-controls="${notesId}">详情</button>`
      }
      ${keys.map(({ action, text }) => html`<button class="key" type="button" data-save-action="${action}">${text}</button>`)}
    </div>`;
}

/**
 * Counts up with each row built instead of using its position, so a new row can't share its notes
 * id with an older one that was kept.
 */
let drawn = 0;

function buildRow(row: ListRow): HTMLElement {
  const element = document.createElement('li');
  element.dataset.saveRow = row.key;
  drawn += 1;
  setHtml(element, rowMarkup(row, drawn));
  return element;
}

/** What each row was drawn from. */
const sources = new WeakMap<Element, string>();

/** Rows that say the same as before stay as they are, with their notes open and a finger on their keys. */
export function drawRows(list: Element | null, rows: readonly ListRow[]): void {
  if (!list) return;
  const before = new Map([...list.children].map((element) => [sources.get(element), element]));
  const after = rows.map((row) => {
    // The row's key is part of this text, which keeps two jobs with the same name and state apart.
    const source = JSON.stringify(row);
    const element = before.get(source) ?? buildRow(row);
    sources.set(element, source);
    return element;
  });
  // Even the same elements would be taken out and put back by replaceChildren, and a focused key
  // would lose its focus. So the list is left alone when number and order are unchanged.
  const isSame = after.length === list.childElementCount && after.every((row, index) => row === list.children[index]);
  if (!isSame) list.replaceChildren(...after);
}

export function toggleNotes(key: HTMLElement): void {
  const notes = document.getElementById(key.getAttribute('aria-controls') ?? '');
  if (!notes) return;
  notes.hidden = !notes.hidden;
  // Follows the new state of the notes, so what is announced matches what is shown.
  key.ariaExpanded = String(!notes.hidden);
}
