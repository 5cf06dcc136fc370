/*
 * Keeps one card at the top of the system settings column and fills it with the state of a
 * compatible backup. The element is built on the first show and held in module state, so later
 * shows rewrite its title, detail, button and bar from what `presentation` derives. Hiding it or
 * switching its button works on that held element and does nothing before there is one.
 */
import type { CompatibleBackupStatus } from '../../../contract/backup';
import { $, html, setHtml } from '../../core/dom';
import { presentation } from './presentation';

/** The first thing on the database's page of the settings, where there is such a copy. */

let card: HTMLElement | null = null;

function openCard(retry: () => void): HTMLElement | null {
  const host = $('[data-settings-pane="system"] > .settings-column');
  // A card that is still in the page is used again; one that was removed with its pane is built
  // anew.
  if (card?.isConnected || !host) return card;
  card = document.createElement('aside');
  card.className = 'card phone-copy compatible-backup-card hidden';
  card.setAttribute('aria-label', '兼容模式备份');
  setHtml(
    card,
    html`<div class="phone-copy-body">
      <div class="phone-copy-row">
        <div class="phone-copy-facts"><strong></strong><p class="phone-copy-status" role="status"></p></div>
        <button class="key" type="button"></button>
      </div>
      <div class="phone-copy-progress"><progress max="100"></progress></div>
    </div>`,
  );
  // Bound once per element: a `retry` handed over by a later call isn't used while this card stays
  // in the page.
  card.querySelector('button')?.addEventListener('click', retry);
  host.prepend(card);
  return card;
}

export function hideCompatibleCopy(): void {
  card?.classList.add('hidden');
}

export function showCompatibleCopy(status: CompatibleBackupStatus, retry: () => void): void {
  const shown = openCard(retry);
  if (!shown) return;
  const { state = 'pending', enabled } = status;
  const view = presentation(status);
  shown.classList.toggle('hidden', !enabled);
  Object.assign(shown.dataset, { busy: String(view.busy), state });
  shown.querySelector('strong')?.replaceChildren(view.title);
  shown.querySelector('p')?.replaceChildren(view.detail);
  const key = shown.querySelector('button');
  key?.classList.toggle('hidden', !view.retry);
  key?.replaceChildren(state === 'pending' ? '现在备份' : '重试');
  const bar = shown.querySelector('progress');
  bar?.parentElement?.setAttribute('data-state', view.progress === 100 ? 'complete' : state);
  // A bar without a `value` attribute is drawn as indeterminate. Setting a number, even 0, ends
  // that.
  if (view.indeterminate) bar?.removeAttribute('value');
  else if (bar) bar.value = view.progress;
  bar?.setAttribute('aria-label', view.detail);
}

/** One request at a time. */
export function enableRetry(isEnabled: boolean): void {
  const key = card?.querySelector('button');
  if (key) key.disabled = !isEnabled;
}
