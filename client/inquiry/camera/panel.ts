import { $ } from '../../core/dom';
import { state } from '../../core/state';
import { lastOpenDialog } from '../../ui/dialogs/open-dialogs';

/** The scanner's page over the page. While the camera starts it can't be seen, and what lies below can be pressed. */

export const scannerPanel = (): HTMLElement | null => $('#barcodeScannerDialog');

/** What had the focus before the scanner took it. */
let focused: Element | null = null;

/** Above an open dialog stands only what is in it. */
export function showStartingPanel(opener: Element | null): void {
  const panel = scannerPanel();
  const place = opener?.closest('dialog[open]') ?? lastOpenDialog() ?? document.body;
  if (!panel) return;
  if (panel.parentElement !== place) place.append(panel);
  panel.classList.remove('hidden');
  panel.classList.toggle('whole-picture', state.barcodeScanOptions?.wholePicture === true);
  letPanelPrepare();
  showTiming(false);
  $('#barcodeScannerStatus')?.replaceChildren();
}

export function letPanelPrepare(): void {
  const panel = scannerPanel();
  if (!panel) return;
  panel.classList.add('preparing');
  panel.inert = true;
  panel.ariaHidden = 'true';
}

/** The user has gone on to something else while the camera was starting. */
export function isCovered(): boolean {
  return lastOpenDialog() !== (scannerPanel()?.closest('dialog') ?? null);
}

export function showRunningPanel(): void {
  const panel = scannerPanel();
  if (!panel) return;
  panel.classList.remove('preparing');
  panel.inert = false;
  panel.ariaHidden = 'false';
  focused ??= document.activeElement;
  panel.focus({ preventScroll: true });
}

export function hideBarcodeScannerPanel(): void {
  const panel = scannerPanel();
  if (!panel) return;
  const hadFocus = panel.contains(document.activeElement);
  panel.classList.add('hidden');
  panel.classList.remove('preparing');
  panel.inert = true;
  panel.ariaHidden = 'true';
  // A dialog that is drawn anew would take the scanner along.
  if (panel.parentElement !== document.body) document.body.append(panel);
  if (hadFocus && focused instanceof HTMLElement && focused.isConnected) focused.focus({ preventScroll: true });
  focused = null;
}

export function showTiming(isShown: boolean): void {
  const timing = $('#barcodeScannerTiming');
  if (timing) timing.hidden = !isShown;
  $('#barcodeScannerTitle')?.setAttribute('aria-expanded', String(isShown));
}

export function takeContent(element: HTMLElement): void {
  state.barcodeScannerContentHome = {
    element,
    parent: element.parentNode,
    next: element.nextSibling,
    hidden: element.classList.contains('hidden'),
    attributeHidden: element.hidden !== false,
  };
  $('#barcodeScannerStatus')?.after(element);
  element.classList.remove('hidden');
  element.hidden = false;
}

export function returnContent(): void {
  const home = state.barcodeScannerContentHome;
  state.barcodeScannerContentHome = null;
  if (!home) return;
  const { element, parent, next, hidden, attributeHidden } = home;
  parent?.insertBefore(element, next?.parentNode === parent ? next : null);
  element.classList.toggle('hidden', hidden);
  element.hidden = attributeHidden;
}
