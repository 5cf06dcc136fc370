import { plainSigns } from '../../ui/numbers/plain-signs';

const cuitLength = 11;
const cuitPrefixes = new Set(['20', '23', '24', '27', '30', '33', '34']);
const cuitWeights = [5, 4, 3, 2, 7, 6, 5, 4, 3, 2];

/** Of a tax number or a telephone number. */
export function cuitDigits(text: string): string {
  return plainSigns(text).replace(/\D/g, '');
}

/** "20-12345678-6", as far as it has been typed. */
export function formatCuit(text: string): string {
  const digits = cuitDigits(text).slice(0, cuitLength);
  return [digits.slice(0, 2), digits.slice(2, 10), digits.slice(10)].filter(Boolean).join('-');
}

export function validCuit(digits: string): boolean {
  if (!/^\d{11}$/.test(digits) || !cuitPrefixes.has(digits.slice(0, 2))) return false;
  const sum = cuitWeights.reduce((total, weight, index) => total + weight * Number(digits[index]), 0);
  const remainder = 11 - (sum % 11);
  const checkDigit = remainder === 11 ? 0 : remainder === 10 ? 9 : remainder;
  return Number(digits[10]) === checkDigit;
}

export function cuitValidationMessage(digits: string, isTooLong = false): string {
  if (isTooLong || digits.length > cuitLength) return 'CUIT（税号）只有 11 位数字';
  if (!digits) return '';
  if (digits.length < cuitLength) return `CUIT（税号）还差${cuitLength - digits.length}位`;
  return validCuit(digits) ? '' : 'CUIT（税号）不正确，请核对';
}

export function phoneValidationMessage(digits: string): string {
  return digits && digits.length < 10 ? '电话号须为 10 或 11 位数字' : '';
}

/** "K7QM-2XHD-94TR", as far as it has been typed, with or without its hyphens. */
export function formatRecoveryCode(text: string): string {
  const signs = text.toUpperCase().replace(/[^A-Z0-9]/g, '');
  return signs.match(/.{1,4}/g)?.join('-') ?? '';
}

/** WeChat ids are made of letters, digits and signs; Chinese input and emoji slip in by accident. */
export function sanitizeWechatId(text: string): string {
  return text.replace(/\p{Script=Han}|\p{Extended_Pictographic}|\u200D|[\uFE0E\uFE0F]/gu, '');
}
