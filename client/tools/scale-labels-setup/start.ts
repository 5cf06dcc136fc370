/*
 * Connects the setup dialog and the settings form to the functions that do their work, and
 * provides three of these as services. Elements are looked up once, when startScaleSetup runs, so
 * the markup must already be in the page. A second run on the same elements would make the inline
 * handlers answer twice.
 */
import { $ } from '../../core/dom';
import { provide } from '../../core/services';
import '../scale-labels-page/inner-services';
import { closeScaleSetup, openScaleEntry, openScaleSettings, openSettingsOrSetup } from './dialog';
import { confirmFirstSetup } from './first-setup';
import { markPeople, pressPerson } from './people';
import {
  confirmKey,
  isSampleConfirmed,
  previewSample,
  recognizeSamplePhoto,
  resetSetup,
  setup,
  setupDialog,
} from './sample';
import { fillScaleSettings, saveScaleSettings, tryRule } from './settings-form';

function followSetupDialog(): void {
  const dialog = setupDialog();
  // The close key, Escape and a close from code all end in this event, so the sample is emptied in
  // one place.
  dialog?.addEventListener('close', resetSetup);
  dialog?.addEventListener('cancel', (event) => {
    // Choosing no photo is a cancel too
    if (event.target === dialog && setup.isSaving) event.preventDefault();
  });
  $('#scaleCloseSetup')?.addEventListener('click', () => dialog?.close());
  // Also by Enter, with which scanners end a code
  $('#scaleSetupSteps')?.addEventListener('submit', (event) => {
    event.preventDefault();
    void previewSample();
  });
  // A changed digit makes the amount on show stale, so the reading and its confirmation go with
  // it.
  $('#scaleSetupBarcode')?.addEventListener('input', resetSetup);
  $('#scaleSetupPhoto')?.addEventListener('change', ({ target }) => {
    if (target instanceof HTMLInputElement) void recognizeSamplePhoto(target);
  });
  $('#scaleQuickConfirmed')?.addEventListener('change', () => {
    const key = confirmKey();
    if (key) key.disabled = !isSampleConfirmed();
  });
  confirmKey()?.addEventListener('click', confirmFirstSetup);
  $('#scaleGoToSettings')?.addEventListener('click', openScaleSettings);
}

function followSettingsForm(): void {
  $('#scaleRuleForm')?.addEventListener('submit', (event) => {
    event.preventDefault();
    if (event.target instanceof HTMLFormElement) void saveScaleSettings(event.target);
  });
  // Kept for the code field below, whose Enter presses this key instead of submitting the form and
  // saving the rule.
  const tryKey = $('#scaleTryRule');
  tryKey?.addEventListener('click', tryRule);
  $('#scaleTryCode')?.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter') return;
    // Scanners end a code with it, and nothing is to be saved yet
    event.preventDefault();
    tryKey?.click();
  });
  $('#scaleRuleForm [name="grants"]')?.addEventListener('input', markPeople);
  $('#scalePeople')?.addEventListener('click', pressPerson);
}

/** The first setup from one label, and the settings for later. */
export function startScaleSetup(): void {
  provide({ closeScaleSetup, fillScaleSettings, openScaleSettings });
  $('#scaleStart')?.addEventListener('click', openScaleEntry);
  $('#scaleOpenSettings')?.addEventListener('click', openSettingsOrSetup);
  followSetupDialog();
  followSettingsForm();
}
