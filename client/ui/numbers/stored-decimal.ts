import { groupThousands } from './amounts';

/** A decimal as it is stored, "1234.500", as people read it here: "1.234,5". Other texts stay as they are. */
export function storedDecimal(value: unknown): string {
  const text = String(value ?? '—').trim();
  const parts = /^([+-]?)(\d+)(?:\.(\d+))?$/.exec(text);
  if (!parts) return text;
  const whole = (parts[2] ?? '').replace(/^0+(?=\d)/, '');
  const decimals = (parts[3] ?? '').replace(/0+$/, '');
  const sign = parts[1] === '-' && (whole !== '0' || decimals) ? '-' : '';
  return `${sign}${groupThousands(whole)}${decimals && `,${decimals}`}`;
}

export function publishStoredDecimal(): void {
  window.VarnoStoredDecimal = storedDecimal;
}
