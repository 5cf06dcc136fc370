import type { MetadataUnit } from '../../../contract/editor';

export type Unit = Pick<MetadataUnit, 'code' | 'name'>;

/** Only the desktop shell shows a unit's Chinese name. */
export type UnitHost = 'android' | 'windows' | 'browser';

const cubicCentimetre = { typed: 'cm3', chinese: '立方厘米', shown: 'cm³' };

const wellWritten = new Map([
  ['l', 'L'],
  [cubicCentimetre.typed, cubicCentimetre.shown],
  ['m3', 'm³'],
]);

/** A map, not a record: what the user types is looked up here. */
const posUnitSpanishNames: ReadonlyMap<string, string> = new Map([
  ['件', 'u'],
  ['个', 'u'],
  ['公斤', 'kg'],
  ['千克', 'kg'],
  ['克', 'g'],
  ['升', 'L'],
  ['毫升', 'mL'],
  ['米', 'm'],
  ['厘米', 'cm'],
  ['毫米', 'mm'],
  ['平方米', 'm²'],
  ['立方米', 'm³'],
  ['包', 'paquete'],
  ['箱', 'caja'],
  ['瓶', 'botella'],
  ['罐', 'lata'],
  ['袋', 'bolsa'],
  ['小包', 'pqt'],
  ['小盒', 'display'],
  ['整箱', 'bulto'],
  ['托盘', 'pallet'],
  ['盒', 'estuche'],
  ['卷', 'rollo'],
  ['组', 'pack'],
  ['套', 'juego'],
  ['份', 'porción'],
  ['打', 'docena'],
]);

/** What a Chinese unit is called here; empty when we have no word for it. */
export function spanishUnitName(chinese: string, host: UnitHost): string {
  if (host === 'android' && chinese === cubicCentimetre.chinese) return cubicCentimetre.shown;
  return posUnitSpanishNames.get(chinese) ?? '';
}

/** "袋 · Bolsa" names its unit twice: the part that stays without the Chinese. */
function latinPart(name: string): string {
  return name.replace(/[\u3400-\u9fff]/g, '').replace(/^[\s·:：,，()[\]-]+|[\s·:：,，()[\]-]+$/g, '');
}

/** The short name under which a unit is shown and typed. */
export function posUnitDisplayName(unit: Unit, host: UnitHost): string {
  const name = unit.name.trim();
  const code = unit.code.trim();
  if (!/[\u3400-\u9fff]/.test(name)) return wellWritten.get(name) ?? (name || code);
  const latin = latinPart(name);
  if (/[a-z]/i.test(latin)) return wellWritten.get(latin) ?? latin;
  const spanish = spanishUnitName(name, host);
  if (spanish || host === 'windows') return spanish || name;
  return `unidad ${code.replace(/[^ -~]/g, '').trim()}`.trim();
}

/** The display names for suggestions: each spelling once. */
export function posUnitSuggestionValues(units: readonly Unit[], host: UnitHost): string[] {
  const seen = new Map<string, string>();
  for (const unit of units) {
    const name = posUnitDisplayName(unit, host);
    const spelling = normalizePosUnit(name);
    if (name && !seen.has(spelling)) seen.set(spelling, name);
  }
  return [...seen.values()];
}

const withoutAccents = (text: string): string => text.normalize('NFKD').replace(/\p{M}/gu, '').toLowerCase();

/** "m²", "M 2" and "m2" are the same unit. */
export function normalizePosUnit(text: unknown): string {
  return withoutAccents(String(text ?? '')).replace(/[^a-z0-9\u4e00-\u9fff]/g, '');
}

export function posUnitLatinTokens(text: string): string[] {
  return withoutAccents(text).match(/[a-z][a-z0-9]*/g) ?? [];
}
