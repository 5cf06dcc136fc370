/** "007" is 7. */
export const plainNumber = (number: string): string => number.replace(/^0+(?=\d)/, '');

/**
 * Compared as text: "007" matches "7", and "00" matches "0".
 */
export const isSameNumber = (one: string, other: string): boolean => plainNumber(one) === plainNumber(other);
