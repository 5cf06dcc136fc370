/*
 * Keeps a printer panel in step with the device: button presses and a repeated status read share
 * one path of question and answer, and what comes back is merged into one state that the view
 * draws. Work belongs to a generation and to a scope made of account and database; once either has
 * moved on, a late answer no longer changes the state. Status is read while the panel is active,
 * that is, while its root has the class `active` and the document is visible. An action takes
 * precedence over a status read and abandons it before asking.
 */
import { $ } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { accountContext } from '../workbench-state/context';
import { computerPrinters, type PanelAction, type PanelState, type Printers, phonePrinters } from './printers';
import { buildView, type PanelView, showControls } from './view';

/** Connects this device's printer on a page that has no print workbench: the two would take each other's place. */

const betweenReadsMs = 2000;
/**
 * Comparing two strings is cheap, so a changed account or database is noticed well before the next
 * status read is due.
 */
const betweenLooksMs = 250;
const texts = {
  onPhone: '打开打印机，搜索后选择并连接。',
  onComputer: '选择这台电脑平时打印用的打印机。',
  oldApp: '这个版本的手机应用还不能连接打印机，请更新应用。',
  elsewhere: '请在手机应用里，或在门店电脑上打开这一页。',
  noDatabase: '还没有选择商品数据库，请先连接数据库。',
  searching: '正在准备搜索…',
  connecting: '正在连接…',
};
/**
 * Shared as the starting point and after a change of scope. `#render` spreads it into a new
 * object, so it stays as it is.
 */
const atRest: PanelState = { phase: 'idle', message: '', preferred_id: '', devices: [] };

const database = (): string => String(accountContext().resource_id ?? '');
/**
 * The NUL between the parts keeps pairs apart that would otherwise join to the same text, such as
 * "1" with "23" and "12" with "3".
 */
const scopeKey = (): string => `${accountContext().account_key ?? ''}\0${database()}`;

const isOwnComputer = (): boolean =>
  $('.windows-native-shell') !== null && (location.hostname === 'localhost' || location.hostname.startsWith('127.'));

class ConnectionPanel {
  readonly #root: HTMLElement;
  readonly #view: PanelView;
  readonly #printers: Printers;
  #state = atRest;
  #scope = scopeKey();
  /** Whatever is under way belongs to one; a later answer counts no longer. */
  #generation = 0;
  #isActive = false;
  /**
   * Set while a pressed action waits for its answer; it blocks further actions and status reads.
   * `#isReading` holds back just other reads, so a press can still supersede one.
   */
  #isBusy = false;
  #isReading = false;
  /**
   * Once true, the mode that a state reports no longer moves the user's selection.
   */
  #hasMode = false;

  constructor(root: HTMLElement, view: PanelView) {
    this.#root = root;
    this.#view = view;
    const { VarnoPrinters: port } = window;
    this.#printers = port ? phonePrinters(port, () => this.#isExpected()) : computerPrinters;
  }

  start(): void {
    const view = this.#view;
    const device_id = () => ({ device_id: view.device() });
    const press = (name: string, run: () => unknown) => view.key(name)?.addEventListener('click', () => void run());
    press('Search', () => this.#act('scan', { mode: view.mode() }));
    press('Connect', () => this.#act('connect', device_id()));
    press('Save', () => this.#act('save', device_id()));
    press('Clear', () => this.#act('clear'));
    // `#act` refuses while busy, and a running scan or connection is just what keeps the panel
    // busy. So these two abandon it first.
    for (const action of ['cancel', 'disconnect'] as const) {
      press(action === 'cancel' ? 'Cancel' : 'Disconnect', () => {
        this.#abandon();
        return this.#act(action);
      });
    }
    this.#root.addEventListener('change', ({ target }) => {
      if (target instanceof Element && target.id === 'printerMode') this.#hasMode = true;
      this.#render();
    });
    // Caught on the way down, so it's seen even if a handler below stops the event. The timeout
    // lets the page's own handlers finish first, and the read then finds the context they have
    // left.
    document.addEventListener('change', () => setTimeout(() => void this.#read()), { capture: true });
    const look = () => this.#activate(this.#root.classList.contains('active') && !document.hidden);
    // Drawing also writes a data attribute on this same root and so calls `look` again. That ends
    // at once, because `#activate` ignores a value it already has.
    new MutationObserver(look).observe(this.#root, { attributes: true });
    document.addEventListener('visibilitychange', look);
    window.addEventListener('pagehide', () => this.#activate(false));
    setInterval(() => void this.#read(), betweenReadsMs);
    // Also needed while the panel is inactive: `#read` adopts a new scope before it checks whether
    // it may ask anything.
    setInterval(() => {
      if (this.#scope !== scopeKey()) void this.#read();
    }, betweenLooksMs);
    this.#render();
    look();
  }

  /** What was asked for another account or database is dropped. */
  #isExpected(): boolean {
    // The comparison comes before an answer is used. On a mismatch the read adopts the new scope,
    // which rejects the open calls, and the message at hand is dropped.
    if (this.#scope === scopeKey()) return true;
    void this.#read();
    return false;
  }

  #render(changes: Partial<PanelState> = {}): void {
    this.#state = { ...this.#state, ...changes };
    if (this.#state.mode && !this.#hasMode) {
      this.#view.chooseMode(this.#state.mode);
      this.#hasMode = true;
    }
    this.#view.render(this.#state, this.#isBusy);
  }

  #abandon(): void {
    // Rejecting the open calls lets their `#ask` continue into its error branch. With the
    // generation already raised, it stops there and leaves state and flags to whoever comes next.
    this.#generation += 1;
    this.#printers.abandon();
    this.#isBusy = false;
    this.#isReading = false;
  }

  #activate(isActive: boolean): void {
    if (isActive === this.#isActive) return;
    this.#isActive = isActive;
    if (isActive) {
      void this.#read();
      return;
    }
    this.#abandon();
    this.#printers.tell('release');
  }

  /**
   * Starts afresh for another account or database. The new scope is stored before anything is
   * drawn or told, and the mode may be taken from the printer again.
   */
  #adoptScope(): void {
    const scope = scopeKey();
    if (scope === this.#scope) return;
    this.#abandon();
    this.#scope = scope;
    this.#hasMode = false;
    this.#state = atRest;
    this.#render();
    this.#printers.tell('disconnect');
  }

  async #read(): Promise<void> {
    // Comes before the guards, so that even a hidden or busy panel lets go of the former scope.
    this.#adoptScope();
    if (!this.#isActive || this.#isReading || this.#isBusy) return;
    if (!database()) {
      this.#view.complain(texts.noDatabase);
      this.#printers.tell('disconnect');
      return;
    }
    // No `finally` clears this flag: `#ask` does when its answer counts, and `#abandon` does when
    // it doesn't.
    this.#isReading = true;
    await this.#ask('status', {});
  }

  async #act(action: PanelAction, parameters: { mode?: string; device_id?: string } = {}): Promise<void> {
    if (!this.#isActive || this.#isBusy) return;
    // Drops a status read that is under way, whose older answer could otherwise overwrite what
    // this action shows.
    this.#abandon();
    this.#view.complain('');
    this.#isBusy = true;
    if (action === 'scan') this.#render({ phase: 'scanning', message: texts.searching });
    else if (action === 'connect') this.#render({ phase: 'connecting', message: texts.connecting });
    else this.#render();
    await this.#ask(action, parameters);
  }

  async #ask(action: PanelAction, parameters: { mode?: string; device_id?: string }): Promise<void> {
    // Remembered before waiting. If a read begins in generation 4 and a press raises it to 5, the
    // read's answer finds 4 !== 5 and can't clear the busy flag of the press.
    const generation = this.#generation;
    let changes: Partial<PanelState> = {};
    let complaint = '';
    try {
      changes = await this.#printers.ask(action, database(), parameters);
    } catch (error) {
      complaint = errorMessage(error);
      // Without a new phase the panel would stay at scanning or connecting, with its keys
      // disabled. Other failed actions keep the state and add a complaint.
      if (action === 'scan' || action === 'connect') changes = { phase: 'failed', message: '' };
    }
    if (generation !== this.#generation) return;
    this.#isBusy = false;
    this.#isReading = false;
    this.#view.complain(complaint);
    this.#render(changes);
  }
}

export function startConnectionPanel(): void {
  const root = $('#labels');
  // Leaves the page untouched where the workbench is present or the root is absent.
  if (window.VarnoLabelPrinting || !root) return;
  const isPhone = window.VarnoPrinters !== undefined;
  const view = buildView(root, isPhone);
  // The controls stay hidden here and no panel is started, so nothing is read or listened to.
  if (!isPhone && !isOwnComputer()) {
    view.intro(window.VarnoAndroid ? texts.oldApp : texts.elsewhere);
    return;
  }
  view.intro(isPhone ? texts.onPhone : texts.onComputer);
  showControls(root, isPhone);
  new ConnectionPanel(root, view).start();
}
