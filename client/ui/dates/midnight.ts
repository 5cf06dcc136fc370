/** Computers in shops are never switched off: what a page says of "today" is wrong the next morning. */
export function everyMidnight(act: () => void): void {
  let day = new Date().toDateString();
  const look = (): void => {
    const today = new Date().toDateString();
    if (today === day) return;
    day = today;
    act();
  };
  const wait = (): void => {
    const now = new Date();
    const midnight = new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1, 0, 0, 0, 100);
    setTimeout(() => {
      look();
      wait();
    }, midnight.getTime() - now.getTime());
  };
  wait();
  // While a device sleeps its timers stand still, and go off hours after it was taken up again.
  document.addEventListener('visibilitychange', look);
}
