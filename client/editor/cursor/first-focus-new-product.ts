/*
 * Puts the cursor into the first field of a new product, once per form. In the phone app a call
 * that finds no categories yet only notes the load token and the focused element in waiting, and a
 * later call has to finish the job. The cursor moves in the next animation frame, and only if the
 * same product is still open and the focus hasn't changed meanwhile.
 */
import { $ } from '../../core/dom';
import { showNativeKeyboard } from '../../core/host/keyboard';
import { isAndroidApp } from '../../core/host/mode';
import { editorForm, isEditorOpen } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { state } from '../../core/state';

/** A new product begins with its name, in the phone app with its category. */

const categoryInput = '[data-pos-field="category_code"] input.android-category-picker-trigger';

type Target = HTMLInputElement | HTMLTextAreaElement;

/** On the phone the categories may still be on their way. */
let waiting: { token: number; focused: Element | null } | null = null;

/**
 * A form marked as loaded lacks nothing, even if its category list is empty; before that, one
 * enabled option with a value is enough.
 */
function lacksCategories(form: HTMLFormElement): boolean {
  return (
    form.dataset.productLoaded !== 'true' &&
    !form.querySelector('[name="category_code"] option:enabled:not([value=""])')
  );
}

/** Whether the user has begun while the categories were read. */
function hasBegun(form: HTMLFormElement): boolean {
  // The note is used up at the first look. Without one, or with one from another load, nobody
  // counts as having begun.
  const waited = waiting;
  waiting = null;
  if (!isAndroidApp() || waited?.token !== state.posProductLoadToken) return false;
  return (
    waited.focused !== document.activeElement || Boolean(form.querySelector<Target>('[name="name"]')?.value.trim())
  );
}

function openCategoryPicker(target: Target): void {
  if (target.ariaExpanded === 'true') return;
  const control = target.closest('.android-category-picker-control');
  control?.querySelector<HTMLElement>('.android-category-picker-toggle')?.click();
}

function placeCursor(target: Target): void {
  const isPhone = isAndroidApp();
  if (isPhone) {
    // The keyboard is asked for by id further down, so the field needs one; an id it already has
    // stays.
    target.id ||= 'androidCategoryPrimaryKeyboard';
    services.resetPosEditorStartPosition();
  }
  target.focus({ preventScroll: true });
  if (document.activeElement !== target) return;
  if (target.form) target.form.dataset.initialNameFocusDone = 'true';
  if (isPhone) {
    // In a layout of the user's own it needn't stand first.
    target.scrollIntoView({ block: 'nearest' });
    openCategoryPicker(target);
  } else services.resetPosEditorStartPosition();
  showNativeKeyboard(isPhone ? target.id : 'name');
}

export function focusInitialNewPosEditorName(): void {
  const form = editorForm();
  const token = state.posProductLoadToken;
  if (form?.dataset.mode !== 'create' || form.dataset.initialNameFocusDone) return;
  const target = isAndroidApp() ? $<Target>(categoryInput) : form.querySelector<Target>('[name="name"]');
  if (!target || target.disabled || target.readOnly) return;
  const focused = document.activeElement;
  if (isAndroidApp() && lacksCategories(form)) {
    waiting = { token, focused };
    return;
  }
  if (hasBegun(form)) return;
  // "pending" already blocks a second call made before the frame runs.
  form.dataset.initialNameFocusDone = 'pending';
  requestAnimationFrame(() => {
    const isCurrent = form.dataset.mode === 'create' && token === state.posProductLoadToken && isEditorOpen();
    if (isCurrent && document.activeElement === focused) placeCursor(target);
  });
}
