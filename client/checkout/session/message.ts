import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { checkout } from '../state';

/** The till's one line for what happened. A new message takes the place of the last. */

const shownMs = { error: 9000, success: 8000, info: 5000 } as const;
type MessageKind = keyof typeof shownMs;

const anchor = 'outage-page-status-anchor';
const messageLine = (): HTMLElement | null => $('#outageCheckoutMessage');

function stopTimer(): void {
  if (checkout.messageTimer !== null) window.clearTimeout(checkout.messageTimer);
  checkout.messageTimer = null;
}

/** With `stays` until the next message or article. */
export function setMessage(text: string, kind: MessageKind = 'info', { stays = false } = {}): void {
  const line = messageLine();
  if (!line) return;
  const shown = text.trim();
  if (!shown) {
    clearMessage();
    return;
  }
  stopTimer();
  const known = kind in shownMs ? kind : 'info';
  line.textContent = shown;
  line.className = `${anchor} ${known}`;
  line.ariaHidden = 'false';
  line.role = known === 'error' ? 'alert' : 'status';
  if (!stays) checkout.messageTimer = window.setTimeout(clearMessage, shownMs[known]);
}

/** Also while the till is closed, when nobody sees its line. */
export function tellTill(text: string): void {
  if ($('#outageCheckoutDialog[open]')) setMessage(text);
  else services.notice(text);
}

export function clearMessage(): void {
  const line = messageLine();
  if (!line) return;
  stopTimer();
  line.textContent = '';
  line.className = `${anchor} hidden`;
  line.ariaHidden = 'true';
  line.role = null;
}
