import { type Purchase, purchasePaths } from '../../../contract/purchase';
import type { PosProductFields } from '../../../contract/saving';
import { editorField, editorForm, isEditorOpen, modeOf } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { presentPlace } from '../../core/sessions/product-place';
import { state } from '../../core/state';
import type { DraftRestorer } from '../../saving/services';
import { currentRate, dollarsToPesos, isInDollars, pesosToDollars, setInDollars, showAmount } from './amounts';
import { beginAnew, lockAmounts, lockRate, unlock } from './anew';
import { divide, stored } from './arithmetic';
import { controls, isAndroidHost } from './controls';
import { redraw } from './editor-fields';
import {
  dollarFields,
  dropReading,
  entry,
  isEdited,
  isPresentEntry,
  markEdited,
  presentBarcode,
  reading,
} from './entry';
import { layoutCurrency, panelMode, phoneMode, presentIntent } from './intent';
import { shownRate } from './rate';
import { say, showRateStatus } from './status';
import { missingRate } from './switching';

/** Finds out how the product in the editor is bought, and shows it in the currency that the user works in. */

type Dollars = Extract<Purchase, { currency: 'USD' }>;

const isProtected = (): boolean => window.VarnoAndroidDeferredSave?.protectsInputs() === true;

/** Shown from this device's copy: the database hasn't answered yet, or can't be asked. */
function isCopy(): boolean {
  const { offlineDraft, offlineCreate } = editorForm()?.dataset ?? {};
  if (offlineDraft === 'true' || offlineCreate === 'true') return true;
  return modeOf(editorForm()) === 'edit' && !state.onlineProductDraftBase && Boolean(state.offlineProductBase);
}

async function readPurchase(barcode: string): Promise<Purchase | null> {
  const context = window.VarnoProductEditorContext;
  if (barcode && context?.peek(barcode)) return context.purchase(barcode);
  // A new product hasn't been bought yet; the database says so itself.
  const query = barcode ? `?${new URLSearchParams({ barcode })}` : '';
  const reply = await services.api<{ purchase?: Purchase | null }>(`${purchasePaths.productPurchase}${query}`, {
    preserveDatabaseSessionOnForbidden: true,
    transientRetry: false,
  });
  return reply.purchase ?? null;
}

function holdReading(): () => boolean {
  const { generation } = reading;
  return () => generation === reading.generation && isPresentEntry() && !isProtected();
}

/** The rate that the product comes with, or one that the user has typed for the next product. */
function showRate(saved: Purchase | null): void {
  if (saved?.currency === 'USD') controls.rate.value = shownRate(saved.rate);
  const { rateDraft, rate, unified } = presentIntent();
  if (!rateDraft) return;
  controls.rate.value = rate;
  controls.shared.checked = unified;
}

function showDollars({ cost_usd, carton_usd, cost_source }: Dollars): void {
  entry.source = cost_source;
  setInDollars(true);
  showAmount('cost_price', stored(cost_usd));
  showAmount('carton_price', stored(carton_usd));
}

/** What the user has said of the currency comes before how the product was bought. */
function showAsWanted(): void {
  const { saved } = entry;
  const dollars = saved?.currency === 'USD' ? saved : null;
  const wantsDollars = presentIntent().enabled ?? (dollars !== null || isInDollars());
  // Without dollars the form has the database's own pesos, but for what was turned into dollars before.
  if (!wantsDollars && isInDollars()) dollarsToPesos();
  showRate(saved);
  if (wantsDollars && dollars) showDollars(dollars);
  else if (wantsDollars && !turnIntoDollars()) return;
  showRateStatus();
}

/** False without a rate, which the user is told. */
function turnIntoDollars(): boolean {
  if (isInDollars()) return true;
  if (currentRate()) pesosToDollars();
  // On the desktop the field for it stands beside the inquiry.
  else say(isAndroidHost() ? missingRate : '还没有美元汇率，先按比索录入；请回到查询页填写汇率。');
  return isInDollars();
}

/** The same product is told of again: its amounts stand in the form as they stood, and so does what the user has said. */
function carryOver(): (() => void) | null {
  if (panelMode.isOn || !isPresentEntry()) return null;
  const { source, exactUsd, touched } = entry;
  const [isOn, rate, isShared] = [isInDollars(), controls.rate.value, controls.shared.checked];
  return () => {
    setInDollars(isOn);
    Object.assign(entry, { source, exactUsd, touched });
    controls.rate.value = rate;
    controls.shared.checked = isShared;
  };
}

export async function load(): Promise<void> {
  if (isProtected()) return;
  const restore = carryOver();
  panelMode.isOn = false;
  beginAnew();
  Object.assign(entry, { activeScope: presentPlace(), activeBarcode: presentBarcode() });
  restore?.();
  const form = editorForm();
  const fromCopy = isCopy();
  // A new product has nothing to wait for, and on the phone nobody waits.
  const isOpenAtOnce = modeOf(form) === 'create' || isAndroidHost();
  const wantsDollars = fromCopy ? form?.dataset.backupFirstUsdPreview === 'true' : isOpenAtOnce;
  if (wantsDollars && presentIntent().enabled && currentRate()) turnIntoDollars();
  if (fromCopy) {
    controls.panel.hidden = true;
    redraw();
    return;
  }
  entry.entryReady = isOpenAtOnce;
  if (!isOpenAtOnce) lockAmounts();
  lockRate();
  redraw();
  reading.running = readAndShow();
  await reading.running;
}

async function readAndShow(): Promise<void> {
  const isCurrent = holdReading();
  try {
    const saved = await readPurchase(entry.activeBarcode);
    if (!isCurrent()) return;
    Object.assign(entry, { saved, deferredCurrencyVerified: true });
    if (isEdited()) say('已保留你刚输入的金额，保存时使用当前显示的币种和汇率。');
    else showAsWanted();
  } catch {
    if (!isCurrent()) return;
    if (presentIntent().enabled && currentRate()) turnIntoDollars();
    say('商品美元记录暂未读取；当前设备汇率仍可使用。');
  }
  reading.running = null;
  unlock();
  redraw();
}

export const whenReady = (): Promise<void> | null => reading.running;

export const whenReadyToEdit = (): Promise<void> | null => (entry.entryReady ? Promise.resolve() : whenReady());

/** The phone shows the product only once it stands there in dollars. */
export function wantsDirectEditor(): boolean {
  if (!isAndroidHost() || isEditorOpen()) return false;
  const isAsked = layoutCurrency() === 'USD' || phoneMode.isOpen;
  return isAsked && presentIntent().enabled === true && currentRate() !== null;
}

/** What the database says of a product that the phone had shown in dollars from its own copy. */
export async function verifyBackupFirst(): Promise<void> {
  if (editorForm()?.dataset.backupFirstUsdPreview === 'true') await load();
}

export function applyVerifiedBackupPesos(product: object, kept: object = {}): void {
  const rate = currentRate();
  if (!isInDollars() || !rate) return;
  for (const name of dollarFields) {
    if (name in product && !(name in kept)) showAmount(name, divide(stored(Reflect.get(product, name)), rate));
  }
  redraw();
}

export function resumePrices(given: Partial<PosProductFields>): void {
  const { purchase } = given;
  const names = dollarFields.filter((name) => given[name] !== undefined);
  if (names.length === 0 && !purchase) return;
  markEdited();
  if (purchase?.currency === 'USD') {
    controls.rate.value = shownRate(purchase.rate);
    controls.shared.checked = false;
    showDollars(purchase);
  } else {
    if (isInDollars()) dollarsToPesos();
    for (const name of names) services.setPosMoneyField(editorField(name), given[name] ?? null);
  }
  redraw();
  services.updatePosCalculatedPrices();
}

export function captureDraft(): DraftRestorer {
  const draft = structuredClone(entry);
  const { enabled, rate, shared, status } = controls;
  const held = { isOn: enabled.checked, rate: rate.value, isShared: shared.checked, status: status.textContent ?? '' };
  return (isCurrent) => {
    if (!isCurrent() || !isPresentEntry(draft)) return;
    panelMode.isOn = false;
    dropReading();
    unlock();
    setInDollars(held.isOn);
    Object.assign(entry, structuredClone(draft));
    rate.value = held.rate;
    shared.checked = held.isShared;
    redraw();
    say(held.status);
  };
}
