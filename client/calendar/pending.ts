import { areaReady } from '../core/later-areas';

/** Whoever opens the calendar gets its area first. */
export function publishCalendarPending(): void {
  const waiting = {
    async activate() {
      await areaReady('calendar');
      if (window.VarnoCalendar !== waiting) await window.VarnoCalendar?.activate();
    },
  };
  window.VarnoCalendar = waiting;
}
