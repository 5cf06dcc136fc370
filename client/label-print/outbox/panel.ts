/*
 * Puts a status button and a dialog into the page and keeps both in step with the outbox of the
 * present user. A refresh reads the rows, remembers them, words the button and draws the cards if
 * the dialog is open. One click listener on the dialog leads from a pressed key to its remembered
 * row and the action for it. The actions change rows through the outbox and don't draw the list,
 * so the owner has to call refresh when the outbox changes.
 */
import { html, setHtml } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { blank } from '../../ui/look/blank';
import { setWorking } from '../../ui/working-button';
import type { StagedPrintRow } from '../services';
import { type CardAction, cardActions, countText, drawCards, type ListedPrint } from './cards';
import type { Outbox } from './outbox';
import { tryPrinterAgain } from './phone-print';

/** The labels that are still due: a button at the foot of the screen, and the list that it opens. */

const markup = html`<header class="dialog-head">
    <h2 id="labelOutboxTitle">价签打印记录</h2>
    <span class="spring"></span>
    <button class="key bare close-sign" type="button" data-print-close aria-label="关闭">×</button>
  </header>
  <div class="save-page-content">
    <p id="labelOutboxSummary"></p>
    <ul class="pending-saves" id="labelOutboxRows"></ul>
    <div id="labelOutboxEmpty"></div>
  </div>`;

export interface OutboxPanel {
  /** Draws the button, and the list where it is open. */
  refresh(): Promise<void>;
  /** The rows belong to somebody else now. */
  close(): void;
}

function buildButton(): HTMLButtonElement {
  const button = document.createElement('button');
  const className = 'save-queue-status label-outbox-status';
  Object.assign(button, { id: 'labelOutboxStatus', type: 'button', className, hidden: true });
  // After the tabs for whoever goes there by keyboard; for the eye it stands at the foot of the screen.
  const main = document.querySelector('#main');
  if (main) main.before(button);
  else document.body.append(button);
  return button;
}

function buildDialog(): HTMLDialogElement {
  const dialog = document.createElement('dialog');
  dialog.id = 'labelOutbox';
  dialog.className = 'dialog-frame save-page';
  dialog.setAttribute('aria-labelledby', 'labelOutboxTitle');
  setHtml(dialog, markup);
  document.body.append(dialog);
  return dialog;
}

function drawList(dialog: HTMLDialogElement, prints: readonly ListedPrint[]): void {
  const number = prints.length;
  const summary = number > 0 ? `商品已保存 · ${number} 件价签还没有处理完` : '';
  dialog.querySelector('#labelOutboxSummary')?.replaceChildren(summary);
  const rows = dialog.querySelector('#labelOutboxRows');
  if (rows) drawCards(rows, prints);
  const empty = dialog.querySelector('#labelOutboxEmpty');
  setHtml(empty, number > 0 ? html`` : blank('blank', '暂无待处理的打印记录。'));
}

function actionsOn(dialog: HTMLDialogElement, outbox: Outbox) {
  return {
    async print(row) {
      // Comes first: if the printer isn't ready this throws, and no row has been touched.
      // Otherwise it also lifts the hold that a failed label put on the others.
      await tryPrinterAgain();
      // Not awaited here, so that the others can be queued while this one is under way.
      const printed = outbox.complete(row, () => dialog.open);
      // The others go on too, also those that an earlier page had held back.
      const rows = (await outbox.list()).filter(({ id, state }) => id !== row.id && state === 'waiting');
      // The first failure is the one the user is told of; it doesn't stop the other labels.
      await Promise.all([printed, ...rows.map((other) => outbox.enqueue(other))]);
    },
    async check() {
      // A modal dialog would cover and block whatever opens next.
      dialog.close();
      await window.VarnoLabelPrinting?.open();
    },
    async remove(row) {
      const isChecked = await services.showVarnoConfirm({
        icon: '核',
        title: '移除这条提示？',
        message: '请确认已核对打印机或打印记录；移除此提示不会重新打印。',
        confirmText: '移除',
        cancelText: '保留',
        focusCancel: true,
      });
      // Prints nothing. If the user declines, the row stays as it is.
      if (isChecked) await outbox.acknowledge(row);
    },
  } satisfies Record<CardAction, (row: StagedPrintRow) => Promise<void>>;
}

/**
 * Each call adds elements with fixed ids, so call it once for a page. `presentIdentity` has to
 * give the identity of the moment, as it is asked again after the rows were read.
 */
export function buildOutboxPanel(outbox: Outbox, presentIdentity: () => string): OutboxPanel {
  const button = buildButton();
  const dialog = buildDialog();
  const actions = actionsOn(dialog, outbox);
  let shown: StagedPrintRow[] = [];
  // Number of the latest refresh. If refresh 2 answers before refresh 1, the first comes back with
  // `mine` 1 against `newest` 2 and draws nothing.
  let newest = 0;

  async function refresh(): Promise<void> {
    const mine = ++newest;
    const identity = presentIdentity();
    const rows = await outbox.list();
    // An answer that is out of date, or that was read for the user before this one, changes
    // neither the page nor `shown`.
    if (mine !== newest || identity !== presentIdentity()) return;
    shown = rows;
    const prints = rows.map((row) => ({ row, isSending: outbox.isSending(row) }));
    const text = countText(prints);
    if (button.textContent !== text) button.textContent = text;
    button.hidden = !text;
    // A row that neither waits nor is being sent by this outbox needs somebody's look, also one
    // still stored as sending.
    button.dataset.attention = String(prints.some(({ row, isSending }) => !isSending && row.state !== 'waiting'));
    document.body.classList.toggle('has-due-labels', !button.hidden);
    if (dialog.open) drawList(dialog, prints);
  }

  // A failure ends here as a message and the key is given back either way, which is why the click
  // listener needn't wait for the promise.
  async function press(key: HTMLButtonElement, work: () => Promise<unknown>): Promise<void> {
    setWorking(key, true);
    try {
      await work();
    } catch (error) {
      showFailure(error);
    }
    setWorking(key, false);
  }

  button.addEventListener('click', () => {
    // What sent the user here would lie over the list.
    window.VarnoSaveResultNotices?.dismiss();
    // Opened before the refresh, because refresh draws the list only in an open dialog.
    dialog.showModal();
    refresh().catch((error: unknown) => services.notice(`待打印记录读取失败：${errorMessage(error)}`, true));
  });
  dialog.addEventListener('click', ({ target }) => {
    // A press on something inside a key counts for that key; one beside the keys finds none, and
    // nothing below happens.
    const key = target instanceof Element ? target.closest('button') : null;
    if (key?.dataset.printClose !== undefined) dialog.close();
    const id = key?.closest<HTMLElement>('[data-print-row]')?.dataset.printRow;
    // Taken from the latest rows, not from the card: if the row has left the list since the card
    // was drawn, the press does nothing.
    const row = shown.find((one) => one.id === id);
    const action = cardActions.find((name) => name === key?.dataset.printAction);
    if (key && row && action) void press(key, () => actions[action](row));
  });
  return { refresh, close: () => dialog.close() };
}
