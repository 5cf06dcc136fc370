import type { MetadataUnit } from '../../../contract/editor';
import { isAndroidApp, isWindowsFullCatalogMode } from '../../core/host/mode';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { formMetadata } from './fill-selects';
import { findFirstPosUnitSuggestion, findPosUnitMatch } from './unit-matching';
import { normalizePosUnit, posUnitDisplayName, type UnitHost } from './unit-names';

/** The unit field holds a text; beside it stands the code that the text means, empty while it means none. */

export function unitHost(): UnitHost {
  if (isAndroidApp()) return 'android';
  return isWindowsFullCatalogMode() ? 'windows' : 'browser';
}

/** The form keeps the list that it was opened with, should the store's units change meanwhile. */
export function currentUnits(input: HTMLInputElement): readonly MetadataUnit[] {
  return (state.posProductMetadata ?? (input.form && formMetadata(input.form)))?.units ?? [];
}

/** Still the product's own unit, as the form was filled. */
export function isInitialUnit({ value, dataset }: HTMLInputElement): boolean {
  return Boolean(dataset.initialUnitCode) && value === dataset.initialUnitText;
}

/** Two units can look alike: the one already chosen stays while the text fits it. */
function chosenUnit(input: HTMLInputElement, units: readonly MetadataUnit[], host: UnitHost): MetadataUnit | null {
  const text = normalizePosUnit(input.value);
  const unit = input.dataset.unitCode && units.find(({ code }) => code === input.dataset.unitCode);
  if (!unit) return null;
  const names = [posUnitDisplayName(unit, host), unit.name || unit.code];
  return names.some((name) => normalizePosUnit(name) === text) ? unit : null;
}

function typedUnit(input: HTMLInputElement, preferFirst: boolean): MetadataUnit | null {
  const units = currentUnits(input);
  const host = unitHost();
  if (isInitialUnit(input) && !units.some(({ code }) => code === input.dataset.initialUnitCode)) return null;
  const find = preferFirst ? findFirstPosUnitSuggestion : findPosUnitMatch;
  return chosenUnit(input, units, host) ?? find(input.value, units, host);
}

function complaint(input: HTMLInputElement): string {
  const text = input.value.trim();
  if (isInitialUnit(input)) return `商品原来的单位“${text}”不在商品数据库的单位里，请另选一个。`;
  return text ? `没有“${text}”这个单位，请从列表里选择。` : '请选择单位。';
}

export function chooseUnit(input: HTMLInputElement, unit: MetadataUnit): void {
  input.value = posUnitDisplayName(unit, unitHost());
  input.dataset.unitCode = unit.code;
  input.setCustomValidity('');
}

export function resolvePosUnitInput(input: HTMLInputElement, preferFirst = false): MetadataUnit | null {
  const unit = typedUnit(input, preferFirst);
  if (unit) {
    chooseUnit(input, unit);
    services.updateNewProductShortName();
  } else {
    input.dataset.unitCode = isInitialUnit(input) ? input.dataset.initialUnitCode : '';
    input.setCustomValidity(complaint(input));
  }
  return unit;
}
