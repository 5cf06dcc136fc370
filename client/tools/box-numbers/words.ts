import { formatBoxCalculatorNumber } from './shown';

const digitWords = '零一二三四五六七八九';
const places = ['', '十', '百', '千'];

const digitWord = (digit: string): string => digitWords.charAt(Number(digit));

/** 万 and 亿 take turns: 万, 亿, 万亿, 亿亿 … */
const groupUnit = (group: number): string => (group % 2 ? '万' : '') + '亿'.repeat(Math.floor(group / 2));

/** "0110" as 一百一十. A ten alone is 十, fifteen is 一十五. */
function groupWords(group: string): string {
  if (Number(group) === 10) return '十';
  let words = '';
  let skipped = false;
  for (const [index, digit] of [...group].entries()) {
    if (digit === '0') skipped = words !== '';
    else {
      words += (skipped ? '零' : '') + digitWord(digit) + places[group.length - 1 - index];
      skipped = false;
    }
  }
  return words;
}

/** The words of each group of four digits that isn't zero, the highest first. */
function wordsByGroup(digits: string): string[] {
  const count = Math.ceil(digits.length / 4);
  const padded = digits.padStart(count * 4, '0');
  const parts: string[] = [];
  let skipped = false;
  for (let index = 0; index < count; index += 1) {
    const group = padded.slice(index * 4, index * 4 + 4);
    if (Number(group) === 0) skipped = true;
    else {
      const zero = parts.length > 0 && (skipped || group.startsWith('0')) ? '零' : '';
      parts.push(zero + groupWords(group) + groupUnit(count - 1 - index));
      skipped = false;
    }
  }
  return parts;
}

/** "-1.234,50" as 负一千二百三十四 点 五, however long; a space after 亿 and 万 parts long numbers. */
export function shownAmountInWords(shown: string): string {
  const [whole = '', decimals = ''] = shown.replace('-', '').replaceAll('.', '').split(',');
  const integer = wordsByGroup(whole).join(' ') || '零';
  const fraction = [...decimals.replace(/0+$/, '')].map(digitWord).join('');
  return (shown.startsWith('-') ? '负' : '') + integer + (fraction && ` 点 ${fraction}`);
}

export function boxCalculatorChineseAmount(value: unknown): string {
  return shownAmountInWords(formatBoxCalculatorNumber(value, 2));
}
