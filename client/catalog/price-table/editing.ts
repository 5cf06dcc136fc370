/*
 * Turns what the user does on the price table page into entries of the shared `work` state. A
 * choice for the whole list (column meaning, whole-column value, title row, first row, number
 * format, adding of products) drops the preview and the problems and draws the table again. Typing
 * in a single cell is stored under that cell's key and drops just the preview. The handlers for
 * choices, typing and page turns do nothing while `isLocked()` holds.
 */
import { $ } from '../../core/dom';
import { isImportField, isNewProductField } from '../price-table-list/fields';
import { addedKey, isLocked, pageCount, work } from '../price-table-list/work';
import { dropPreview } from './controls';
import { showProblems } from './problems';
import { chooseFormat, drawTable, presentList, showRow } from './table';

/** What the user says about the list. Every answer makes the preview one of another list. */

function chooseField(column: number, field: string): void {
  if (isImportField(field)) work.mapping.set(column, field);
  else work.mapping.delete(column);
  chooseFormat();
}

function fillColumn(field: string, value: string): void {
  const list = presentList();
  if (!list || !isNewProductField(field)) return;
  work.wholeColumns.set(field, value);
  // `firstRow` counts from 1 and `rows` from 0, so a first row of 2 starts at index 1. Values
  // typed earlier for single rows are overwritten.
  for (let row = Math.max(0, list.firstRow - 1); row < list.rows.length; row += 1)
    work.addedValues.set(addedKey(row, field), value);
}

/** Another choice for the whole list: what was wrong before may be right now. */
function beginAnew(): void {
  dropPreview();
  showProblems([]);
  drawTable();
}

type Control = HTMLInputElement | HTMLSelectElement;
const isControl = (target: EventTarget | null): target is Control =>
  target instanceof HTMLInputElement || target instanceof HTMLSelectElement;

function takeChoice({ target }: Event): void {
  if (isLocked() || !isControl(target)) return;
  const { ptiColumn, ptiWhole } = target.dataset;
  if (ptiColumn !== undefined) chooseField(Number(ptiColumn), target.value);
  else if (ptiWhole !== undefined) fillColumn(ptiWhole, target.value);
  else return;
  beginAnew();
}

/**
 * Runs at every keystroke, so unlike `takeChoice` it doesn't draw the table again. A column select
 * also fires `input`, but has neither of these data attributes and is passed over.
 */
function takeTyped({ target }: Event): void {
  if (isLocked() || !isControl(target)) return;
  const { ptiCell, ptiAdded } = target.dataset;
  if (ptiCell !== undefined) work.cellEdits.set(ptiCell, target.value);
  else if (ptiAdded !== undefined) work.addedValues.set(ptiAdded, target.value);
  else return;
  dropPreview();
}

/** Products begin below the titles. */
function moveStart(): void {
  const [header, start] = [$<HTMLInputElement>('#ptiHeader'), $<HTMLInputElement>('#ptiStart')];
  // Title row 3 with start 2 gives start 4. An empty field is NaN, the comparison fails, and the
  // start stays.
  if (header && start && start.valueAsNumber <= header.valueAsNumber) start.value = String(header.valueAsNumber + 1);
}

function turnPage(pages: number): void {
  if (isLocked()) return;
  const turn = async (): Promise<void> => {
    // With two pages, going on from page 1 gives min(2, 1) = 1; going back from 0 stays at 0.
    work.page = Math.min(Math.max(work.page + pages, 0), pageCount() - 1);
    drawTable();
  };
  const feedback = window.VarnoPageFeedback;
  if (feedback) void feedback.run($('#ptiScroll'), turn);
  else void turn();
}

export function startEditing(): void {
  const table = $('#ptiRaw');
  table?.addEventListener('change', takeChoice);
  table?.addEventListener('input', takeTyped);
  // Must be registered before the loop below: listeners run in order, so the start row and the
  // page are set before the table is drawn.
  $('#ptiHeader')?.addEventListener('change', () => {
    moveStart();
    work.page = 0;
  });
  for (const id of ['#ptiHeader', '#ptiStart', '#ptiFormat', '#ptiCreate']) {
    $(id)?.addEventListener('change', () => {
      if (!isLocked()) beginAnew();
    });
  }
  // A value set by script fires no `change`, so this flag stands for the user's own choice.
  $('#ptiFormat')?.addEventListener('change', () => {
    work.isFormatChosen = true;
  });
  $('#ptiPrev')?.addEventListener('click', () => turnPage(-1));
  $('#ptiNext')?.addEventListener('click', () => turnPage(1));
  $('#ptiProblems')?.addEventListener('click', ({ target }) => {
    const problem = target instanceof Element ? target.closest<HTMLElement>('[data-pti-problem]') : null;
    if (problem) showRow(Number(problem.dataset.ptiProblem));
  });
}
