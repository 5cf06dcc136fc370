import { batchPriceWorkspace as inquiry } from '../../core/bridge/batch-price';
import { $ } from '../../core/dom';
import { productPlace } from '../../core/sessions/product-place';
import { setWorking } from '../../ui/working-button';
import { isLocked, pageCount, work } from '../price-table-list/work';

const scopeMoved = '门店、账号或权限已切换，请重新预览';
const resultUnknown = '价格和库存可能已经改过。请先到商品里核对，再决定是否重新导入。';
/** The only ones that lead on while nobody knows whether the last save arrived. */
const partsOfSave = new Set(['ptiSave', 'ptiConfirm', 'ptiBelow', 'ptiNegative']);

const isTicked = (id: string): boolean => $<HTMLInputElement>(id)?.checked === true;

export const confirmsBelowCost = (): boolean => isTicked('#ptiBelow');
export const confirmsNegativeStock = (): boolean => isTicked('#ptiNegative');

/** Each preview shows the boxes for what it asks about, and none of them ticked. */
export function maySave(): boolean {
  const asked = document.querySelectorAll<HTMLInputElement>('#ptiResults label:not([hidden]) input');
  return !work.isBusy && work.preview?.save_available === true && [...asked].every(({ checked }) => checked);
}

export function tell(message: string, tone: 'error' | 'ok' | '' = ''): void {
  const line = $('#ptiStatus');
  if (!line) return;
  line.classList.toggle('pti-error', tone === 'error');
  line.classList.toggle('pti-ok', tone === 'ok');
  line.textContent = message;
}

/** Stays until it is read: whoever imports the list again may add its stock twice. */
export function tellUnknown(): void {
  void window.LumatraDialog?.alert({ icon: '!', title: '上次导入的结果没有确认', message: resultUnknown });
}

function disable(id: string, isDisabled: boolean): void {
  const control = $<HTMLButtonElement>(id);
  if (control) control.disabled = isDisabled;
}

const steps = ['#ptiChoose', '#ptiRead', '#ptiPreview'];

/** The red key is the next thing to do; once there is a preview, that is saving it. */
function markNextStep(): void {
  const done = [work.file, work.table, work.preview].filter(Boolean).length;
  for (const [step, key] of steps.entries()) $(key)?.classList.toggle('main', step === done);
}

/** After every change of what is under way, and after every drawing. */
export function refreshControls(): void {
  type Control = HTMLButtonElement | HTMLInputElement | HTMLSelectElement;
  for (const control of $('#priceTableImport')?.querySelectorAll<Control>('button, input, select') ?? [])
    control.disabled = work.isBusy || (work.isUncertain && !partsOfSave.has(control.id));
  disable('#ptiPrev', isLocked() || work.page === 0);
  disable('#ptiNext', isLocked() || work.page >= pageCount() - 1);
  disable('#ptiSave', !maySave());
  markNextStep();
  $('#ptiClear')?.toggleAttribute('hidden', !work.file);
  const save = $('#ptiSave');
  if (save) save.textContent = work.isUncertain ? '再次保存' : '保存';
}

/** Nothing else can be pressed while one thing runs; afterwards the cursor is where it was. */
export async function whileBusy(key: string, run: () => Promise<void>): Promise<void> {
  const focused = document.activeElement;
  const begun = work.generation;
  work.isBusy = true;
  refreshControls();
  setWorking($<HTMLButtonElement>(key), true);
  try {
    await run();
  } finally {
    setWorking($<HTMLButtonElement>(key), false);
    if (work.generation === begun) work.isBusy = false;
    refreshControls();
    if (document.activeElement === document.body && focused instanceof HTMLElement)
      focused.focus({ preventScroll: true });
  }
}

/** What was previewed no longer holds. A save without an answer keeps it, since only the same may be sent again. */
export function dropPreview(): void {
  if (work.isUncertain) return;
  work.preview = null;
  work.commit = null;
  const results = $('#ptiResults');
  if (results) results.hidden = true;
  // What was said of it holds no longer either.
  tell('');
  refreshControls();
}

/** The database and the account; the last part of a context key tells the rights. */
const placeIn = (contextKey: string): string => productPlace(contextKey.slice(0, contextKey.lastIndexOf('|')));

/** Before everything that asks the shop, and when an answer comes late: false once the products are somebody else's. */
export function scopeStands(): boolean {
  const scope = inquiry.contextKey();
  if (work.previewScope === null || work.previewScope === scope) return true;
  const isUnknown = work.isUncertain || work.isCommitting;
  // The answer was lost with the store's network: on the other way there the same save can be sent again.
  if (isUnknown && placeIn(work.previewScope) === placeIn(scope)) {
    work.previewScope = scope;
    return true;
  }
  work.generation += 1;
  work.isUncertain = false;
  work.isCommitting = false;
  work.isBusy = false;
  dropPreview();
  if (work.table) tell(scopeMoved, 'error');
  work.previewScope = scope;
  if (isUnknown) tellUnknown();
  return false;
}

/** Whether an answer still belongs to what was asked; tells the user when the products have changed hands. */
export function holdAnswer(): () => boolean {
  const begun = work.generation;
  const scope = inquiry.contextKey();
  return () => {
    if (work.generation !== begun) return false;
    return inquiry.contextKey() === scope || scopeStands();
  };
}
