/*
 * Keeps the list of connection records on the page in step with the trace and handles the clicks
 * on it. News from the trace, the opening of the card and some clicks all lead to
 * `renderDatabaseConnectionRecords`, which draws everything anew from the history. Which records
 * are open is kept in the page itself, so it is read before each drawing and put back with it.
 * Only the expansion of the phone's earlier records lives in a variable. Clicks are caught on the
 * document and matched against one table of selectors.
 */
import { $, html, type Markup, setHtml } from '../../core/dom';
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { services } from '../../core/services';
import type { DatabaseConnectionRecord } from '../trace/services';
import {
  closeDatabaseConnectionDiagnostics,
  copyDatabaseConnectionRecord,
  openDatabaseConnectionDiagnostics,
} from './diagnostics';
import { renderConnectionRecord } from './markup';

const noRecords = html`<li class="connection-records-none">尚无连接记录。</li>`;

/** The phone's list of earlier records is open. */
let databaseConnectionRecordsExpanded = false;

/**
 * The position is the last resort, since it changes when a newer record comes, while id and time
 * stay with the record.
 */
const recordKey = ({ id, created_at }: DatabaseConnectionRecord, position: number): string =>
  id || created_at || String(position);

/**
 * Gives the keys of the records that contain a match for `openPart`, so the same function serves
 * open records and open steps.
 */
function keysOf(root: ParentNode, openPart: string): Set<string> {
  const records = [...root.querySelectorAll<HTMLElement>('[data-connection-record]')];
  return new Set(
    records.filter((item) => item.querySelector(openPart)).map((item) => item.dataset.connectionRecord ?? ''),
  );
}

function showMoreToggle(isEmpty: boolean): void {
  const toggle = $<HTMLButtonElement>('[data-more-connection-records]');
  if (!toggle) return;
  toggle.disabled = isEmpty;
  toggle.setAttribute('aria-expanded', String(databaseConnectionRecordsExpanded));
  const text = databaseConnectionRecordsExpanded ? '收起记录' : '更多记录';
  // Writes into the label where there is one, so the toggle's other content survives; otherwise
  // the toggle's whole text is replaced.
  (toggle.querySelector('[data-connection-records-label]') ?? toggle).textContent = text;
}

/** Draws the records anew and leaves open what the user had opened. */
export function renderDatabaseConnectionRecords(): void {
  services.prepareAndroidDatabaseCards();
  const list = $('#databaseConnectionRecordList');
  if (!list) return;
  const onPhone = isAndroidFullCatalogMode();
  // The phone's latest card can't be folded. What the user has opened is among the earlier
  // records, so the search starts at the list's parent.
  const area = (onPhone && list.parentElement) || list;
  // Both sets must be read before `setHtml` replaces the elements that hold this state.
  const openRecords = keysOf(area, '[data-connection-record-toggle][aria-expanded="true"]');
  const openSteps = keysOf(area, '.connection-record-more[open]');
  const history = services.databaseConnectionTrace.history();
  const draw = (record: DatabaseConnectionRecord, position: number, latest = false): Markup => {
    const key = recordKey(record, position);
    return renderConnectionRecord(record, { position, key, latest, onPhone, open: openRecords.has(key) });
  };
  showMoreToggle(history.length === 0);
  const [newest] = history;
  if (onPhone) {
    setHtml(list, newest ? draw(newest, 0, true) : noRecords);
    const earlier = $('#databaseConnectionRecordHistoryList');
    const isShown = databaseConnectionRecordsExpanded && history.length > 0;
    // Goes through the whole history again, newest included, so each position is still the index
    // in `history()` that the copy button needs.
    setHtml(earlier, html`${isShown && history.map((record, position) => draw(record, position))}`);
    if (earlier) earlier.hidden = !isShown;
  } else {
    setHtml(list, newest ? html`${history.map((record, position) => draw(record, position))}` : noRecords);
  }
  // The steps are drawn closed and opened afterwards, whereas an open record is already drawn open
  // through `place.open`.
  for (const item of area.querySelectorAll<HTMLElement>('[data-connection-record]')) {
    const steps = item.querySelector<HTMLDetailsElement>('.connection-record-more');
    if (steps && openSteps.has(item.dataset.connectionRecord ?? '')) steps.open = true;
  }
}

async function clearRecords(): Promise<void> {
  const isSure = await services.showVarnoConfirm({
    icon: '清',
    title: '清空连接记录？',
    message: '将删除这台设备上的全部连接记录，不影响商品和连接。',
    confirmText: '清空',
    cancelText: '取消',
  });
  // Without a yes neither the trace nor the page is touched.
  if (!isSure) return;
  services.databaseConnectionTrace.clear();
  renderDatabaseConnectionRecords();
  services.notice('连接记录已清空');
}

/**
 * Changes the one record in place, without a redraw. The `aria-expanded` written here is what
 * `keysOf` finds at the next drawing.
 */
function toggleRecord(heading: HTMLElement): void {
  const details = heading
    .closest('[data-connection-record]')
    ?.querySelector<HTMLElement>('[data-connection-record-details]');
  // A record that is hidden now is about to open. Without details the heading is treated as
  // closed.
  const opens = details?.hidden ?? true;
  if (details) details.hidden = !opens;
  heading.setAttribute('aria-expanded', String(opens));
}

/**
 * The first selector that matches the clicked element or an ancestor wins, and no other action
 * runs for that click.
 */
const actions: readonly (readonly [selector: string, act: (control: HTMLElement) => unknown])[] = [
  [
    '[data-more-connection-records]',
    () => {
      databaseConnectionRecordsExpanded = !databaseConnectionRecordsExpanded;
      renderDatabaseConnectionRecords();
    },
  ],
  ['[data-open-connection-diagnostics]', openDatabaseConnectionDiagnostics],
  ['[data-close-connection-diagnostics]', closeDatabaseConnectionDiagnostics],
  ['[data-copy-connection-diagnostics]', () => copyDatabaseConnectionRecord()],
  ['[data-clear-connection-records]', clearRecords],
  ['[data-connection-record-toggle]', toggleRecord],
  [
    '[data-copy-connection-record]',
    ({ dataset }) =>
      copyDatabaseConnectionRecord(services.databaseConnectionTrace.history()[Number(dataset.copyConnectionRecord)]),
  ],
];

function handleDatabaseConnectionRecordClick({ target }: MouseEvent): void {
  if (!(target instanceof Element)) return;
  for (const [selector, act] of actions) {
    // `closest` lets a click on an icon or text inside a button count for the button.
    const control = target.closest<HTMLElement>(selector);
    if (!control) continue;
    void act(control);
    return;
  }
}

export function startConnectionRecords(): void {
  const card = $('#databaseConnectionRecordsInline');
  // Without the card there is neither a click listener nor a subscription.
  if (!card) return;
  card.addEventListener('toggle', () => {
    // `toggle` is sent for closing too, so the state has to be checked.
    if (card instanceof HTMLDetailsElement && card.open) renderDatabaseConnectionRecords();
  });
  // On the document, the listener also reaches the controls in the dialog, and those drawn later
  // need none of their own.
  document.addEventListener('click', handleDatabaseConnectionRecordClick);
  services.databaseConnectionTrace.subscribe((event, record) => {
    // The names of the networks may arrive when the check is over.
    const isNews = event === 'finished' || event === 'cleared' || (event === 'updated' && record?.result !== 'pending');
    // A closed card skips the drawing, since opening it draws the current history anyway.
    const isSeen = isAndroidFullCatalogMode() || (card instanceof HTMLDetailsElement && card.open);
    if (isNews && isSeen) renderDatabaseConnectionRecords();
  });
  // The phone counts as seen without any `toggle`, so its first drawing has to happen here.
  if (isAndroidFullCatalogMode()) renderDatabaseConnectionRecords();
}
