/** Scanners type: the digits of a code faster than any person, and Enter. */

const shortestCode = 6;
const longestPauseMs = 35;

/** Digits typed in one go, and when the last one was. */
export interface TypedDigits {
  readonly digits: string;
  readonly at: number;
}

export const nothingTyped: TypedDigits = { digits: '', at: Number.NEGATIVE_INFINITY };

/** A digit after a pause begins anew. */
export function typeDigit({ digits, at }: TypedDigits, digit: string, now: number): TypedDigits {
  return { digits: now - at < longestPauseMs ? digits + digit : digit, at: now };
}

export const isScanned = ({ digits }: TypedDigits): boolean => digits.length >= shortestCode;
