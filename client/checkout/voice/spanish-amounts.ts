/*
 * Turns an amount in cents into a Spanish sentence to be spoken. The amount is split into pesos
 * and centavos, each part is put into words, and its ending is shortened to suit the noun after
 * it. Numbers are worded from the largest group down, with the same function called again for the
 * count of a group and for what is left over.
 */
import type { Cents } from '../../../contract/values';

/** Amounts as an Argentine cashier says them. */

const small =
  'cero uno dos tres cuatro cinco seis siete ocho nueve diez once doce trece catorce quince dieciséis diecisiete dieciocho diecinueve veinte veintiuno veintidós veintitrés veinticuatro veinticinco veintiséis veintisiete veintiocho veintinueve'.split(
    ' ',
  );
/**
 * Starts at thirty, as the list above has a word for each number below that: 80 is found at 8 - 3
 * = 5.
 */
const tens = 'treinta cuarenta cincuenta sesenta setenta ochenta noventa'.split(' ');
const hundreds =
  'ciento doscientos trescientos cuatrocientos quinientos seiscientos setecientos ochocientos novecientos'.split(' ');

/** From the largest on: its value, the words for one of it, and those that follow the number of several. */
const groups = [
  [1e9, 'mil millones', ' mil millones'],
  [1e6, 'un millón', ' millones'],
  [1e3, 'mil', ' mil'],
] as const;

export function spanishInteger(value: unknown): string {
  const number = Math.max(0, Math.floor(Number(value)) || 0);
  for (const [size, one, several] of groups) {
    if (number < size) continue;
    const count = Math.floor(number / size);
    // 2,300,000 has a count of 2 and a rest of 300,000: "dos" with " millones", then "trescientos
    // mil".
    return followedBy(count === 1 ? one : spanishInteger(count) + several, number % size);
  }
  // Exactly 100 is "cien"; from 101 on the word is "ciento".
  if (number === 100) return 'cien';
  if (number > 100) return followedBy(hundreds[Math.floor(number / 100) - 1] ?? '', number % 100);
  if (number < 30) return small[number] ?? '';
  const unit = number % 10;
  return (tens[Math.floor(number / 10) - 3] ?? '') + (unit ? ` y ${small[unit]}` : '');
}

/**
 * A rest of zero adds nothing, or 1000 would become "mil cero".
 */
const followedBy = (words: string, rest: number): string => (rest ? `${words} ${spanishInteger(rest)}` : words);

/**
 * 21 becomes "veintiún" and 31 "treinta y un". The word boundary keeps the second replacement away
 * from "veintiuno".
 */
const beforeNoun = (value: number): string =>
  spanishInteger(value)
    .replace(/veintiuno$/, 'veintiún')
    .replace(/\buno$/, 'un');

/** "veintiún pesos con cincuenta centavos." */
export function spanishAmountSpeech(cents: Cents): string {
  // Rounded before the split, so that both parts are whole: 3121 gives 31 pesos and 21 centavos.
  const whole = Math.max(0, Math.round(Number(cents)) || 0);
  const [pesos, rest] = [Math.floor(whole / 100), whole % 100];
  const fraction = rest ? ` con ${beforeNoun(rest)} ${rest === 1 ? 'centavo' : 'centavos'}` : '';
  return `${beforeNoun(pesos)} ${pesos === 1 ? 'peso' : 'pesos'}${fraction}.`;
}
