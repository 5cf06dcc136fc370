/*
 * Tests the panel that connects a printer, against a port that stands in for the app. What the
 * panel posts is collected in `calls`; `status` is answered at once with the current `state`, and
 * any other action only when a test calls `reply`, so a test can also leave it unanswered. Timers
 * are faked, which lets waits of many seconds pass immediately.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { HostPort, PrinterState } from '../../core/host/bridges';
import { element } from '../../ui/page-under-test';
import { printerState } from '../phone-under-test';
import { startConnectionPanel } from './panel';

interface Call {
  id: string;
  action: string;
  resource_id?: string;
  device_id?: string;
}

const device = { id: 'belt', name: 'Etiquetadora Q2', mode: 'classic', tail: 'A1:4F', bonded: true, discovered: true };
/**
 * The same printer data twice, apart from id, name and mode, so the two differ in kind.
 */
const devices = [device, { ...device, id: 'mini', name: 'Mini', mode: 'ble' }] as PrinterState['devices'];
const idle = printerState({ phase: 'idle', devices, connected_id: '' });

let calls: Call[];
let port: HostPort;
let database: string;
let state: PrinterState;

const root = () => element('#labels');
const key = (name: string) => element<HTMLButtonElement>(`#printer${name}`);
/**
 * The answer carries the id of its call, and does nothing while no panel listens.
 */
const reply = ({ id }: Call, data: object) => port.onmessage?.({ data: JSON.stringify({ id, ok: true, data }) });
const asked = (action: string) => calls.filter((call) => call.action === action);
/**
 * Gives the first call of this action and fails with a clear message if there is none.
 */
const onlyCall = (action: string): Call => {
  const [call] = asked(action);
  if (!call) throw new Error(`Nobody asked for ${action}.`);
  return call;
};

beforeEach(() => {
  // Only timers are faked: microtasks still run by themselves, and the answers to `status` depend
  // on them.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
  document.body.innerHTML = '<section id="labels" class="tab-panel active">价签</section>';
  [calls, database, state] = [[], '7', idle];
  port = {
    onmessage: null,
    postMessage(text) {
      const call: Call = JSON.parse(text);
      calls.push(call);
      // Answered after `postMessage` has returned, as a real port would, and with the state of
      // that moment.
      if (call.action === 'status') queueMicrotask(() => reply(call, state));
    },
  };
  vi.stubGlobal('VarnoPrinters', port);
  vi.stubGlobal('VarnoLabelPrinting', undefined);
  vi.stubGlobal('labelAccountContext', () => ({ account_key: 'ana', resource_id: database }));
});
afterEach(() => {
  // Its timers go with the page.
  vi.clearAllTimers();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('beside the print workbench the panel leaves the page and the printers alone', () => {
  vi.stubGlobal('VarnoLabelPrinting', {});
  startConnectionPanel();
  // The text of the page is untouched, nobody listens at the port and nothing was asked.
  expect([root().innerHTML, port.onmessage, calls]).toEqual(['价签', null, []]);
});

test('a printer of the chosen kind is connected, and nothing else can be pressed meanwhile', async () => {
  startConnectionPanel();
  const list = element<HTMLSelectElement>('#printerDevice');
  await vi.waitFor(() =>
    expect([...list.options].map(({ text }) => text)).toContain('Etiquetadora Q2 · A1:4F（已配对）'),
  );
  expect(list.options).toHaveLength(2);
  list.value = 'belt';
  list.dispatchEvent(new Event('change', { bubbles: true }));
  key('Connect').click();
  // Read before any answer to `connect`, so this is the state in between: only calling off is
  // possible.
  expect([root().dataset.printerPhase, key('Search').disabled, key('Cancel').disabled]).toEqual([
    'connecting',
    true,
    false,
  ]);
  expect(onlyCall('connect')).toMatchObject({ device_id: 'belt', resource_id: '7' });
  // Changed along with the answer, so that later questions for the status agree with it.
  state = printerState({ devices, connected_id: 'belt' });
  reply(onlyCall('connect'), state);
  await vi.waitFor(() => expect(root().dataset.printerPhase).toBe('connected'));
  expect([key('Disconnect').disabled, key('Connect').disabled]).toEqual([false, true]);

  // The panel isn't told of the new database. Within 300 ms it has to notice by itself, let the
  // old printer go and ask again for `8`.
  database = '8';
  await vi.advanceTimersByTimeAsync(300);
  expect([asked('disconnect').length, asked('status').at(-1)?.resource_id]).toEqual([1, '8']);
});

test('a search that nobody answers is ended after a while, and one that is called off without a word', async () => {
  startConnectionPanel();
  await vi.waitFor(() => expect(key('Search').disabled).toBe(false));
  key('Search').click();
  // Nobody answers `search`, so the panel itself has to send `stop` and show the error.
  await vi.advanceTimersByTimeAsync(25_000);
  expect(asked('stop')).toHaveLength(1);
  expect(element('#printerError').textContent).toContain('没有回应');
  key('Search').click();
  key('Cancel').click();
  reply(onlyCall('cancel'), idle);
  await vi.advanceTimersByTimeAsync(30_000);
  // Still the one `stop` from the first search: the cancelled one has left no timer that ends it
  // again, and the old error is gone.
  expect([asked('stop').length, element('#printerError').textContent]).toEqual([1, '']);
});

test('who leaves the page lets the printer go', async () => {
  startConnectionPanel();
  root().classList.remove('active');
  await vi.waitFor(() => expect(asked('release')).toHaveLength(1));
  // Emptied so that the last check sees only what is asked after the release: in ten seconds,
  // nothing.
  calls.length = 0;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(calls).toEqual([]);
});
