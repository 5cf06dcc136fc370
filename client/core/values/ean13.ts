/** The last digit: every second one before it counts three times. */
export function checkDigit(first12: string): number {
  const sum = [...first12].reduce((total, digit, index) => total + Number(digit) * (index % 2 === 0 ? 1 : 3), 0);
  return (10 - (sum % 10)) % 10;
}

export const isEan13 = (code: string): boolean =>
  /^\d{13}$/.test(code) && Number(code[12]) === checkDigit(code.slice(0, 12));
