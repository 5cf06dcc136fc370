import type { PrinterProfile } from '../../../contract/label-print';
import { html, type Markup, rawHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import { defaultPrinterId, isUsableDefault } from '../workbench-printer/default-printer';

/** What can't be read is no choice; the page has said so. */
export function keptDefault(): string {
  try {
    return defaultPrinterId();
  } catch {
    return '';
  }
}

interface PrinterCard {
  title: string;
  /** Where it stands and how it is. */
  detail: string;
  keys: Markup;
  /** Of a printer that can be the default. */
  profile?: PrinterProfile | undefined;
}

export function printerCard({ title, detail, keys, profile }: PrinterCard, defaultId = ''): Markup {
  const isDefault = profile !== undefined && profile.id === defaultId;
  const choice =
    profile &&
    html`<label class="tick"><input type="radio" name="lpDefaultPrinter" data-default-printer="${profile.id}"${!isUsableDefault(profile) && rawHtml(' disabled')}><i>${rawHtml(icon('check'))}</i>${isDefault ? '默认打印机' : '设为默认打印机'}</label>`;
  return html`<li class="lp-device${isDefault && ' is-default'}">
    <p><b class="one-line">${title}</b><small class="one-line">${detail}</small></p>
    ${choice}${keys}
  </li>`;
}

/** A choice that the device didn't keep is taken back. */
export function tickDefault(list: Element | null, defaultId: string): void {
  for (const radio of list?.querySelectorAll<HTMLInputElement>('[data-default-printer]') ?? [])
    radio.checked = radio.dataset.defaultPrinter === defaultId;
}
