/*
 * Turns clicks and ticks inside the job panel into steps of the print job. followJob listens on
 * the #lpJob container, so the keys keep working when renderJob replaces what is in it. A click
 * goes through taskOf, which reads the data attributes of the key, and the resulting step is
 * handed to press; a tick goes straight to the choice kept in paper-choice.
 */
import { $ } from '../../core/dom';
import { readKind } from '../jobs-preview/template-kinds';
import { abandonGroup } from '../jobs-steps/batches';
import { confirmItemCopies, confirmPage, confirmPaper } from '../jobs-steps/confirmations';
import { requireJob } from '../jobs-steps/job';
import { reprintItem, reprintPage } from '../jobs-steps/reprints';
import { updateControls } from './controls';
import { renderJob } from './job-panel';
import { paperToConfirm, setAllOut, setMissingFrom, setOut } from './paper-choice';
import { press } from './pressing';

/**
 * A missing field and an empty one both give NaN, which the called step has to refuse.
 */
const numberIn = (line: Element | null, field: string): number =>
  line?.querySelector<HTMLInputElement>(field)?.valueAsNumber ?? Number.NaN;

/**
 * Disabled ticks are left out even if they are checked, so just the places that can still be
 * changed are sent.
 */
const tickedIn = (line: Element | null): string[] =>
  [...(line?.querySelectorAll<HTMLInputElement>('[data-lp-out]:checked:enabled') ?? [])].map(({ value }) => value);

/** Of which some are confirmed, the others are missing. */
async function confirmItem(id: string, copies: number): Promise<void> {
  // The order matters: if the confirmation throws, the choice stays as it was. After 3 of 5 are
  // confirmed the product is still open, and without setOut(id, false) paperToConfirm could count
  // it with all 5 copies.
  await confirmItemCopies(id, copies);
  setOut(id, false);
  updateControls();
}

async function missFrom(id: string): Promise<void> {
  setMissingFrom(requireJob(), id);
  renderJob();
}

async function tickAll(): Promise<void> {
  setAllOut(requireJob());
  renderJob();
}

export const confirmChosenPaper = (): Promise<void> => confirmPaper(paperToConfirm(requireJob()));

/** What one key of the job does; null for anything else. */
function taskOf(key: HTMLElement): (() => Promise<void>) | null {
  // An absent or empty attribute is falsy and falls through to the next check.
  const { lpConfirmItem, lpReprintItem, lpConfirmPage, lpReprintPage, lpMissingFrom, lpAbandonGroup } = key.dataset;
  const line = key.closest('.lp-item, .lp-sheet');
  if (lpConfirmItem) return () => confirmItem(lpConfirmItem, numberIn(line, '[data-lp-count]'));
  if (lpReprintItem) return () => reprintItem(lpReprintItem, numberIn(line, '[data-lp-reprint-count]'));
  if (lpConfirmPage) return () => confirmPage(lpConfirmPage, tickedIn(line));
  if (lpReprintPage) return () => reprintPage(lpReprintPage, tickedIn(line));
  if (lpMissingFrom) return () => missFrom(lpMissingFrom);
  // This key carries no id, so it is found by its attribute and not by a value.
  if (key.matches('[data-lp-all-out]')) return tickAll;
  if (lpAbandonGroup) return () => abandonGroup(readKind(lpAbandonGroup));
  return null;
}

/** The keys and ticks of single products and sheets. */
export function followJob(): void {
  const place = $('#lpJob');
  place?.addEventListener('click', ({ target }) => {
    // The click may land on something inside the button, hence the search upwards.
    const key = target instanceof Element ? target.closest('button') : null;
    const task = key && taskOf(key);
    if (key && task) void press(key, task);
  });
  place?.addEventListener('change', ({ target }) => {
    // The number fields in the panel send change events too; they are read when their key is
    // pressed.
    if (!(target instanceof HTMLInputElement) || !target.matches('[data-lp-out]')) return;
    setOut(target.value, target.checked);
    updateControls();
  });
}
