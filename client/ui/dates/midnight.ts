/** Computers in shops are never switched off: what a page says of "today" is wrong the next morning. */
export function everyMidnight(act: () => void): void {
  const now = new Date();
  const midnight = new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1, 0, 0, 0, 100);
  setTimeout(() => {
    act();
    everyMidnight(act);
  }, midnight.getTime() - now.getTime());
}
