import type { MetadataUnit } from '../../../contract/editor';
import { batchPriceWorkspace as inquiry } from '../../core/bridge/batch-price';
import { isAndroidApp } from '../../core/host/mode';
import { services } from '../../core/services';
import { batchProductEditDialog } from '../batch-changes-state/dialogs';
import { invalidateBatchPreview } from '../batch-changes-state/preview-validity';
import { batch } from '../batch-changes-state/workspace';
import { batchChoice, batchInput, batchUnitInput } from './dialog-fields';
import { menuMessage, menuRow } from './menus';
import { type TypedField, typedField } from './typed-field';

/** On the phone the unit is typed; a hidden input beside the text holds the code of the unit that it means. */

const unknownUnit = '没有匹配到单位，请输入或选择已有单位。';

let field: TypedField | null = null;

const folded = (text: string): string => text.trim().toLowerCase();
const displayName = (unit: MetadataUnit): string => inquiry.unitDisplayName(unit) || unit.name || unit.code;

/** Those that are called exactly so come first. */
function matchBatchUnits(text: string): MetadataUnit[] {
  const isNamedSo = (unit: MetadataUnit): boolean =>
    [unit.name, unit.code, displayName(unit)].some((name) => folded(name) === folded(text));
  const { units } = batch.metadata;
  const others = units.filter((unit) => !isNamedSo(unit) && inquiry.unitMatchesQuery(unit, text.trim()));
  return [...units.filter(isNamedSo), ...others];
}

function writeUnit(input: HTMLInputElement, unit: MetadataUnit): void {
  const code = batchInput('unit_code');
  if (code) code.value = unit.code;
  input.value = displayName(unit);
  input.setCustomValidity('');
}

/** Two units can look alike: the one already chosen stays while the text is its name. */
function meantUnit(text: string): MetadataUnit | undefined {
  if (!text) return undefined;
  const code = batchInput('unit_code')?.value;
  const chosen = batch.metadata.units.find((unit) => unit.code === code && displayName(unit) === text);
  return chosen ?? matchBatchUnits(text)[0];
}

/** Takes the typed text for a unit, or marks it as none; `strict` then throws. In a browser there is no such text. */
export function resolveBatchUnit(strict = false): void {
  const input = batchUnitInput();
  const code = batchInput('unit_code');
  if (!input || !code) return;
  const text = input.value.trim();
  const unit = meantUnit(text);
  if (unit) {
    writeUnit(input, unit);
    return;
  }
  code.value = '';
  input.setCustomValidity(text ? unknownUnit : '');
  if (strict && text) throw new Error(unknownUnit);
}

export function clearBatchUnit(): void {
  const input = batchUnitInput();
  if (!input) return;
  input.value = '';
  input.setCustomValidity('');
  field?.close();
}

function chooseUnit(input: HTMLInputElement, unit: MetadataUnit): void {
  if (batch.busy) return;
  writeUnit(input, unit);
  invalidateBatchPreview();
  services.refreshBatchFields();
  input.focus();
  field?.close();
}

function showUnits(input: HTMLInputElement, text: string): void {
  const chosen = batchInput('unit_code')?.value;
  const rows = matchBatchUnits(text).map((unit) => {
    const row = menuRow(displayName(unit), unit.code === chosen, () => chooseUnit(input, unit));
    row.dataset.batchUnitCode = unit.code;
    return row;
  });
  field?.show(rows.length > 0 ? rows : [menuMessage('没有符合的单位')]);
}

function followTyping(input: HTMLInputElement): void {
  const code = batchInput('unit_code');
  if (code) code.value = '';
  input.setCustomValidity('');
  if (document.activeElement === input) showUnits(input, input.value);
  else resolveBatchUnit();
}

/** The list of units may arrive while the user is already typing. */
export function refreshUnitOptions(): void {
  const input = batchUnitInput();
  if (input && document.activeElement === input) showUnits(input, input.value);
}

/** In place of the list that a browser has. */
function buildUnitField(): void {
  const template = batchProductEditDialog()?.querySelector<HTMLTemplateElement>(
    '[data-batch-field="unit_code"] template',
  );
  batchChoice('unit_code')?.remove();
  template?.replaceWith(template.content);
}

export function startUnitField(): void {
  if (isAndroidApp()) buildUnitField();
  const input = batchUnitInput();
  if (!input) return;
  field = typedField(input, {
    suggest: (text) => showUnits(input, text),
    leave: () => {
      resolveBatchUnit();
      services.refreshBatchFields();
    },
  });
  input.addEventListener('input', () => followTyping(input));
}
