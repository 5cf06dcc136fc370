/*
 * Draws a block inside a host element that names the payment terminal linked to a person and, for
 * those who may manage it, a form to bind or unbind one. The mount function keeps the terminal,
 * the form and two flags in its closure, and render rebuilds the block from them. A change runs
 * through send, which posts it with the known revision, then either redraws from the reply or
 * takes over the terminal carried by the error. The caller gets back a function that takes the
 * block down.
 */
import {
  type PaymentTerminal,
  type PaymentTerminalChange,
  peoplePaths,
  profileActions,
} from '../../../contract/people';
import { html, rawHtml, setHtml } from '../../core/dom';
import { isRecord } from '../../core/json-record';
import { errorMessage } from '../../core/requests/error';
import { icon } from '../../ui/look/icons';
import type { PaymentTerminalLinks } from '../services';
import { createReaderForm, type ReaderForm } from './form';

const shownReader = ({ bound, model, serial }: PaymentTerminal): string =>
  bound ? `${model || '刷卡机'} · ${serial}` : '尚未对应刷卡机';

/** What stands there since somebody else was quicker; null when a refusal tells of nothing. */
function readerIn(error: unknown): PaymentTerminal | null {
  // Anything that isn't a record with a record under conflict is read as an empty object, so both
  // type checks fail and null comes back. A conflict of { bound: false, revision: 4 } passes and
  // yields empty strings for model and serial.
  const { bound, model, serial, revision } = isRecord(error) && isRecord(error.conflict) ? error.conflict : {};
  const isReader = typeof bound === 'boolean' && typeof revision === 'number';
  return isReader ? { bound, revision, model: String(model ?? ''), serial: String(serial ?? '') } : null;
}

/** What the block tells of the reader beside a till; whoever may change that opens the form below. */
export const mountCardReader: PaymentTerminalLinks['mount'] = (host, person, options) => {
  const { storeId, api, canManage = false, sourceVerified = false } = options;
  const { isCurrent = () => true, canInteract = () => true, afterSave = () => {} } = options;
  if (!person.payment_terminal) return () => {};

  let terminal = person.payment_terminal;
  let form: ReaderForm | null = null;
  let isDisposed = false;
  let isBusy = false;
  const canSave = sourceVerified && person.status === 'active';
  const path = `${peoplePaths.profiles}/${encodeURIComponent(person.id)}${profileActions.paymentTerminal}`;
  // Checked before sending and again after each answer, because the person, the page or the host
  // may have gone while the request was under way.
  const isAlive = (): boolean => !isDisposed && isCurrent() && host.isConnected;

  const block = document.createElement('div');
  block.className = 'payment-terminal-link';

  const info = document.createElement('b');

  function render(): void {
    setHtml(
      block,
      html`<p class="payment-terminal-info">${rawHtml(icon('terminal'))}<span><small>对应刷卡机</small></span></p>`,
    );
    info.textContent = shownReader(terminal);
    block.querySelector('.payment-terminal-info > span')?.append(info);
    if (!canManage) return;
    form = createReaderForm(terminal, canSave, {
      bind: (reader) => send({ action: 'bind', ...reader }),
      unbind: () => send({ action: 'unbind' }),
      cancel,
    });
    form.element.dataset.paymentTerminalPerson = person.publicid || person.id;
    block.append(form.element);
  }

  // Redrawing builds a new form from terminal, which drops whatever was typed. During a save it
  // does nothing, since the answer still needs the present form.
  function cancel(): void {
    if (isBusy) return;
    render();
    // What the list has put off while the form was open may come now.
    void refresh().catch(() => {});
  }

  const refresh = async (): Promise<void> => {
    await afterSave();
  };

  async function send(change: Pick<PaymentTerminalChange, 'action' | 'serial' | 'model'>): Promise<void> {
    if (isBusy || !isAlive() || !canInteract()) return;
    isBusy = true;
    form?.lock('正在保存…');
    try {
      // The revision is the one last shown here. After a conflict with revision 5 the catch below
      // stores it, so the next attempt sends 5 and not the old number.
      const body: PaymentTerminalChange = { store_id: storeId, expected_revision: terminal.revision, ...change };
      const reply = await api<{ payment_terminal: PaymentTerminal }>(path, body);
      if (!isAlive()) return;
      terminal = reply.payment_terminal;
      // Cleared before the redraw, so that cancel works on the new form even while afterSave is
      // still running.
      isBusy = false;
      render();
      await refresh();
    } catch (error) {
      if (!isAlive()) return;
      isBusy = false;
      // Whoever saves once more has read what she replaces.
      terminal = readerIn(error) ?? terminal;
      // Only the text is renewed here. A full render would replace the form and lose the entries
      // the user may want to send again.
      info.textContent = shownReader(terminal);
      form?.unlock(errorMessage(error) || '没有保存，请重试。');
    }
  }

  render();
  host.append(block);
  return () => {
    isDisposed = true;
    for (const input of block.querySelectorAll('input')) input.value = '';
    block.remove();
  };
};
