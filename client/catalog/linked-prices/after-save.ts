/*
 * Holds the caller of `afterSaved` on a promise until the user has decided about the other
 * products. The open promise lives in `question`, at most one at a time, and `answer` is the one
 * place that settles it, whether by a button, a closed dialog, a scan, a newer save or the timer
 * in `watch`. True lets the caller go on; false means that the batch workspace takes over or that
 * the shop or product has changed. `startAfterSave` has to run first, since without its `list`
 * nothing is asked and the result is true.
 */
import { mostBatchProducts } from '../../../contract/catalog';
import type { InquiryRow } from '../../../contract/inquiry';
import { connectionErrorText } from '../../core/connection-errors';
import { holdCurrent } from '../../core/current';
import { $, html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { areaReady } from '../../core/later-areas';
import { isEditorOpen } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { productFieldNames as names } from '../../core/values/product-field-names';
import { lastOpenDialog } from '../../ui/dialogs/open-dialogs';
import { icon } from '../../ui/look/icons';
import { money, percentage } from '../../ui/numbers/amounts';
import type { SavedSimilarCodeLink } from '../services';
import { usageScope } from './field';
import { cannotChange, LinkedProductList, openBatchWith, readSimilarProducts } from './product-list';

/** After a save: offers to carry the new prices to the products with the same code. */

const valueNames = {
  retail_price: names.retail_price,
  cost_price: names.cost_price,
  total_fee_percent: `${names.total_fee_percent}（%）`,
  profit_percent: `${names.profit_percent}（%）`,
} as const;
type ValueName = keyof typeof valueNames;
/**
 * True for the keys of `valueNames`, the one place it is used on; it is there to give those
 * strings their narrower type.
 */
const isValueName = (name: string): name is ValueName => name in valueNames;

interface Question {
  link: SavedSimilarCodeLink;
  /** True lets what follows the save go on. */
  answer(goesOn: boolean): void;
}

/**
 * A change of shop raises no event here, so an open question is looked at twice a second and ends
 * within about that time.
 */
const lookMs = 500;

let question: Question | null = null;
let list: LinkedProductList | null = null;
/** Raised by every save and every answer: a read for an earlier one is out of date. */
let reads = 0;

const savedDialog = (): HTMLDialogElement | null => $('#similarSavedDialog');

/** Nobody has turned to another shop or another product meanwhile. */
const isCurrentLink = ({ scope }: SavedSimilarCodeLink): boolean => scope === usageScope() && !isEditorOpen();

/**
 * Clears `question` before it closes the dialog, so that the close event, which calls this again,
 * finds nothing left to settle. A true turns into false when the link is no longer current.
 */
function answer(goesOn: boolean): void {
  const answered = question;
  if (!answered) return;
  question = null;
  reads += 1;
  savedDialog()?.close();
  answered.answer(goesOn && isCurrentLink(answered.link));
}

/** Whatever else happens on the page, whoever waits for the answer gets one. */
function watch(asked: Question): void {
  const timer = setInterval(() => {
    if (question === asked && isCurrentLink(asked.link)) return;
    clearInterval(timer);
    if (question === asked) answer(false);
  }, lookMs);
}

/**
 * Follows the order of `valueNames` and leaves out what isn't a finite number: with a retail price
 * of 120 and no cost price the result is [['retail_price', 120]]. A zero stays in.
 */
const valuesOf = ({ values }: SavedSimilarCodeLink): [ValueName, number][] =>
  Object.keys(valueNames)
    .filter(isValueName)
    .flatMap((name) => {
      const value = values[name];
      return typeof value === 'number' && Number.isFinite(value) ? [[name, value]] : [];
    });

const valueChoice = ([name, value]: [ValueName, number]): Markup => html`<label class="tick">
  <input type="checkbox" value="${name}" data-related-field="${name}" checked><i>${rawHtml(icon('check'))}</i>
  <span>${valueNames[name]} ${name.endsWith('_percent') ? percentage(value) : money(value)}</span>
</label>`;

/**
 * Gives true at once where there is no dialog or list to ask with, so a save is never held up by a
 * missing page element.
 */
function ask(link: SavedSimilarCodeLink, others: readonly InquiryRow[]): Promise<boolean> {
  const dialog = savedDialog();
  if (!dialog || !list) return Promise.resolve(true);
  setHtml(dialog.querySelector('.similar-sync-fields > div'), html`${valuesOf(link).map(valueChoice)}`);
  const summary = `联动码 ${link.code}，其他商品 ${others.length} 件。勾选要一起改的，保存前还能预览。`;
  list.show(others, 'related', summary);
  return new Promise((resolve) => {
    question = { link, answer: resolve };
    watch(question);
    dialog.showModal();
  });
}

export async function afterSaved(link: SavedSimilarCodeLink): Promise<boolean> {
  if (!link.code) return true;
  if (!isCurrentLink(link)) return false;
  // Ends a question left over from an earlier save with false. That raises `reads` only if there
  // was one, hence the separate step after it.
  answer(false);
  reads += 1;
  const isLast = holdCurrent(() => reads);
  // Checked after the wait, on success and on failure alike: an older save ends in false without a
  // question or a notice.
  const isCurrent = (): boolean => isLast() && isCurrentLink(link);
  try {
    const products = await readSimilarProducts(link.code);
    if (!isCurrent()) return false;
    // Compared as strings, so the saved product is left out even if one barcode is a number and
    // the other is text.
    const others = products.filter(({ barcode }) => String(barcode) !== String(link.barcode));
    // On a slow line the answer comes minutes later, and the user may stand at the till by then.
    const isBusyElsewhere = lastOpenDialog() !== null;
    return others.length === 0 || isBusyElsewhere || (await ask(link, others));
  } catch (error) {
    if (!isCurrent()) return false;
    // The product itself is saved by now, so a failed read gives a notice and doesn't stop what
    // follows.
    services.notice(`商品已保存，但没有读到价格联动商品：${connectionErrorText(error)}`, true);
    return true;
  }
}

/**
 * The ticks supply names and the link supplies the numbers: of 120 retail and 80 cost, with cost
 * unticked, { retail_price: 120 } is left.
 */
function tickedValues(link: SavedSimilarCodeLink): Partial<Record<ValueName, number>> {
  const ticks = savedDialog()?.querySelectorAll<HTMLInputElement>('[data-related-field]:checked') ?? [];
  const names = [...ticks].map(({ value }) => value);
  return Object.fromEntries(valuesOf(link).filter(([name]) => names.includes(name)));
}

/**
 * Mistakes and failures are told in the dialog and leave the question open, so the user can try
 * again. It is answered, with false, once the workspace has taken the products.
 */
async function changeOthers(): Promise<void> {
  const asked = question;
  if (!asked || !list) return;
  if (!isCurrentLink(asked.link)) {
    answer(false);
    return;
  }
  // Read before the first wait, so what is checked here is what gets handed over, even if ticks
  // change while the area loads.
  const { products, ticked } = list;
  const values = tickedValues(asked.link);
  if (ticked.length === 0 || ticked.length > mostBatchProducts || Object.keys(values).length === 0) {
    list.tell('请勾选1至50件商品，并至少保留一项新价格。', true);
    return;
  }
  try {
    await areaReady('batch-changes');
    // Compares the object itself: a question skipped or replaced during the wait must not open the
    // workspace.
    if (question !== asked) return;
    if (!(await openBatchWith(products, ticked))) {
      list.tell(cannotChange, true);
      return;
    }
  } catch (error) {
    list.tell(connectionErrorText(error), true);
    return;
  }
  answer(false);
  void window.VarnoBatchPriceWorkspace?.configureWithValues(values);
}

function tickAll(isOn: boolean): void {
  if (question && !isCurrentLink(question.link)) answer(false);
  else list?.tickAll(isOn);
}

export function startAfterSave(): void {
  const dialog = savedDialog();
  if (!dialog) return;
  list = new LinkedProductList(dialog);
  // Closed for the next question, it may be open again by now.
  dialog.addEventListener('close', () => !dialog.open && answer(true));
  // Whoever scans the next product has gone on: the question must not swallow its code.
  document.addEventListener('varno:scan', () => answer(true), true);
  // `closest` also finds the button when the click lands on something inside it.
  dialog.addEventListener('click', ({ target }) => {
    if (!(target instanceof Element)) return;
    if (target.closest('[data-related-skip]')) answer(true);
    if (target.closest('[data-related-all]')) tickAll(true);
    if (target.closest('[data-related-none]')) tickAll(false);
    if (target.closest('[data-related-edit]')) void changeOthers();
  });
}
