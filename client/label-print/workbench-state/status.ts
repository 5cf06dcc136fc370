import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { showStatusLine } from '../../ui/notices/status-line';
import { page } from './page';

/** The line under the heading of the printing page, which the user reads while something runs. */
export function setStatus(text: string, isError = false): void {
  showStatusLine($('#lpStatus'), text, isError);
  page.statusText = text;
  page.statusIsError = isError;
  services.followLabelStatus();
}
