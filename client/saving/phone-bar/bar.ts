/*
 * Brings the phone's save keys in line with the editor form, the shared printer state and the
 * deferred save. showBar stores the bar first; without it, or without a form, sync does nothing.
 * sync writes visibility, locks, texts and status onto the bar, and resolve turns a pressed key
 * into the EditorAction that says how to save and print. Both ask isStaged, so they judge staging
 * by the same rules.
 */
import { isSunmiHandheldMode } from '../../core/host/mode';
import { editorForm } from '../../core/navigation/product-editor';
import { state } from '../../core/state';
import type { AndroidProductActions, EditorAction } from '../services';
import { isContinuous } from './continuous-scan';
import { labelKeys, type PhoneBar } from './keys';
import { forgetOldComplaints, labelMode, printer, printerComplaint } from './printer';

/** Which of the keys can be pressed now, and what stands in the way. */

let bar: PhoneBar | null = null;

export function showBar(built: PhoneBar): void {
  bar = built;
}

const waitingTexts: Record<string, string> = {
  connecting: '正在连接打印机…',
  recovering: '正在恢复打印机连接…',
  'checking-settings': '正在恢复打印机连接…',
};

/** The save goes to the phone and is sent later. */
function isStaged(form: HTMLFormElement, staging?: boolean): boolean {
  // The form's own marks go first and can't be overruled by the caller. Otherwise the caller's
  // `staging` counts, and only if that is left out is the deferred save asked.
  const { offlineCreate, offlineDraft } = form.dataset;
  if (offlineCreate === 'true' || offlineDraft === 'true') return true;
  return staging ?? window.VarnoAndroidDeferredSave?.shouldStage() ?? false;
}

/**
 * When the save would be staged, canStage alone decides; otherwise the product must have been
 * loaded into the form.
 */
function maySave(form: HTMLFormElement): boolean {
  const deferred = window.VarnoAndroidDeferredSave;
  return deferred?.shouldStage() ? deferred.canStage() : form.dataset.productLoaded === 'true';
}

/**
 * The first reason found is shown. While staging that is only the obstacle to storing, so the
 * printer's troubles aren't mentioned.
 */
function statusText(form: HTMLFormElement, staging: boolean): string {
  if (staging) return window.VarnoAndroidDeferredSave?.obstacle() ?? '';
  const complaint = printerComplaint();
  if (complaint) return `打印未就绪：${complaint}`;
  if (!isSunmiHandheldMode()) return '';
  if (!printer.isConnected) return waitingTexts[printer.phase] ?? '';
  return labelMode(form) === 'preparing' ? '正在准备本机打印…' : '';
}

function say({ status }: PhoneBar, text: string): void {
  if (status.textContent !== text) status.textContent = text;
  status.hidden = !text;
}

/** A creation that waits in the queue can only be sent with the label that it was made with. */
function showQueued({ keys, continuous }: PhoneBar, { queuedCreateTarget, queuedCreateSaving }: DOMStringMap): void {
  // With a queuedCreateTarget of 'computer' only the computer key stays enabled; while
  // queuedCreateSaving is 'true' none does.
  for (const key of Object.values(keys)) {
    key.disabled = queuedCreateSaving === 'true' || key.dataset.mobilePrintTarget !== queuedCreateTarget;
  }
  continuous.disabled = true;
}

export const sync: AndroidProductActions['sync'] = ({ staging, allowed, busy } = {}) => {
  const form = editorForm();
  if (!bar || !form) return;
  forgetOldComplaints();
  const isHandheld = isSunmiHandheldMode();
  const isStaging = isStaged(form, staging);
  const { keys, continuous, area } = bar;
  labelKeys(bar, isStaging);
  // A queued creation made for bluetooth keeps this key visible even without a printer, since
  // showQueued disables the other keys.
  keys.bluetooth.hidden = !isHandheld && !printer.isConnected && form.dataset.queuedCreateTarget !== 'bluetooth';
  // The one main key: most products get a new label with their new price, from the nearest printer.
  keys.bluetooth.classList.toggle('main', !keys.bluetooth.hidden);
  keys.computer.classList.toggle('main', keys.bluetooth.hidden);
  continuous.hidden = isHandheld;
  area.dataset.staging = String(isStaging);
  // Counts the cancel key too: cancel, none and computer make 3, and bluetooth makes 4.
  const shown = keys.bluetooth.hidden ? 3 : 4;
  area.dataset.mobileActions = String(shown);
  area.style.setProperty('--mobile-actions', String(shown));
  if (form.dataset.queuedCreateTarget) {
    showQueued(bar, form.dataset);
    say(bar, '');
    // Ends here because the general lock below would enable keys that showQueued has just
    // disabled.
    return;
  }
  const isLocked = (busy ?? state.posEditorSavePending === true) || !(allowed ?? maySave(form));
  for (const key of Object.values(keys)) key.disabled = isLocked;
  // Has to follow the loop, which would otherwise enable the key again.
  if (printer.wait) keys.bluetooth.disabled = true;
  continuous.disabled = false;
  say(bar, statusText(form, isStaging));
};

export function resolve(button: Element | null): EditorAction | null {
  const form = editorForm();
  // The key is matched by identity, so null, another button or a bar not yet built gives no target
  // and resolve answers null.
  const target = Object.entries(bar?.keys ?? {}).find(([, key]) => key === button)?.[0] as EditorAction['target'];
  if (!form || !target) return null;
  const staging = isStaged(form);
  const mode = labelMode(form);
  const isBluetooth = target === 'bluetooth';
  return {
    target,
    continueScanning: isContinuous() && !isSunmiHandheldMode(),
    staging,
    immediate: isBluetooth && !staging && mode === 'local',
    blocked: isBluetooth && (!printer.isConnected || (!staging && mode === 'preparing')),
  };
}
