import { showNativeKeyboard } from '../../core/host/keyboard';
import { isSunmiHandheldMode } from '../../core/host/mode';
import { editorDialog, editorForm, isEditorOpen } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { isPhoneLayout } from '../../ui/phone-layout';
import { selectForOverwriting } from '../numbers/overwrite';
import { deferSunmiInitialPriceFocus } from '../opening/after-scan';
import { ensurePosEditorFieldVisible } from '../scrolling/keep-in-view';
import { schedulePosEditorMobileAlignment } from '../scrolling/keyboard';
import { directRetailEditModeEnabled, syncDirectRetailEditMode } from './direct-retail';

/** The price that is ready to be typed over when a product has opened. */

/** On a handheld terminal the cursor is placed once a product: later scans must not bring it back. */
let placedOnHandheld = Number.NaN;

function firstPriceField(form: HTMLFormElement): Element | null {
  const price = (name: string) => form.querySelector(`[name="${name}"]`);
  if (isSunmiHandheldMode()) return price('cost_price');
  const preferred = window.VarnoAndroidFocusPreference?.resolve();
  return preferred ?? price(directRetailEditModeEnabled() ? 'retail_price' : 'cost_price');
}

function mayPlaceCursor(form: HTMLFormElement, force: boolean): boolean {
  if (!isEditorOpen() || form.dataset.mode !== 'edit') return false;
  if (isSunmiHandheldMode()) return placedOnHandheld !== state.posProductLoadToken;
  return force || form.dataset.productLoaded === 'true';
}

export function focusInitialPosEditorPrice(force = false, fromWait = false): void {
  const form = editorForm();
  if (!form || !mayPlaceCursor(form, force)) return;
  if (form.dataset.hardwareScan && !isSunmiHandheldMode()) {
    deferSunmiInitialPriceFocus(() => focusInitialPosEditorPrice(force));
    return;
  }
  syncDirectRetailEditMode();
  const field = firstPriceField(form);
  if (!(field instanceof HTMLElement) || field.matches(':disabled')) return;
  if (field instanceof HTMLInputElement && field.readOnly) {
    if (!fromWait) waitForInitialPosEditorCurrencyFocus(field, force);
    return;
  }
  field.focus({ preventScroll: true });
  if (document.activeElement !== field) return;
  if (isSunmiHandheldMode()) placedOnHandheld = state.posProductLoadToken;
  // At once: whoever types faster than the page is drawn means a new price too.
  selectForOverwriting(field);
  showWhenLaidOut(form, field);
}

function showWhenLaidOut(form: HTMLFormElement, field: HTMLElement): void {
  const token = state.posProductLoadToken;
  requestAnimationFrame(() => {
    const isCurrent = isEditorOpen() && form.dataset.mode === 'edit' && token === state.posProductLoadToken;
    if (!isCurrent || document.activeElement !== field) return;
    if (isPhoneLayout()) {
      // On a small screen what the product costs would stand below the edge.
      ensurePosEditorFieldVisible(field);
      schedulePosEditorMobileAlignment(field);
    } else services.resetPosEditorStartPosition();
    showNativeKeyboard(field.getAttribute('name') || field.id);
  });
}

let wait: AbortController | null = null;

/** A cost in dollars is locked until its rate is known. The cursor still comes, unless the user has begun elsewhere. */
function waitForInitialPosEditorCurrencyFocus(field: HTMLInputElement, force: boolean): void {
  wait?.abort();
  const own = new AbortController();
  wait = own;
  const token = state.posProductLoadToken;
  const focused = document.activeElement;
  const observer = new MutationObserver(() => {
    const isCurrent = token === state.posProductLoadToken && document.activeElement === focused;
    if (isCurrent && field.readOnly) return;
    own.abort();
    if (isCurrent) focusInitialPosEditorPrice(force, true);
  });
  own.signal.addEventListener('abort', () => observer.disconnect());
  editorDialog()?.addEventListener('close', () => own.abort(), { signal: own.signal });
  observer.observe(field, { attributeFilter: ['readonly'] });
}
