import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { calendar } from '../page-state';
import { reloadCalendarPersonal } from '../personal/loading';

/** What the server has stored or deleted is so, even when the calendar can't be read again just now. */
export async function showStoredChange(whatIsDone: string): Promise<void> {
  try {
    await reloadCalendarPersonal();
  } catch (error) {
    // The next look at the month asks for it again.
    calendar.personalLoaded = false;
    services.notice(`${whatIsDone}，但日历没有刷新：${errorMessage(error)}`, true);
  }
}
