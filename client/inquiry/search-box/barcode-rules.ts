/** The weights alternate 1 and 3; with its check digit the sum is a multiple of ten. */
function isEan13(code: string): boolean {
  const sum = [...code].reduce((total, digit, index) => total + Number(digit) * (index % 2 === 0 ? 1 : 3), 0);
  return /^\d{13}$/.test(code) && sum % 10 === 0;
}

/** A handheld scanner may deliver one code twice in one read: the code, else an empty text. */
export function repeatedSunmiEan13(text: string): string {
  const [first, second] = [text.slice(0, 13), text.slice(13)];
  return first === second && isEan13(first) ? first : '';
}

export const isBarcode = (code: string): boolean => /^\d{1,32}$/.test(code);
