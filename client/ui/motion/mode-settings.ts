/*
 * Adds the motion setting to the page and keeps it in step with the current state. A button opens
 * a dialog, and a press on one of its choices goes to the caller's `choose`, which decides what
 * follows. Nothing is marked here on a press: the new state becomes visible when `showMotionState`
 * is called with it.
 */
import { $, html, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../look/icons';
import type { MotionState } from '../services';
import { motionPreferences } from './mode-rules';
import { prefersReducedMotion } from './preference';

const modeButton = (): HTMLButtonElement | null => $<HTMLButtonElement>('#androidMotionMode');
const choiceDialog = (): HTMLDialogElement | null => $<HTMLDialogElement>('#androidMotionDialog');

/**
 * The order gives the most specific reason: the handheld mode and the system's setting also lead
 * to the mode `off`, so they are asked about before it.
 */
function statusText({ handheld, mode }: MotionState): string {
  if (handheld) return '手持机模式下不使用动效';
  if (prefersReducedMotion()) return '手机系统已设为减少动画，这里跟随系统';
  if (mode === 'off') return '动效已关闭';
  return mode === 'lite' ? '当前使用精简动效' : '当前使用标准动效';
}

/**
 * Can run before the setting is built, as parts that aren't found are skipped.
 */
export function showMotionState(state: MotionState): void {
  const button = modeButton();
  const label = button?.querySelector('span');
  if (button && label) {
    button.disabled = state.handheld;
    label.textContent = motionPreferences.find(({ word }) => word === state.preference)?.label ?? '';
  }
  const dialog = choiceDialog();
  for (const item of dialog?.querySelectorAll<HTMLElement>('[data-motion-mode]') ?? []) {
    // Marks what was chosen, not what runs: with `auto` on a slow phone, `auto` stays pressed
    // while the status names the lite mode.
    item.ariaPressed = String(item.dataset.motionMode === state.preference);
  }
  // The button is disabled now, so an open dialog mustn't offer the choice any longer.
  if (state.handheld && dialog?.open) dialog.close();
  const status = $('#androidMotionStatus');
  if (status) status.textContent = statusText(state);
}

/** Adds the choice to the card of sound and vibration, where the page has one. */
export function buildMotionSettings(choose: (preference: unknown) => void): void {
  const options = $('.interaction-feedback-options');
  // A second call would otherwise add the same ids again.
  if (!options || $('.android-motion-option')) return;
  const section = document.createElement('section');
  section.className = 'interaction-feedback-option android-motion-option';
  setHtml(
    section,
    html`<div class="feedback-line">
      <div><h4 id="androidMotionTitle">界面动效</h4><p class="note" id="androidMotionStatus" role="status"></p></div>
      <button class="key" type="button" id="androidMotionMode" aria-haspopup="dialog" aria-describedby="androidMotionTitle">
        <span></span>${rawHtml(icon('down', 'small'))}
      </button>
    </div>`,
  );
  options.append(section);
  const dialog = buildChoiceDialog();
  document.body.append(dialog);
  // Found by its id in the document, so the section has to be appended before.
  modeButton()?.addEventListener('click', () => dialog.showModal());
  dialog.addEventListener('click', ({ target }) => {
    // One listener serves the whole dialog; a press beside the choices finds no item and leaves it
    // open.
    const item = target instanceof Element ? target.closest<HTMLElement>('[data-motion-mode]') : null;
    if (!item) return;
    choose(item.dataset.motionMode);
    dialog.close();
  });
}

function buildChoiceDialog(): HTMLDialogElement {
  const dialog = document.createElement('dialog');
  dialog.id = 'androidMotionDialog';
  dialog.className = 'varno-action-dialog';
  dialog.setAttribute('aria-labelledby', 'androidMotionDialogTitle');
  // No choice is pressed until the first state is shown.
  const items = motionPreferences.map(
    ({ word, label, description }) => html`<li>
      <button class="choice" type="button" data-motion-mode="${word}" aria-pressed="false">
        <span><b>${label}</b><small>${description}</small></span>${rawHtml(icon('check'))}
      </button>
    </li>`,
  );
  setHtml(
    dialog,
    html`<div class="varno-action-card choice-card">
      <header><h2 id="androidMotionDialogTitle">选择界面动效</h2></header>
      <ul class="choice-list">${items}</ul>
    </div>`,
  );
  return dialog;
}
