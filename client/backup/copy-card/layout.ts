/*
 * Moves elements that the backup card already has into new groups, and adds a span for the
 * percentage, when the phone shows the full catalogue. A mark on the card's dataset makes this
 * happen once; the moved elements keep their ids, so they can still be found by them.
 */
import { $ } from '../../core/dom';
import { isAndroidFullCatalogMode } from '../../core/host/mode';

function group(className: string, ...children: (Element | null)[]): HTMLElement {
  const row = document.createElement('div');
  row.className = className;
  // Appending an element that is already in the page moves it, with its listeners. Lookups that
  // found nothing are dropped first, since append would write null as the text "null".
  row.append(...children.filter((child) => child !== null));
  return row;
}

/** With the whole catalogue on the phone, the facts stand beside the key and the percentage on the bar. */
export function preparePhoneCard(): void {
  const card = $('#androidProductBackupCard');
  if (!card || card.dataset.phoneLayout || !isAndroidFullCatalogMode()) return;
  card.dataset.phoneLayout = 'true';

  const key = card.querySelector('#androidProductBackupNow');
  const facts = group(
    'phone-copy-facts',
    card.querySelector('.phone-copy-status'),
    card.querySelector('.phone-copy-time'),
  );
  key?.before(facts);

  const percent = document.createElement('span');
  percent.id = 'androidProductBackupProgressPercent';
  percent.ariaHidden = 'true';
  const bar = card.querySelector('#androidProductBackupProgressBar');
  const label = card.querySelector('#androidProductBackupProgressLabel');
  const count = card.querySelector('#androidProductBackupProgressCount');
  card
    .querySelector('#androidProductBackupProgress')
    ?.append(
      group('android-backup-progress-heading', label, count),
      group('android-backup-progress-track', bar, percent),
    );
}
