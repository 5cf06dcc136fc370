/** Servers, forms and the phone's app each say in their own way that there is nothing. Zero is something. */
export const isMissing = (value: unknown): value is null | undefined | '' =>
  value === null || value === undefined || value === '';
