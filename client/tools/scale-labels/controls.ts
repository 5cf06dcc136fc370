/*
 * Turns what the user presses and types on the label page into calls to the list, the filters, the
 * exceptions and the label details. Presses inside redrawn lists are caught by one listener on the
 * document and sorted by their data attributes, while fixed controls get listeners of their own.
 * Requests run through answerUser, which puts a failure into the message line and takes it away
 * after the next success.
 */
import { $ } from '../../core/dom';
import { isComposing, isEnter } from '../../ui/text-fields/enter-key';
import { showScaleFailure, showScaleMessage } from '../scale-labels-page/message';
import { closeDetail, openLabelDetail } from './detail';
import { loadExceptions, resolveException } from './exceptions';
import { syncDateLimits } from './filter-dates';
import { filterBy, type StatisticKey } from './filters';
import { loadScaleRecords, toFirstPage, turnPage } from './records';

/**
 * The failure text that answerUser last put into the message line, or empty when there is none to
 * take back.
 */
let failureShown = '';

/** Says why nothing came of what the user wanted, until something does. */
async function answerUser(task: () => Promise<unknown>): Promise<void> {
  const line = $('#scaleMessage');
  try {
    await task();
    // Clears the line only if it still shows that failure. A message that others have written
    // there since then stays.
    if (failureShown && line?.textContent === failureShown) showScaleMessage('');
    failureShown = '';
  } catch (error) {
    showScaleFailure(error);
    failureShown = line?.textContent ?? '';
  }
}

/**
 * Changed filters may leave fewer pages than the one on show, so the list returns to the first
 * page before it loads.
 */
const loadFirstPage = (): Promise<void> =>
  answerUser(() => {
    toFirstPage();
    return loadScaleRecords();
  });

function openExceptions(): Promise<void> {
  const section = $<HTMLDetailsElement>('#scaleExceptions');
  if (section) section.open = true;
  section?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
  return answerUser(() => loadExceptions());
}

function selectStat(key: string): Promise<void> {
  // Exceptions have their own section and are no filter of the list, so they branch off before
  // filterBy.
  if (key === 'exceptions') return openExceptions();
  filterBy(key as StatisticKey);
  return loadFirstPage();
}

/** What the list offers where it has nothing to show. */
function pressListKey(key: string): void {
  if (key === 'all') void selectStat('total');
  else if (key === 'setup') $('#scaleStart')?.click();
  else void window.VarnoScaleTracking?.activate();
}

function closeNamedDialog(id: string): void {
  if (id === 'scaleDetail') closeDetail();
  if (id === 'scaleHelpDialog') window.VarnoHelpAutoClose?.closeDialog($<HTMLDialogElement>('#scaleHelpDialog'));
}

/**
 * The attribute's value is handed to the function beside it. A new kind of list key needs only an
 * entry here, as the selector below is built from these names.
 */
const marks: Readonly<Record<string, (value: string) => unknown>> = {
  'data-scale-id': (id) => answerUser(() => openLabelDetail(id)),
  'data-resolve': (id) => answerUser(() => resolveException(id)),
  'data-scale-stat': selectStat,
  'data-scale-key': pressListKey,
  'data-close': closeNamedDialog,
};
const marked = Object.keys(marks)
  .map((mark) => `[${mark}]`)
  .join();

/** Lists are drawn anew all the time: what is pressed in them is known by its mark. */
function answerMarkedClick({ target }: MouseEvent): void {
  // The press may hit an icon or text inside a key, so the nearest marked ancestor counts.
  const pressed = target instanceof Element ? target.closest(marked) : null;
  if (!pressed) return;
  for (const [mark, answer] of Object.entries(marks)) {
    const value = pressed.getAttribute(mark);
    // Compared with null, since an attribute that is present but empty must be answered too.
    if (value !== null) void answer(value);
  }
}

function recordNoteByEnter(event: KeyboardEvent): void {
  const id = event.target instanceof HTMLElement && event.target.dataset.exceptionNote;
  // An Enter that only accepts a word from an input method must not record the note.
  if (id && isEnter(event) && !isComposing(event)) void answerUser(() => resolveException(id));
}

export function startControls(): void {
  document.addEventListener('click', answerMarkedClick);
  $('#scaleExceptionList')?.addEventListener('keydown', recordNoteByEnter);
  const filters = $<HTMLFormElement>('#scaleFilters');
  filters?.addEventListener('submit', (event) => {
    event.preventDefault();
    void loadFirstPage();
  });
  // Unlike submit(), requestSubmit() fires the submit event, so this takes the same path as the
  // search key.
  filters?.addEventListener('change', () => filters.requestSubmit());
  $('#scaleFilters [name="query"]')?.addEventListener('input', ({ target }) => {
    // Taken back, by the field's own cross or by hand
    if (target instanceof HTMLInputElement && !target.value) filters?.requestSubmit();
  });
  // On phones all but the search is folded away
  $('#scaleMoreFilters')?.addEventListener('click', ({ currentTarget }) => {
    const isOpen = filters?.classList.toggle('open') === true;
    if (currentTarget instanceof Element) currentTarget.ariaExpanded = String(isOpen);
  });
  for (const name of ['start', 'end']) {
    const field = $(`#scaleFilters [name="${name}"]`);
    for (const type of ['input', 'change', 'focus']) field?.addEventListener(type, syncDateLimits);
  }
  $('#scalePrev')?.addEventListener('click', () => answerUser(() => turnPage(-1)));
  $('#scaleNext')?.addEventListener('click', () => answerUser(() => turnPage(1)));
  $('#scaleMoreExceptions')?.addEventListener('click', () => answerUser(() => loadExceptions(true)));
  $('#scaleHelp')?.addEventListener('click', () =>
    window.VarnoHelpAutoClose?.openDialog($<HTMLDialogElement>('#scaleHelpDialog')),
  );
}
