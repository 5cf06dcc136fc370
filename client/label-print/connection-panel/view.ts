/*
 * Builds the panel's markup inside a given root and returns the functions through which it is read
 * and drawn. The chosen mode and device live in the two select elements and not in a state of
 * their own, so each drawing reads them back from there. Drawing goes in a fixed order: the list
 * of devices is filled first, because which keys can be pressed depends on the device selected
 * afterwards.
 */
import { html, setHtml } from '../../core/dom';
import type { PanelState } from './printers';

/** The panel's markup, and what can be pressed in each state. */

const markup = html`<div class="card printer-connection">
  <h2>连接打印机</h2>
  <p data-printer-intro></p>
  <div data-printer-controls hidden>
    <label class="field printer-mode-label"><span class="cap">连接方式</span>
      <select class="box" id="printerMode"><option value="classic">普通蓝牙</option><option value="ble">低功耗蓝牙</option></select></label>
    <label class="field"><span class="cap">打印机</span><select class="box" id="printerDevice"></select></label>
    <p class="state plain" data-printer-line><span aria-hidden="true">●</span><span id="printerStatus" role="status"></span></p>
    <p class="note" data-printer-preferred></p>
    <p class="error" id="printerError" role="alert"></p>
    <div class="printer-keys"><button class="key" type="button" id="printerSearch">搜索打印机</button>
    <button class="key main" type="button" id="printerConnect">连接</button>
    <button class="key" type="button" id="printerCancel">取消</button>
    <button class="key" type="button" id="printerDisconnect">断开</button>
    <button class="key" type="button" id="printerSave">设为常用</button>
    <button class="key" type="button" id="printerClear">清除常用</button></div>
  </div>
</div>`;
/**
 * Class names for the status line; a phase that isn't listed gets `plain`.
 */
const looks: Partial<Record<PanelState['phase'], string>> = { connected: 'ok', connecting: 'wait', scanning: 'wait' };
const neutral = '打印机未连接';
/**
 * One element serves each drawing: `replaceChildren` takes it out and puts it back in front. Its
 * empty value stands for no choice.
 */
const noDevice = new Option('请选择设备', '');

export interface PanelView {
  intro(text: string): void;
  render(state: PanelState, isBusy: boolean): void;
  complain(message: string): void;
  /** The user's choice, or the printer's own at first. */
  mode(): string;
  chooseMode(mode: string): void;
  device(): string;
  key(name: string): HTMLButtonElement | null;
}

const nameOf = ({ name, tail }: PanelState['devices'][number]): string => (tail ? `${name} · ${tail}` : name);

/**
 * Looks in the devices shown, not in those found: a preferred one that is filtered out by the mode
 * counts as absent from the list.
 */
function preferredText(shown: PanelState['devices'], preferred: string): string {
  const device = shown.find(({ id }) => id === preferred);
  if (device) return `常用设备：${nameOf(device)}`;
  return preferred ? '常用设备不在列表里，请重新搜索。' : '还没有常用设备。';
}

export function buildView(root: HTMLElement, isPhone: boolean): PanelView {
  setHtml(root, markup);
  const part = <T extends HTMLElement>(selector: string): T | null => root.querySelector<T>(selector);
  // `key('Search')` finds `#printerSearch`, so the names passed in must match the ends of the ids
  // in the markup.
  const key = (name: string): HTMLButtonElement | null => part(`#printer${name}`);
  const modes = part<HTMLSelectElement>('#printerMode');
  const devices = part<HTMLSelectElement>('#printerDevice');
  const disable = (control: { disabled: boolean } | null, isDisabled: boolean): void => {
    if (control) control.disabled = isDisabled;
  };
  const mode = (): string => modes?.value ?? '';
  const device = (): string => devices?.value ?? '';

  function drawDevices(shown: PanelState['devices'], preferred: string): void {
    // Read before the options are replaced, since that loses the selection.
    const before = device();
    const options = shown.map((one) => new Option(nameOf(one) + (one.bonded ? '（已配对）' : ''), one.id));
    devices?.replaceChildren(noDevice, ...options);
    // The former choice comes first, then the preferred device, each only if it is still in the
    // list. With "A" chosen, "B" preferred and just "B" shown, "B" is selected; with neither
    // shown, the empty option is.
    const chosen = [before, preferred].find((id) => shown.some((one) => one.id === id));
    if (devices) devices.value = chosen ?? '';
  }

  function enable(phase: string, isBusy: boolean, preferred: string): void {
    const isUnderWay = phase === 'connecting' || phase === 'scanning';
    // While connected, the lists, search and connect are locked, but saving isn't. With phase
    // `connected`, a device chosen and nothing busy, the keys for disconnecting and saving can be
    // pressed.
    const isTaken = isBusy || isUnderWay || phase === 'connected';
    for (const control of [key('Search'), modes, devices]) disable(control, isTaken);
    // Doesn't look at `isBusy`: a search or connection is busy from the moment it's pressed, and
    // must still be possible to cancel.
    disable(key('Cancel'), !isUnderWay);
    disable(key('Connect'), isTaken || !device());
    disable(key('Disconnect'), isBusy || phase !== 'connected');
    disable(key('Save'), isBusy || isUnderWay || !device());
    // Depends on the stored preference alone, so it can be cleared even when that device isn't in
    // the list.
    disable(key('Clear'), isBusy || !preferred);
  }

  return {
    mode,
    device,
    key,
    intro: (text) => part('[data-printer-intro]')?.replaceChildren(text),
    complain: (message) => part('#printerError')?.replaceChildren(message),
    chooseMode(chosen) {
      // Sets the value without a `change` event, so the panel doesn't mistake it for the user's
      // own choice.
      if (modes) modes.value = chosen;
    },
    render({ phase = 'idle', message, preferred_id, devices: found }, isBusy) {
      // A phone lists the devices of the selected mode. A computer's printers may have no mode,
      // and filtering would empty their list.
      const shown = isPhone ? found.filter((one) => one.mode === mode()) : found;
      drawDevices(shown, preferred_id);
      root.dataset.printerPhase = phase;
      const line = part('[data-printer-line]');
      if (line) line.className = `state ${looks[phase] ?? 'plain'}`;
      part('#printerStatus')?.replaceChildren(message || neutral);
      // Has to follow `drawDevices`, which settles what `device()` returns.
      enable(phase, isBusy, preferred_id);
      part('[data-printer-preferred]')?.replaceChildren(preferredText(shown, preferred_id));
    },
  };
}

/**
 * The markup starts with its controls hidden, and this is what reveals them. On a computer the
 * parts for mode, connecting, disconnecting and cancelling are hidden one by one, and the search
 * key gets the wording for a refresh.
 */
export function showControls(root: HTMLElement, isPhone: boolean): void {
  root.querySelector('[data-printer-controls]')?.removeAttribute('hidden');
  if (isPhone) return;
  const onPhones = '.printer-mode-label, #printerConnect, #printerDisconnect, #printerCancel';
  for (const control of root.querySelectorAll<HTMLElement>(onPhones)) control.hidden = true;
  root.querySelector('#printerSearch')?.replaceChildren('刷新打印机');
}
