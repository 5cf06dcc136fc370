/**
 * Whose shop is this? A page learns the account and the database one after the other, and loses sight of them whenever the
 * line comes and goes. There are three answers, and only one of them ends what was begun: while it isn't known, the last
 * known one holds.
 */
type Whose = 'known' | 'not known yet' | 'another';

/** Both name the same things in the same order, such as an account and a database; each is empty until it is known. */
export function whoseIs(before: readonly string[], present: readonly string[]): Whose {
  const isOther = (part: string, index: number): boolean => Boolean(part && before[index] && part !== before[index]);
  if (present.some(isOther)) return 'another';
  return present.every(Boolean) ? 'known' : 'not known yet';
}
