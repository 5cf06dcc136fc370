import type { Id } from '../../../contract/values';
import { type CurrencyTest, holdCurrent } from '../../core/current';
import { barcodeOf, isEditorOpen, modeOf, setEditorStatus } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { presentPlace } from '../../core/sessions/product-place';
import { state } from '../../core/state';
import type { BackgroundSaveDraft, EditorAction } from '../../saving/services';
import type { EditorMode, NetContentInput, PreparedEditorSave } from '../services';
import { isDesktopPosShortcutEnvironment } from '../surroundings';
import type { ProductBody } from './body';

/** One press of a save key, from the checks until the database has answered. */
export interface Saving {
  form: HTMLFormElement;
  mode: EditorMode;
  isCreate: boolean;
  barcode: string;
  scope: string;
  action: EditorAction | null;
  /** By the page's own clock, in milliseconds. */
  pressedAt: number;
  printLabel: boolean;
  continueScanning: boolean;
  /** The editor still shows this product. */
  isCurrent: CurrencyTest;
}

/** What follows once a new product exists. */
export interface CreatedFollowUps {
  netContent: NetContentInput | null;
  savePhoto: ((barcode: string, scope: string) => Promise<unknown>) | null;
}

/** What goes out, all of it under one id. */
export interface PreparedSave {
  body: ProductBody & { request_id: Id };
  /** The product with its details, where the database takes both at once. */
  combined: PreparedEditorSave | null;
  followUps: CreatedFollowUps | null;
  draft: BackgroundSaveDraft;
  similarCode: string;
  usageScope: string;
}

function wantsLabel(button: Element | null): boolean {
  if (button instanceof HTMLElement && button.dataset.printLabel === 'true') return true;
  const toggle = document.querySelector<HTMLInputElement>('#posPrintAfterSaveDesktop');
  return isDesktopPosShortcutEnvironment() && toggle?.checked === true;
}

export function beginSaving(form: HTMLFormElement, button: Element | null): Saving {
  const isSame = holdCurrent(
    () => state.posProductLoadToken,
    () => form.dataset.mode,
    () => barcodeOf(form),
    presentPlace,
  );
  const action = window.VarnoAndroidProductActions?.resolve(button) ?? null;
  const goesOn = button instanceof HTMLElement && button.dataset.continueScan === 'true';
  return {
    form,
    mode: modeOf(form),
    isCreate: modeOf(form) === 'create',
    barcode: barcodeOf(form),
    scope: services.posProductMetadataCacheKey(),
    action,
    pressedAt: performance.now(),
    printLabel: action ? action.target === 'computer' : wantsLabel(button),
    continueScanning: action?.continueScanning ?? goesOn,
    isCurrent: () => isEditorOpen() && isSame(),
  };
}

export const messageOf = (error: unknown): string =>
  error instanceof Error && error.message ? error.message : '请检查网络后重试';

/** Beside the keys, and in a notice. */
export function refuseSave(message: string): void {
  setEditorStatus(message);
  services.notice(message, true);
}
