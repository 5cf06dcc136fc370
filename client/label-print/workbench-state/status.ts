import { $ } from '../../core/dom';
import { page } from './page';
import { upperRooms } from './upper-rooms';

/** The line under the heading of the printing page, which the user reads while something runs. */
export function setStatus(text: string, isError = false): void {
  const line = $('#lpStatus');
  if (line) line.textContent = text;
  line?.classList.toggle('error', isError);
  page.statusText = text;
  page.statusIsError = isError;
  upperRooms.followStatus();
}
