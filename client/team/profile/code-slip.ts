import { html, setHtml } from '../../core/dom';
import { displayInquiryUpdateDate } from '../../ui/dates/shown-date';
import type { ActiveCode } from './code-replies';
import { part } from './panel';

/** A code as it is read aloud across the shop or typed from a photo of the screen, with the account that it belongs to. */
export function codeSlip(caption: string, account: string, { code, expiresAt }: ActiveCode): HTMLElement {
  const slip = part('div', 'team-code-slip');
  const until = displayInquiryUpdateDate(new Date(expiresAt).toISOString());
  setHtml(
    slip,
    html`<div><p><small>账号：</small><b>${account}</b></p>
      <p><small>${caption}</small><b class="team-code"><span>${code.slice(0, 4)}</span><span>${code.slice(4)}</span></b></p></div>
      <p class="team-code-end"><span class="visually-hidden"> · </span>到期时间：${until}</p>`,
  );
  const copy = part('button', 'key', '复制');
  copy.type = 'button';
  copy.addEventListener('click', () => copyCode(code, slip, copy));
  slip.firstElementChild?.after(copy);
  return slip;
}

async function copyCode(code: string, slip: HTMLElement, button: HTMLElement): Promise<void> {
  try {
    await navigator.clipboard.writeText(code);
    button.textContent = '已复制';
  } catch {
    // Pages of the store's own network have no clipboard: the code stands selected, ready for the device's own menu.
    const signs = slip.querySelector('.team-code');
    if (signs) getSelection()?.selectAllChildren(signs);
    button.textContent = '已选中，请长按复制';
  }
}
