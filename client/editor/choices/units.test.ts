/*
 * Checks, without a page, how units are named, matched and listed on the three hosts. The tables
 * state the rules by example, since one text can mean different units on different hosts: where no
 * spelling is exact, the phone takes the first unit that fits, while the others rank a text
 * without a Spanish name by distance.
 */
import { expect, test } from 'vitest';
import {
  findFirstPosUnitSuggestion,
  findPosUnitMatch,
  posUnitMatchesQuery,
  posUnitPickerOptions,
} from './unit-matching';
import { posUnitDisplayName, type UnitHost } from './unit-names';

const unit = (code: string, name = code) => ({ code, name });

// A Latin part wins over the Chinese: 瓶(500ml) loses 瓶, then the brackets round the rest, and
// leaves 500ml. 支 has no Spanish word, so Windows keeps it and the others build "unidad 7" from
// the code.
test.each<[string, string, string, string]>([
  ['公斤', 'kg', 'kg', 'kg'],
  ['袋 · Bolsa', 'Bolsa', 'Bolsa', 'Bolsa'],
  ['瓶(500ml)', '500ml', '500ml', '500ml'],
  ['升 l', 'L', 'L', 'L'],
  ['l', 'L', 'L', 'L'],
  ['m3', 'm³', 'm³', 'm³'],
  ['cm3', 'cm³', 'cm³', 'cm³'],
  ['Docena', 'Docena', 'Docena', 'Docena'],
  ['', '7', '7', '7'],
  ['支', '支', 'unidad 7', 'unidad 7'],
  ['立方厘米', '立方厘米', 'unidad 7', 'cm³'],
])('a unit named %j is shown as %j on Windows, %j in a browser and %j on the phone', (name, ...shown) => {
  const hosts: UnitHost[] = ['windows', 'browser', 'android'];
  expect(hosts.map((host) => posUnitDisplayName(unit('7', name), host))).toEqual(shown);
});

test.each<[string, string[], string | null, string | null]>([
  // typed, codes of the store's units, found on the desktop, found on the phone
  ['KG', ['u', 'kg'], 'kg', 'kg'],
  ['kilos', ['g', 'kg'], 'kg', 'kg'],
  ['m²', ['m', 'm2'], 'm2', 'm2'],
  ['porcion', ['Porción'], 'Porción', 'Porción'],
  // a code beats a name that only begins with it, an alias a beginning, an earlier unit a later one
  ['caja', ['cajas grandes', 'caja'], 'caja', 'caja'],
  ['gr', ['granel', 'g'], 'g', 'granel'],
  ['bo', ['bolsa', 'botella'], 'bolsa', 'bolsa'],
  ['olsa', ['bolsa'], null, null],
  ['公斤', ['g', 'KG'], 'KG', 'KG'],
  ['袋', ['caja', 'bolsa'], 'bolsa', 'bolsa'],
  ['千克', ['g', 'kg'], 'kg', 'kg'],
  ['升', ['毫升', 'l'], 'l', 'l'],
  ['米', ['ml', '厘米', 'm'], 'm', 'm'],
  ['米', ['ml', '厘米'], null, null],
  ['箱', ['整箱', 'Caja'], 'Caja', 'Caja'],
  ['立方厘米', ['m3', 'cm3'], 'cm3', 'cm3'],
  ['constructor', ['u'], null, null],
  ['…', ['u'], null, null],
  ['', ['u'], null, null],
])('%j among %j means %j on the desktop and %j on the phone', (typed, codes, desktop, phone) => {
  // Name and code are the same text here. For gr among granel and g, the desktop gives granel a 2
  // for its beginning and g a 1 as an alias, and so picks g; the phone stops at granel, the first
  // that fits.
  const units = codes.map((code) => unit(code));
  expect(findPosUnitMatch(typed, units, 'browser')?.code ?? null).toBe(desktop);
  expect(findPosUnitMatch(typed, units, 'android')?.code ?? null).toBe(phone);
});

test('an unfinished text takes the first suggestion that begins with it', () => {
  const units = [unit('1', '整箱'), unit('2', 'caja'), unit('3', 'cajón')];
  expect(findFirstPosUnitSuggestion('caj', units, 'browser')?.code).toBe('2');
  expect(findFirstPosUnitSuggestion('cajon', units, 'browser')?.code).toBe('3');
  expect(findFirstPosUnitSuggestion(' ', units, 'browser')).toBeNull();
  // 克 has the Spanish name g, so the suggestions are skipped; otherwise 克拉, which begins with it,
  // would be taken.
  expect(findFirstPosUnitSuggestion('克', [unit('克拉'), unit('g')], 'windows')?.code).toBe('g');
});

test('any spelling of a kind of package offers every unit of that kind', () => {
  const options = posUnitPickerOptions([unit('1', '小包'), unit('2', 'Paquete'), unit('3', 'caja')], 'browser');
  const offered = (query: string) => options.filter((option) => posUnitMatchesQuery(option, query, 'browser'));
  expect(offered('pqt').map(({ code }) => code)).toEqual(['1', '2']);
  expect(offered('').length).toBe(3);
  // "paquete" contains a u but doesn't begin with one, and a Latin query looks at beginnings only.
  expect(offered('u')).toEqual([]);
});

test.each<UnitHost>(['browser', 'windows', 'android'])(
  'kilos are offered for each of their names, punctuation alone offers nothing, and blanks everything [%s]',
  (host) => {
    const [option] = posUnitPickerOptions([unit('kg', 'KG')], host);
    const isOffered = (query: string) => option && posUnitMatchesQuery(option, query, host);
    // A full stop normalizes to nothing yet isn't blank, so it offers nothing, while two blanks
    // count as no query at all.
    expect(['.', 'g', '克'].map(isOffered)).toEqual([false, false, false]);
    expect(['  ', '公斤', '千克', 'kilo', 'k'].map(isOffered)).toEqual([true, true, true, true, true]);
  },
);

test('a unit that the database lacks stands first and has no code to choose', () => {
  // The second kg repeats a code and is dropped. 瓶 and Botella have no code, so their normalized
  // names are compared; both give botella, and the first stays.
  const units = [unit('kg'), unit('kg', 'again'), unit('', '瓶'), unit('', 'Botella')];
  expect(
    posUnitPickerOptions(units, 'browser', 'frasco', '99').map(({ code, name, unknown }) => [code, name, unknown]),
  ).toEqual([
    ['', 'frasco', true],
    ['kg', 'kg', false],
    ['', 'botella', false],
  ]);
  expect(posUnitPickerOptions(units, 'browser', 'kg', 'kg').some(({ unknown }) => unknown)).toBe(false);
});
