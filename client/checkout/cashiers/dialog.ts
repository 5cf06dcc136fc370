/*
 * Runs the dialog in which a cashier signs in at the till, one attempt at a time, and gives the
 * outcome as a promise. `openCashierEntry` builds a `SignIn` record with the state of the attempt,
 * shows the dialog and starts reading the cashiers; drawing, reading and entering are handed that
 * same record. Its `finish` clears up and resolves the promise, with null when the cashier leaves.
 * The listeners from `bindCashierEntry` outlive the attempts and act on whichever one is in
 * `present`.
 */
import { randomHex } from '../../core/bytes';
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { keepPaymentPolicy } from '../payment-methods/policy';
import type { CashierEntry, CashierEntryDialog, CheckoutApi } from '../services';
import { despiteRenewal } from '../session/request';
import { holdTill } from '../session/scope';
import { draw, drawWith, leadToPassword } from './drawing';
import { enter } from './entering';
import { typedCash } from './entry-rules';
import { keptRoster } from './kept-roster';
import { chooseCashMode } from './opening-cash';
import { fillChoice, mountPicker } from './picker';
import { readCashiers } from './reading';
import { isForSameTill, type SignIn, type SignInFields } from './sign-in';

/**
 * The attempt now on screen. It is set and cleared together with `answer`; listeners that find
 * null here do nothing.
 */
let present: SignIn | null = null;
let answer: Promise<CashierEntry | null> | null = null;

/**
 * All or nothing: if a single element is missing from the page, there is no sign-in.
 */
function findFields(): SignInFields | null {
  const dialog = $<HTMLDialogElement>('#cashierEntryDialog');
  const form = $<HTMLFormElement>('#cashierEntryForm');
  const cashier = $<HTMLSelectElement>('#cashierEntryForm [name="cashier_id"]');
  const field = (name: string) => $<HTMLInputElement>(`#cashierEntryForm [name="${name}"]`);
  const [number, cash, password] = [field('cashier_number'), field('opening_cash'), field('password')];
  return dialog && form && cashier && number && cash && password
    ? { dialog, form, cashier, number, cash, password }
    : null;
}

type Options = Parameters<CashierEntryDialog['open']>[0];

export function openCashierEntry(options: Options): Promise<CashierEntry | null> {
  // A second call during an attempt gets the same promise, and its own options are not used.
  if (answer) return answer;
  const fields = findFields();
  // `answer` stays null here, so a later call looks for the fields again.
  if (!fields) return Promise.resolve(null);
  answer = new Promise((resolve) => {
    const signIn = newSignIn(options, fields, resolve);
    present = signIn;
    show(signIn);
  });
  return answer;
}

/** On the phone the sign-in's own first request brings a new authorization. */
const askingAgain =
  (api: CheckoutApi, isWanted: () => boolean): CheckoutApi =>
  (path, options) =>
    despiteRenewal(
      () => api(path, options),
      () => options?.signal?.aborted !== true && isWanted(),
    );

/**
 * With `formerCash` its sum is filled in and counts as chosen; without it the sum starts at "0"
 * and the choice is still open.
 */
function newSignIn(
  { api, scope, formerCash }: Options,
  fields: SignInFields,
  resolve: (entry: CashierEntry | null) => void,
): SignIn {
  // The scope at the moment of opening, kept beside the function that reads the current one, so
  // that a change in between can be noticed.
  const expected = scope();
  const signIn: SignIn = {
    api: askingAgain(api, () => signIn.isOpen && isForSameTill(signIn)),
    scope,
    expected,
    isSameTill: holdTill(scope),
    operationId: `entry-${randomHex()}`,
    fields,
    finish: (entry) => {
      // An attempt ends once: after `clearUp` the record is no longer `present`, so a second or
      // late call changes nothing, even if another attempt has begun.
      if (present !== signIn) return;
      clearUp(signIn);
      resolve(entry);
    },
    waysToPay: despiteRenewal(keepPaymentPolicy).catch(() => {
      // The till asks again once it is open.
    }),
    isOpen: true,
    isSubmitting: false,
    context: null,
    reading: null,
    roster: keptRoster(expected),
    isRosterRead: false,
    isReading: false,
    onceRead: null,
    hasNews: false,
    mode: 'list',
    cashMode: 'manual',
    isCashModeChosen: formerCash !== undefined,
    manualCash: formerCash === undefined ? '0' : typedCash(formerCash),
    cashNote: '',
    formerCash,
    message: { text: '', isError: false },
    waitingShift: '',
    retryTimer: undefined,
  };
  return signIn;
}

/**
 * The fields are emptied before anything is filled in, and the dialog opens without waiting for
 * the reading started last.
 */
function show(signIn: SignIn): void {
  const { dialog, form } = signIn.fields;
  form.reset();
  drawWith(mountPicker(signIn, () => readCashiers(signIn, { isRefresh: true })));
  fillChoice(signIn);
  draw(signIn);
  dialog.showModal();
  form.querySelector<HTMLElement>('[data-entry-mode="list"]')?.focus({ preventScroll: true });
  leadToPassword(signIn);
  void readCashiers(signIn);
}

function clearUp(signIn: SignIn): void {
  const { dialog, form, cashier } = signIn.fields;
  window.clearTimeout(signIn.retryTimer);
  // From here on a request of this attempt is no longer repeated after a renewal, because `api`
  // checks `isOpen`.
  Object.assign(signIn, { isOpen: false, isSubmitting: false });
  signIn.reading?.abort();
  // Cleared before the dialog closes: its close event then finds no attempt to leave, and the next
  // call to `openCashierEntry` starts a new one.
  [present, answer] = [null, null];
  drawWith(null);
  const all = $<HTMLFieldSetElement>('#cashierEntryFields');
  if (all) all.disabled = false;
  form.reset();
  // Takes the names of this attempt out of the page and leaves only the empty choice.
  cashier.replaceChildren(new Option('请选择收银员', ''));
  if (dialog.open) dialog.close();
}

/** The shop may know of the shift already: its answer is awaited. */
function leave(): void {
  if (present && !present.isSubmitting) present.finish(null);
}

function changeMode(signIn: SignIn, mode: SignIn['mode']): void {
  if (signIn.isSubmitting || signIn.mode === mode) return;
  Object.assign(signIn, { mode, onceRead: null });
  draw(signIn);
  if (mode === 'number') signIn.fields.number.focus();
  // Reads only what is still lacking: with a context at hand, changing to the number asks for
  // nothing, while changing to the list does so until the roster has been read.
  if (!signIn.context || (mode === 'list' && !signIn.isRosterRead)) void readCashiers(signIn);
}

/**
 * Call it once, since each call would add the listeners again.
 */
export function bindCashierEntry(): void {
  const fields = findFields();
  if (!fields) return;
  const { dialog, form, cash } = fields;
  $('#closeCashierEntry')?.addEventListener('click', leave);
  dialog.addEventListener('cancel', (event) => {
    // The browser would close the dialog by itself, even during a submission; `leave` decides
    // instead.
    event.preventDefault();
    leave();
  });
  // A browser closes a dialog at the second Escape in a row, whatever it was told.
  dialog.addEventListener('close', () => {
    // It may have been opened again since.
    if (dialog.open) return;
    // Opened again at once, so that the outcome of the submission still finds its dialog.
    if (present?.isSubmitting) dialog.showModal();
    else leave();
  });
  window.addEventListener('online', () => {
    // Once a context is there, a connection that comes back causes no new reading.
    if (present && !present.context) void readCashiers(present);
  });
  form.addEventListener('submit', (event) => {
    // The browser would otherwise submit the form itself; `enter` does the work here.
    event.preventDefault();
    if (present) void enter(present);
  });
  form.addEventListener('change', () => present && draw(present));
  cash.addEventListener('input', () => {
    // Whoever has counted the drawer needn't do so again when the shop's own sum arrives.
    if (present?.cashMode === 'manual') Object.assign(present, { manualCash: cash.value, isCashModeChosen: true });
  });
  form.addEventListener('click', ({ target }) => {
    // A click can land on something inside a button, so the button around it is looked up. Buttons
    // with neither data attribute pass through without effect.
    const button = target instanceof Element ? target.closest<HTMLElement>('button') : null;
    const { entryMode, cashMode } = button?.dataset ?? {};
    if (!present) return;
    if (entryMode === 'list' || entryMode === 'number') changeMode(present, entryMode);
    if (cashMode === 'preset' || cashMode === 'manual') chooseCashMode(present, cashMode);
  });
  $('#readCashiersAgain')?.addEventListener('click', () => {
    if (present) void readCashiers(present, { isRefresh: true });
  });
  $('#openCashierPage')?.addEventListener('click', () => {
    // Ends the attempt with null first, so that the modal dialog doesn't cover the page being
    // opened.
    leave();
    void services.openTeam('cashiers');
  });
}
