/** What the fields of people and devices accept, for new ones and for those that are changed. */

const identityDocumentLength = 8;
export const nameLength = 64;

const lengths: Readonly<Record<string, number>> = { identity_document: identityDocumentLength, contact: 160 };

export const maxLengthOf = (name: string): number => lengths[name] ?? nameLength;

export const isDateField = (name: string): boolean => name.endsWith('_date');

const required: Readonly<Record<string, string>> = {
  device_name: '请填写设备名称',
  display_name: '请填写持有人姓名',
};
const checked = new Set([...Object.keys(required), 'identity_document', 'start_date', 'birth_date', 'contact']);

const identityDocumentProblem = '身份证号必须是8位数字';
export const futureDateProblem = '日期不能晚于今天';

export const digitsOf = (text: string): string => text.replace(/\D/g, '');

// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it looks for
const controlCharacter = /[\u0000-\u001f]/;

/** What is wrong with a field's value, in words that say what to do; empty when nothing is. */
export function fieldProblem(name: string, value: string, today: string, hasBadInput = false): string {
  if (!checked.has(name)) return '';
  if (name in required && !value.trim()) return required[name] ?? '';
  if (name === 'identity_document') {
    const digits = digitsOf(value).slice(0, identityDocumentLength);
    return digits && digits.length !== identityDocumentLength ? identityDocumentProblem : '';
  }
  if (isDateField(name)) {
    if (hasBadInput || (value && !/^\d{4}-\d\d-\d\d$/.test(value))) return '请选择有效日期';
    if (value > today) return futureDateProblem;
  }
  if (controlCharacter.test(value)) return '请删除换行或特殊控制字符';
  const length = maxLengthOf(name);
  return value.length > length ? `最多填写${length}个字符，请缩短。` : '';
}

interface EditedText {
  readonly value: string;
  readonly caret: number;
}

/** The digits of an identity document alone, the caret behind as many of them as before. */
export function keepDigits(value: string, caret: number): EditedText {
  const digits = digitsOf(value).slice(0, identityDocumentLength);
  return { value: digits, caret: Math.min(digitsOf(value.slice(0, caret)).length, digits.length) };
}

/** Puts the digits of a pasted text in place of the selection, as many as there is room for. */
export function pasteDigits(value: string, start: number, end: number, pasted: string): EditedText {
  const before = digitsOf(value.slice(0, start));
  const after = digitsOf(value.slice(end));
  const room = Math.max(0, identityDocumentLength - before.length - after.length);
  const added = digitsOf(pasted).slice(0, room);
  return { value: before + added + after, caret: before.length + added.length };
}
