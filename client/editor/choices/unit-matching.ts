import type { UnitOption } from '../services';
import {
  normalizePosUnit,
  posUnitDisplayName,
  posUnitLatinTokens,
  posUnitSuggestionValues,
  spanishUnitName,
  type Unit,
  type UnitHost,
} from './unit-names';

/** Which unit a typed text means, in Chinese, Spanish or one of the many abbreviations. */

type AliasGroups = readonly (readonly [key: string, spellings: readonly string[]])[];

const packaging = ['pqt', 'dsp', 'bto', 'plt'];

const posUnitAliasGroups: AliasGroups = [
  ['g', ['g', 'gr', 'grs', 'gramo', 'gramos', '克']],
  ['kg', ['kg', 'kgs', 'kilo', 'kilos', '公斤']],
  ['ml', ['ml', 'cc', 'mililitro', 'mililitros']],
  ['l', ['l', 'lt', 'lts', 'litro', 'litros']],
  ['m', ['m', 'mt', 'mts', 'metro', '米']],
  ['m2', ['m2', 'mt2']],
  ['m3', ['m3', 'mt3']],
  ['cm3', ['cm3', '立方厘米']],
  ['u', ['u', '件', '个']],
  ['bolsa', ['bolsa', '袋']],
  ['pqt', ['pqt', 'paquete', '小包']],
  ['dsp', ['dsp', 'display', '小盒']],
  ['bto', ['bto', 'bulto', '整箱']],
  ['plt', ['plt', 'pallet', '托盘']],
];

/** The group of spellings that a text belongs to, or an empty text. */
function posUnitAliasKey(text: string): string {
  const spelling = normalizePosUnit(text);
  return posUnitAliasGroups.find(([, spellings]) => spellings.includes(spelling))?.[0] ?? '';
}

const isLatinWord = (text: string): boolean => /^[a-z][a-z0-9]*$/.test(text);

/** Latin words by their beginning, all else anywhere: "l" means litres and not every unit with an l in it. */
function isFoundIn(candidates: readonly string[], text: string): boolean {
  if (isLatinWord(text)) {
    return candidates.flatMap(posUnitLatinTokens).some((token) => token.startsWith(text));
  }
  return candidates.some((candidate) => normalizePosUnit(candidate).includes(text));
}

/** Whether the picker offers the unit for what is being typed. */
export function posUnitMatchesQuery({ code, name, rawName }: UnitOption, query: string, host: UnitHost): boolean {
  const candidates = [name, rawName, code];
  const hasAlias = (key: string): boolean =>
    key !== '' && candidates.some((candidate) => posUnitAliasKey(candidate) === key);
  const alias = posUnitAliasKey(query);
  if (packaging.includes(alias) && hasAlias(alias)) return true;
  const text = normalizePosUnit(query);
  if (!text) return query.trim() === '';
  const spanish = spanishUnitName(query.trim(), host);
  if (!spanish) return isFoundIn(candidates, text) || hasAlias(alias);
  const spelling = normalizePosUnit(spanish);
  return candidates.some((candidate) => normalizePosUnit(candidate) === spelling) || hasAlias(posUnitAliasKey(spanish));
}

function isExactly(unit: Unit, text: string, host: UnitHost): boolean {
  return [unit.name, unit.code, posUnitDisplayName(unit, host)].some((name) => normalizePosUnit(name) === text);
}

/** 0 is the very unit, 3 a distant resemblance, infinity none. */
function distance(unit: Unit, text: string, alias: string, host: UnitHost): number {
  const names = [unit.code, unit.name, posUnitDisplayName(unit, host)];
  const spellings = names.map(normalizePosUnit).filter(Boolean);
  const tokens = names.flatMap(posUnitLatinTokens);
  const latin = isLatinWord(text);
  if (spellings.includes(text) || (latin && tokens.includes(text))) return 0;
  if (alias && tokens.some((token) => posUnitAliasKey(token) === alias)) return 1;
  if ((latin ? tokens : spellings).some((spelling) => spelling.startsWith(text))) return 2;
  return !latin && spellings.some((spelling) => spelling.includes(text)) ? 3 : Number.POSITIVE_INFINITY;
}

/** The unit that a finished text means; of equally good ones the first. */
export function findPosUnitMatch<T extends Unit>(text: string, units: readonly T[], host: UnitHost): T | null {
  const spelling = normalizePosUnit(text);
  if (!spelling) return null;
  const exact = units.find((unit) => isExactly(unit, spelling, host));
  if (exact) return exact;
  // What has a Spanish name means that unit alone: "米" is no beginning of "mL".
  if (host === 'android' || spanishUnitName(text.trim(), host)) {
    return units.find((unit) => posUnitMatchesQuery(unitOption(unit, host), text, host)) ?? null;
  }
  const alias = posUnitAliasKey(text);
  let best: T | null = null;
  let least = Number.POSITIVE_INFINITY;
  for (const unit of units) {
    const away = distance(unit, spelling, alias, host);
    if (away < least) [best, least] = [unit, away];
  }
  return best;
}

/** The unit that the user most likely wants when they go on before the text is finished. */
export function findFirstPosUnitSuggestion<T extends Unit>(
  text: string,
  units: readonly T[],
  host: UnitHost,
): T | null {
  const spelling = normalizePosUnit(text);
  if (!spelling) return null;
  const exact = units.find((unit) => isExactly(unit, spelling, host));
  if (exact) return exact;
  const suggestion = spanishUnitName(text.trim(), host)
    ? undefined
    : posUnitSuggestionValues(units, host).find((name) => normalizePosUnit(name).startsWith(spelling));
  return findPosUnitMatch(suggestion ?? text, units, host);
}

export interface PickerOption extends UnitOption {
  /** The product's unit, which the database doesn't list. */
  unknown: boolean;
}

function unitOption(unit: Unit, host: UnitHost): PickerOption {
  return { code: unit.code.trim(), name: posUnitDisplayName(unit, host), rawName: unit.name, unknown: false };
}

/** Each unit once; before them the product's own code when no unit has it. */
export function posUnitPickerOptions(
  units: readonly Unit[],
  host: UnitHost,
  text = '',
  currentCode = '',
): PickerOption[] {
  const options = new Map<string, PickerOption>();
  for (const unit of units) {
    const option = unitOption(unit, host);
    const key = option.code || normalizePosUnit(option.name);
    if (key && !options.has(key)) options.set(key, option);
  }
  const known = [...options.values()];
  if (!currentCode || known.some(({ code }) => code === currentCode)) return known;
  const name = text || currentCode;
  return [{ code: '', name, rawName: name, unknown: true }, ...known];
}
