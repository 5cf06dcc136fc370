/*
 * Draws the table in which the phone's values stand beside the database's, and lets the user pick
 * which to take over. showComparison builds the page from contentOf and, unless it is read-only,
 * hands the dialog to letSave. There a save first locks the controls, then reviewOf builds the
 * request from the ticked boxes, then onPrepare takes it over and the dialog closes. The ticked
 * boxes are the only record of the choice, and the busy mark on the dialog is shared with the edit
 * key of the frame.
 */
import { editorPaths, type PosProductEditorContext, type PosProductMetadata } from '../../../contract/editor';
import { html, type Markup } from '../../core/dom';
import { editorField } from '../../core/navigation/product-editor';
import { newSaveId } from '../../core/values/new-save-id';
import { displayInquiryUpdateDate } from '../../ui/dates/shown-date';
import { storedDecimal } from '../../ui/numbers/stored-decimal';
import { messageOf } from '../queue/failures';
import type { ExistingReviewRecord, ProductSaveJob } from '../queue/job';
import { type ComparedField, compareFields, mayChangeCost, phoneProductOf } from './compared-fields';
import { contentFold, isBusy, say, setBusy, showReviewPage } from './frame';
import { prepareReview } from './prepare';

/** The phone's input beside the product that the database has under its barcode. */

export interface Comparison {
  job: ProductSaveJob;
  context: PosProductEditorContext;
  /**
   * Leaves out the boxes, the confirmation and the save key, so letSave is never called for such a
   * page.
   */
  readOnly: boolean;
  /** Why the product can't be changed now; else empty. */
  complaint: string;
  /**
   * What was typed on the phone, folded away under the table; a read-only page doesn't show it.
   */
  draftLines: readonly string[];
  onEdit?: (() => Promise<unknown>) | null;
  /**
   * Used for the categories alone, and only when one of them was ticked.
   */
  read<T>(path: string): Promise<T>;
  /** Throws once the page works for somebody else, or in another place. */
  checkPlace(): void;
  /**
   * Receives the finished review. The dialog stays open until its promise settles.
   */
  onPrepare?: (review: ExistingReviewRecord) => Promise<unknown>;
}

/** The editor has the words for a product's status. */
const formName = (code: string): string =>
  [...(editorField<HTMLSelectElement>('product_form')?.options ?? [])].find(({ value }) => value === code)?.text ??
  code;

function fieldCell({ name, label, isChoosable }: ComparedField, { readOnly, context }: Comparison): Markup {
  if (readOnly || !isChoosable) return html`${label}`;
  // The cost keeps its box but disabled, with a note that says where it can be changed.
  // prepareReview checks the same rule again.
  const isAllowed = name !== 'cost_price' || mayChangeCost(context);
  const box = isAllowed
    ? html`<input type="checkbox" data-review-field="${name}">`
    : html`<input type="checkbox" data-review-field="${name}" disabled>`;
  return html`<label class="save-review-choice">${box}<span>${label}${!isAllowed && html`<small>按美元进货，请在商品编辑里改</small>`}</span></label>`;
}

function fieldRow(field: ComparedField, comparison: Comparison): Markup {
  const { computer, phone, isChanged } = field;
  return html`<tr class="${isChanged ? 'is-changed' : ''}">
    <th scope="row">${fieldCell(field, comparison)}</th>
    <td>${isChanged ? html`<s>${computer}</s>` : computer}</td>
    <td>${phone}</td>
  </tr>`;
}

function noteOf({ readOnly, complaint }: Comparison): string {
  // The complaint comes first because it says why the page is read-only, which the general note
  // wouldn't tell.
  if (complaint) return complaint;
  return readOnly ? '这里只能查看，不会改动电脑上的商品。' : '勾选的字段会改成手机上的内容，其他字段保持电脑上的不变。';
}

function contentOf(comparison: Comparison): Markup {
  const { job, context, readOnly, draftLines } = comparison;
  const { product } = context;
  const phone = phoneProductOf(job);
  const rows = compareFields(product, phone, formName).map((field) => fieldRow(field, comparison));
  // The source's own time is preferred; an empty one falls back to the time of the row.
  const updated = product.source_updated_at || product.updated_at;
  return html`<div class="save-review-product">
      <b>${product.name || job.name || job.barcode}</b>
      <span>条码 ${job.barcode}</span>
      <span>上次更新 ${updated ? displayInquiryUpdateDate(updated) : '—'}</span>
    </div>
    <table>
      <thead><tr><th>${readOnly ? '字段' : '修改字段'}</th><th>电脑现在</th><th>手机修改</th></tr></thead>
      <tbody>${rows}</tbody>
    </table>
    <p class="save-review-note">${noteOf(comparison)}</p>
    ${
      Boolean(phone.inventory_delta) &&
      html`<p class="save-review-note">手机原库存增减：${storedDecimal(phone.inventory_delta)}，这里不会改库存。</p>`
    }
    ${
      !readOnly &&
      html`<label class="save-review-choice save-review-confirm">
          <input type="checkbox" data-review-confirm><span>我已确认是同一商品，仅应用勾选字段，不处理库存和打印。</span>
        </label>
        ${contentFold('手机上填的全部内容', draftLines, false)}`
    }`;
}

/**
 * Starts disabled, since nothing is confirmed or ticked yet; letSave's draw opens it.
 */
const saveKey = html`<button class="key main" type="button" data-review-save disabled>确认并保存所选修改</button>`;

export function showComparison(comparison: Comparison): HTMLDialogElement {
  const { readOnly, onEdit } = comparison;
  const dialog = showReviewPage({
    title: readOnly ? '查看商品' : '条码已存在，请核对',
    subtitle: readOnly ? '电脑上的资料和手机的修改' : '勾选要改成手机内容的字段',
    content: contentOf(comparison),
    closeText: '关闭',
    onEdit,
    ...(readOnly ? {} : { keys: saveKey }),
  });
  if (!readOnly) letSave(dialog, comparison);
  return dialog;
}

/** The key waits for the user's word that it is the same product, and for something to change. */
function letSave(dialog: HTMLDialogElement, comparison: Comparison): void {
  const save = dialog.querySelector<HTMLButtonElement>('[data-review-save]');
  const confirmation = dialog.querySelector<HTMLInputElement>('[data-review-confirm]');
  const boxes = [...dialog.querySelectorAll<HTMLInputElement>('[data-review-field]')];
  const close = dialog.querySelector<HTMLButtonElement>('[data-review-close]');
  // All three controls are needed for a save that can be locked and left again; without them
  // nothing is wired and the key stays disabled.
  if (!save || !confirmation || !close) return;
  const chosen = (): string[] => boxes.filter((box) => box.checked).map((box) => box.dataset.reviewField ?? '');
  const draw = (): void => {
    // The one place that decides about the key. It runs after every change and every lock, so
    // unticking the last box disables it again.
    save.disabled = isBusy(dialog) || !confirmation.checked || chosen().length === 0;
  };
  // Disables the controls for the time of a save and returns the function that opens them again.
  const lock = (): (() => void) => {
    // Taken before anything is disabled, so a cost box that was never allowed is not opened by the
    // unlocking.
    const open = [confirmation, ...boxes].filter((box) => !box.disabled);
    const allow = (isAllowed: boolean): void => {
      for (const control of [...open, close]) control.disabled = !isAllowed;
      // The mark must be set before draw, which reads it. It also makes the edit key do nothing
      // meanwhile.
      setBusy(dialog, !isAllowed);
      draw();
    };
    allow(false);
    return () => allow(true);
  };
  dialog.addEventListener('change', draw);
  // What is on its way can't be taken back.
  dialog.addEventListener('cancel', (event) => {
    // Escape would close the dialog past the disabled key. As the test is on that key, Escape
    // works again as soon as the key does.
    if (close.disabled) event.preventDefault();
  });
  save.addEventListener('click', async () => {
    // The edit key can have made the dialog busy without a redraw, so the enabled look of the save
    // key is not enough.
    if (save.disabled || isBusy(dialog)) return;
    // Locking leaves the ticks as they are, so the choice can still be read afterwards.
    const unlock = lock();
    let review: ExistingReviewRecord;
    // Nothing has been handed over in this step, so a failure unlocks the page and the user may
    // try again.
    try {
      review = await reviewOf(comparison, chosen());
    } catch (error) {
      say(dialog, messageOf(error));
      unlock();
      return;
    }
    try {
      await comparison.onPrepare?.(review);
      dialog.close();
    } catch (error) {
      // The queue may hold the review already: from here on only the list tells.
      say(dialog, messageOf(error));
      // Only closing is opened: the page stays busy and the save key disabled, so the same change
      // can't be handed over twice.
      close.disabled = false;
    }
  });
}

async function reviewOf(comparison: Comparison, fields: string[]): Promise<ExistingReviewRecord> {
  const { job, context, read, checkPlace } = comparison;
  // Without a category among the fields nothing is read, and this is then the only check of the
  // place before the request is built.
  checkPlace();
  const isOfCategories = fields.includes('category_code') || fields.includes('subcategory_code');
  // Read at the moment of saving, so the request names the categories as they are now and not as
  // they were when the page opened.
  const metadata = isOfCategories ? await read<PosProductMetadata>(editorPaths.metadata) : null;
  return prepareReview(job, context, fields, metadata, newSaveId());
}
