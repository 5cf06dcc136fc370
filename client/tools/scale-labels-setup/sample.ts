/*
 * Reads one sample label through the server and holds the outcome until the user confirms it. A
 * typed code goes to previewSample; a photo is first turned into a code, put into the same field
 * and then previewed the same way. Both run inside attempt, which clears earlier results and lets
 * a slow reply be recognised as outdated by the epoch. The shared setup object is also read by the
 * dialog and by first-setup.ts, which saves the confirmed preview.
 */
import {
  largestScalePhoto,
  type ScaleLabelRule,
  type ScalePhotoCode,
  type ScaleSamplePreview,
  scaleLabelPaths,
} from '../../../contract/scale-labels';
import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { isPhoneLayout } from '../../ui/phone-layout';
import { formatMinor } from '../scale-labels-page/formats';
import { scaleApiRequest } from '../scale-labels-page/request';
import { mayScale, scalePage } from '../scale-labels-page/state';
import { joined, unknownProduct } from '../scale-labels-page/words';
import { singleBarcode } from './photo-code';
import { ruleFromSample } from './sample-rule';

/** One real label, typed or photographed, which shows how the shop's scale writes. */

export const setup: {
  /** Rises whenever what a sample has shown counts no more. */
  epoch: number;
  /** Read by the server, and to be confirmed by whoever holds the label. */
  preview: { readonly barcode: string; readonly rule: ScaleLabelRule; readonly store: string } | null;
  /**
   * While this is set no new attempt starts, so the preview being saved can't be replaced by one.
   */
  isSaving: boolean;
} = { epoch: 0, preview: null, isSaving: false };

export const setupDialog = (): HTMLDialogElement | null => $<HTMLDialogElement>('#scaleSetupDialog');
export const confirmKey = (): HTMLButtonElement | null => $<HTMLButtonElement>('#scaleConfirmSetup');
const codeField = (): HTMLInputElement | null => $<HTMLInputElement>('#scaleSetupBarcode');
const confirmedTick = (): HTMLInputElement | null => $<HTMLInputElement>('#scaleQuickConfirmed');

/** Under the bars the digits stand in groups, and are typed as they stand. */
export const withoutGaps = (code: string): string => code.replace(/\s+/g, '');
export const typedCode = (): string => withoutGaps(codeField()?.value ?? '');

/**
 * A tick alone isn't enough: it must belong to a preview that still stands.
 */
export const isSampleConfirmed = (): boolean => setup.preview !== null && confirmedTick()?.checked === true;

/**
 * Compared with false on purpose: while no config is loaded the answer is no, not yes.
 */
export const canSetUp = (): boolean => scalePage.config?.configured === false && mayScale('manage');

export function showSetupStatus(text: string, isProblem = false): void {
  const line = $('#scaleQuickStatus');
  if (!line) return;
  line.textContent = text;
  line.classList.toggle('problem', isProblem);
}

export function resetSetup(): void {
  // Raising the epoch is what makes running attempts outdated. Clearing the preview and the tick
  // together means that a new sample must always be confirmed anew.
  setup.epoch += 1;
  setup.preview = null;
  const tick = confirmedTick();
  if (tick) tick.checked = false;
  const key = confirmKey();
  if (key) key.disabled = true;
  $('#scaleSampleResult')?.setAttribute('hidden', '');
  showSetupStatus('');
}

/** What earlier attempts have shown is gone, and what they still bring is dropped. */
async function attempt(task: (isCurrent: () => boolean) => Promise<unknown>): Promise<void> {
  // The order matters: resetSetup raises the epoch, and only then is it held. Held before, the
  // attempt would count as outdated from its own start.
  if (!canSetUp() || setup.isSaving) return;
  resetSetup();
  const isNewest = holdCurrent(() => setup.epoch);
  const isSameShop = holdCurrent(() => scalePage.config?.store_id);
  try {
    // A reply is used only if no reset came since, the shop is the same and the dialog is still
    // open.
    await task(() => isNewest() && isSameShop() && setupDialog()?.open === true);
  } catch (error) {
    if (isNewest()) showSetupStatus(errorMessage(error), true);
  }
}

export const askForPreview = (barcode: string, rule: ScaleLabelRule): Promise<ScaleSamplePreview> =>
  scaleApiRequest(scaleLabelPaths.preview, 'POST', { barcode, rule });

export const previewSample = (): Promise<void> =>
  attempt(async (isCurrent) => {
    // Code and shop are noted before the request, so the preview records what was really asked.
    // confirmFirstSetup compares both again.
    const barcode = typedCode();
    const store = scalePage.config?.store_id ?? '';
    // Throws before anything is sent if the code has the wrong form, and attempt shows the
    // message. 2001234012508 passes and gives the prefix 20.
    const rule = ruleFromSample(barcode);
    showSetupStatus('正在读取标签金额…');
    const sample = await askForPreview(barcode, rule);
    if (!isCurrent()) return;
    setup.preview = { barcode, rule, store };
    showSample(sample);
  });

function showSample({ amount_minor, product_name, product_code }: ScaleSamplePreview): void {
  $('#scaleSampleAmount')?.replaceChildren(formatMinor(amount_minor));
  $('#scaleSampleProduct')?.replaceChildren(joined(product_name || unknownProduct, `商品代码 ${product_code}`));
  $('#scaleSampleResult')?.removeAttribute('hidden');
  showSetupStatus('读好了，请和手里的标签对一下金额。');
  // Else the phone's keyboard covers the amount
  if (isPhoneLayout()) codeField()?.blur();
}

export async function recognizeSamplePhoto(photos: HTMLInputElement): Promise<void> {
  const [photo] = photos.files ?? [];
  if (!photo) return;
  await attempt(async (isCurrent) => {
    const field = codeField();
    if (field) field.value = '';
    // Checked here so that a photo that is too large isn't uploaded first.
    if (photo.size > largestScalePhoto) throw new Error('照片请小于 12 MB，也可以直接输入标签下方的条码。');
    showSetupStatus('正在识别照片…');
    const form = new FormData();
    form.set('file', photo);
    const reply = await scaleApiRequest<ScalePhotoCode>(scaleLabelPaths.photo, 'POST', form);
    if (!isCurrent()) return;
    const code = singleBarcode(reply);
    if (!code) throw new Error('请只拍一张清晰标签，或输入标签下方的完整条码。');
    // previewSample reads the code from the field, so it must be filled before the call.
    if (field) field.value = code;
    // This starts an attempt of its own, which makes the present one outdated. It also shows its
    // own errors, so nothing more may be done here afterwards that depends on isCurrent.
    await previewSample();
  });
  // The same photo may be chosen again
  photos.value = '';
}
