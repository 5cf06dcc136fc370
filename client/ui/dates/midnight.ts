import { shopMidnight, shopToday } from './buenos-aires-time';
import { addDays } from './values';

/** By whose calendar a page says "today". */
interface Calendar {
  today(): string;
  /** When the next day begins, in milliseconds. */
  tomorrow(): number;
}

const device: Calendar = {
  today: () => new Date().toDateString(),
  tomorrow() {
    const now = new Date();
    return new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1).getTime();
  },
};

export const shopCalendar: Calendar = {
  today: () => shopToday(),
  tomorrow: () => Date.parse(shopMidnight(addDays(shopToday(), 1))),
};

/** Computers in shops are never switched off: what a page says of "today" is wrong the next morning. */
export function everyMidnight(act: () => void, calendar = device): void {
  let day = calendar.today();
  const look = (): void => {
    const today = calendar.today();
    if (today === day) return;
    day = today;
    act();
  };
  const wait = (): void => {
    setTimeout(
      () => {
        look();
        wait();
      },
      calendar.tomorrow() + 100 - Date.now(),
    );
  };
  wait();
  // While a device sleeps its timers stand still, and go off hours after it was taken up again.
  document.addEventListener('visibilitychange', look);
}
