/*
 * Shows a short text to the user, through window.lumatraNotice if the page has it, else in one
 * toast that is built on first need and then reused. That toast is hidden by a single shared timer
 * or by its close button.
 */
import { html, setHtml } from '../../core/dom';

let hideTimer: ReturnType<typeof setTimeout> | undefined;

export function stopNativeNotification(): void {
  // Stops the timer alone; a toast that is showing stays.
  clearTimeout(hideTimer);
}

/** A short notification on any page: through the page's own toast where there is one. */
export function notify(message: unknown, duration = 3500, isError = false): true {
  const text = String(message);
  const failed = isError === true;
  if (window.lumatraNotice) window.lumatraNotice(text, failed);
  else showFallback(text, duration, failed);
  return true;
}

function hide(): void {
  clearTimeout(hideTimer);
  document.querySelector('#nativeNotification')?.classList.add('hidden');
}

function buildFallback(): HTMLElement {
  const toast = document.createElement('div');
  toast.id = 'nativeNotification';
  toast.className = 'ui-toast hidden';
  toast.dataset.toast = '';
  setHtml(
    toast,
    html`<span class="ui-toast-icon" data-native-notice-icon aria-hidden="true"></span>
      <span class="ui-toast-copy" data-native-notice-message></span>
      <button class="ui-toast-close" type="button" aria-label="关闭提示">×</button>`,
  );
  toast.querySelector('button')?.addEventListener('click', hide);
  document.body.append(toast);
  return toast;
}

function showFallback(text: string, duration: number, failed: boolean): void {
  const toast = document.querySelector<HTMLElement>('#nativeNotification') ?? buildFallback();
  // The previous message's timer would otherwise hide this one too early.
  clearTimeout(hideTimer);
  // Goes in as a text node, so markup in a message shows literally.
  toast.querySelector('[data-native-notice-message]')?.replaceChildren(text);
  toast.querySelector('[data-native-notice-icon]')?.replaceChildren(failed ? '!' : '✓');
  toast.classList.toggle('error', failed);
  toast.dataset.state = failed ? 'error' : 'success';
  toast.setAttribute('role', failed ? 'alert' : 'status');
  toast.setAttribute('aria-live', failed ? 'assertive' : 'polite');
  toast.classList.remove('hidden');
  // Kept within one to five seconds: 200 becomes 1000, 3500 stays, 9000 becomes 5000.
  hideTimer = setTimeout(hide, Math.min(5000, Math.max(1000, duration)));
}
