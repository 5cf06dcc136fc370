/*
 * Fills the settings form, reads it back into a rule and grants, tries that rule on a label and
 * saves the whole. The form itself is the only store for unsaved changes. tryRule and
 * saveScaleSettings read the rule through the same function, so a trial uses what saving would
 * send. After saving, the page is activated again.
 */
import {
  type ScaleLabelRule,
  type ScaleSettingsChange,
  type ScaleSyncMode,
  type ScaleTrackingSettings,
  scaleLabelPaths,
} from '../../../contract/scale-labels';
import { $, setOptionalFormValue } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { formatMinor } from '../scale-labels-page/formats';
import { showScaleFailure, showScaleMessage } from '../scale-labels-page/message';
import { scaleApiRequest } from '../scale-labels-page/request';
import { grantText, readGrants } from './grant-lines';
import { showPeople } from './people';
import { askForPreview, withoutGaps } from './sample';

/** How labels are read, what sales do to them, and who may do what: for later, and for managers. */

const ruleForm = (): HTMLFormElement | null => $<HTMLFormElement>('#scaleRuleForm');

const write = (selector: string, text: string): void => $(selector)?.replaceChildren(text);

export function fillScaleSettings(settings: ScaleTrackingSettings): void {
  const form = ruleForm();
  if (!form) return;
  // Nothing below fills the two confirmations, so they return to their state in the markup and
  // don't carry over from an earlier save.
  form.reset();
  // A list becomes text with commas, so the prefixes 20 and 26 stand as "20,26", which
  // readRuleForm splits again.
  for (const [name, value] of Object.entries(settings.rule)) setOptionalFormValue(form, name, String(value));
  setOptionalFormValue(form, 'sync_mode', settings.sync_mode);
  setOptionalFormValue(form, 'grants', grantText(settings));
  write('#scaleTryResult', '');
  showPeople(settings);
}

function readRuleForm(form: HTMLFormElement): ScaleLabelRule {
  const values = new FormData(form);
  const text = (name: keyof ScaleLabelRule): string => String(values.get(name) ?? '');
  // An empty or absent field counts as 0, since Number of an empty string is 0.
  const whole = (name: keyof ScaleLabelRule): number => Number(text(name));
  return {
    length: whole('length'),
    prefixes: text('prefixes')
      .split(/[,，\s]+/)
      .filter(Boolean),
    product_start: whole('product_start'),
    product_length: whole('product_length'),
    amount_start: whole('amount_start'),
    amount_length: whole('amount_length'),
    decimals: whole('decimals'),
    check: text('check') as ScaleLabelRule['check'],
    currency: 'ARS',
  };
}

/** Reads a label as the form stands, before it is saved. */
export async function tryRule(): Promise<void> {
  const form = ruleForm();
  if (!form) return;
  const barcode = withoutGaps($<HTMLInputElement>('#scaleTryCode')?.value ?? '');
  try {
    const { product_code, amount_minor } = await askForPreview(barcode, readRuleForm(form));
    write('#scaleTryResult', `读到商品代码 ${product_code}，金额 ${formatMinor(amount_minor)}，请和标签对照。`);
  } catch (error) {
    write('#scaleTryResult', errorMessage(error));
  }
}

/**
 * A tick box that isn't set is missing from FormData, so presence is the answer. readGrants throws
 * on a line it can't read, and then there is no change to send.
 */
function settingsOf(form: HTMLFormElement): ScaleSettingsChange {
  const values = new FormData(form);
  return {
    rule: readRuleForm(form),
    confirmed: values.has('confirmed'),
    grants: readGrants(String(values.get('grants') ?? '')),
    sync_mode: values.get('sync_mode') as ScaleSyncMode,
    verified_sales: values.has('verified_sales'),
  };
}

export async function saveScaleSettings(form: HTMLFormElement): Promise<void> {
  try {
    // settingsOf runs inside the try and before the request. Unreadable rights are thus shown as a
    // failure, nothing is sent, and the form keeps what was typed.
    await scaleApiRequest(scaleLabelPaths.settings, 'PUT', settingsOf(form));
    await services.activateScalePage();
    showScaleMessage('设置已保存。');
  } catch (error) {
    showScaleFailure(error);
  }
}
