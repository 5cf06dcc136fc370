/*
 * Searches credentials on the server and shows the cards, an empty notice or the error in the
 * result element. A failed request becomes markup too, so callers needn't catch it. The element's
 * `hidden` state also tells the refresh whether a search is on show.
 */
import { type CalendarCredential, calendarPaths } from '../../../contract/calendar';
import { holdCurrent } from '../../core/current';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { credentialCard } from '../personal/credentials';
import { calendarRequest } from '../request';

/**
 * Counts the searches begun; one that is no longer the latest when its answer comes draws nothing.
 */
let searches = 0;

export async function searchCalendarCredentials(): Promise<void> {
  searches += 1;
  const isCurrent = holdCurrent(() => searches);
  const query = $<HTMLInputElement>('#calendarCredentialQuery')?.value.trim() ?? '';
  // An empty query sends no request, yet it has raised the counter, so a slower earlier answer
  // can't reopen the cleared result.
  const found = query ? await resultOf(query) : null;
  const result = $('#calendarCredentialSearchResult');
  if (!result || !isCurrent()) return;
  result.hidden = !found;
  setHtml(result, found ?? html``);
}

async function resultOf(query: string): Promise<Markup> {
  try {
    const path = `${calendarPaths.credentials}?q=${encodeURIComponent(query)}`;
    const { items = [] } = await calendarRequest<{ items?: CalendarCredential[] }>(path);
    const cards = items.map((credential) => credentialCard(credential, { hasActions: true, hasProgress: true }));
    return html`<h3>查询结果</h3>${items.length > 0 ? cards : html`<p class="muted">未找到该证件。</p>`}`;
  } catch (error) {
    return html`<p class="error">${errorMessage(error)}</p>`;
  }
}

/** After something has changed that it may show. */
export async function refreshCredentialSearch(): Promise<void> {
  if ($('#calendarCredentialSearchResult')?.hidden === false) await searchCalendarCredentials();
}
