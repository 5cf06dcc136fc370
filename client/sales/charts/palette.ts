/** What is compared is told apart by these, in this order. */
const compared = [
  '--data-1',
  '--data-2',
  '--data-3',
  '--data-4',
  '--data-5',
  '--blue-ink',
  '--gold-ink',
  '--jade-ink',
  '--lavender-ink',
  '--peach-ink',
  '--teal-ink',
  '--wine-ink',
] as const;

export const comparedColor = (index: number): string => `var(${compared[index % compared.length]})`;
/** Of the period that isn't over yet. */
export const currentColor = 'var(--seal)';
