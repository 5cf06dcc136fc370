/*
 * Reshapes the connection records card for the phone: the collapsible card becomes a plain section
 * with a header, and its clearing button becomes a toggle for a second, hidden list. The work is
 * registered as a service and runs when that service is called, and only in the Android full
 * catalogue mode.
 */
import { $ } from '../../core/dom';
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { provide } from '../../core/services';

/** On the phone the newest connection is always in view, and the earlier ones open below it. */
function prepareConnectionRecords(): void {
  const card = $('#databaseConnectionRecordsInline');
  const summary = card?.querySelector(':scope > summary');
  // A second call ends here: the section took over the card's id, has no `summary` and carries the
  // marker.
  if (!card || !summary || card.dataset.phoneLayout) return;

  const section = document.createElement('section');
  for (const { name, value } of card.attributes) if (name !== 'open') section.setAttribute(name, value);
  section.dataset.phoneLayout = 'true';
  const header = document.createElement('header');
  header.className = summary.className;
  // Appending moves the existing nodes, so listeners bound to them survive. The spread is needed
  // because `childNodes` shrinks while nodes move out.
  header.append(...summary.childNodes);
  header.querySelector('p')?.remove();
  summary.replaceWith(header);
  section.append(...card.childNodes);

  const toggle = section.querySelector('[data-clear-connection-records]');
  if (toggle) turnIntoHistoryToggle(toggle);
  card.replaceWith(section);
}

function turnIntoHistoryToggle(button: Element): void {
  const history = document.createElement('ol');
  history.id = 'databaseConnectionRecordHistoryList';
  history.className = 'connection-records-list';
  history.hidden = true;
  button.parentElement?.after(history);

  // Selectors for the clearing attribute stop matching this button from here on.
  button.removeAttribute('data-clear-connection-records');
  button.setAttribute('data-more-connection-records', '');
  button.setAttribute('aria-expanded', 'false');
  button.setAttribute('aria-controls', history.id);
  const label = document.createElement('span');
  label.dataset.connectionRecordsLabel = '';
  label.textContent = '更多记录';
  button.replaceChildren(label);
}

function prepareAndroidDatabaseCards(): void {
  if (isAndroidFullCatalogMode()) prepareConnectionRecords();
}

export function provideDatabaseCards(): void {
  provide({ prepareAndroidDatabaseCards });
}
