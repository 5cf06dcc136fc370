import type { CashierEntryContext, CashierIdentity } from '../../../contract/checkout';
import type { Cents } from '../../../contract/values';
import type { CurrencyTest } from '../../core/current';
import type { ScopedIdentity } from '../../core/identity';
import type { CashierEntry, CheckoutApi } from '../services';
import { isSellingWithdrawn } from '../session/scope';
import { isCash } from './entry-rules';

/** What the dialog works from: the server's answer, or what this device kept of an earlier one. */
export type EntryContext = Partial<CashierEntryContext> & {
  offline_local?: boolean;
};

export interface SignInFields {
  readonly dialog: HTMLDialogElement;
  readonly form: HTMLFormElement;
  /** Holds the choice; the list that people see is the picker's. */
  readonly cashier: HTMLSelectElement;
  readonly number: HTMLInputElement;
  readonly cash: HTMLInputElement;
  readonly password: HTMLInputElement;
}

/** One opening of the dialog. */
export interface SignIn {
  readonly api: CheckoutApi;
  readonly scope: () => ScopedIdentity;
  /** Whose till it was when the dialog opened. */
  readonly expected: ScopedIdentity;
  readonly isSameTill: CurrencyTest;
  /** The same with every attempt: a shift whose answer was lost isn't opened twice. */
  readonly operationId: string;
  readonly fields: SignInFields;
  /** Closes the dialog. */
  readonly finish: (entry: CashierEntry | null) => void;
  /** Read while the password is typed, and kept when this is done: the line may break as soon as the till is open. */
  readonly waysToPay: Promise<void>;
  isOpen: boolean;
  isSubmitting: boolean;

  context: EntryContext | null;
  /** The reading that counts; each new one ends the one before. */
  reading: AbortController | null;
  roster: readonly CashierIdentity[];
  /** The roster is the context's, not one that was kept. */
  isRosterRead: boolean;
  /** The context is on its way. */
  isReading: boolean;
  /** Somebody has pressed the key too early: goes on with what stands in the fields once the reading has ended. */
  onceRead: (() => void) | null;
  /** Since the key was pressed, a name has come that its user hasn't seen, or a shift was found left open. */
  hasNews: boolean;

  mode: 'list' | 'number';
  cashMode: 'preset' | 'manual';
  isCashModeChosen: boolean;
  manualCash: string;
  cashNote: string;
  /** What lay in the drawer when the shift began that the shop has lost. */
  readonly formerCash: Cents | undefined;
  message: { text: string; isError: boolean };

  /** Why a shift that was opened here without a network keeps the till shut; empty when none does. */
  waitingShift: string;
  retryTimer: number | undefined;
}

export const isForSameTill = ({ isSameTill, scope }: SignIn): boolean => isSameTill() && !isSellingWithdrawn(scope());

/** The cashier whose shift on this device goes on. */
export const resumedId = ({ context }: SignIn): number | null => context?.cashier_availability?.resume_id ?? null;

export const occupiedIds = ({ context }: SignIn): readonly number[] | undefined =>
  context?.cashier_availability?.occupied_ids;

export const isOccupied = (signIn: SignIn, { id }: CashierIdentity): boolean =>
  occupiedIds(signIn)?.includes(id) === true;

export const chosenId = ({ mode, fields }: SignIn): number | null =>
  mode === 'list' && fields.cashier.value !== '' ? Number(fields.cashier.value) : null;

/** Counted when the shift began; it stays until the shift is closed. */
export function lockedCash({ context }: SignIn): Cents | null {
  const shift = context?.current_shift;
  return shift?.id && Number.isSafeInteger(shift.opening_cash_cents) && shift.opening_cash_cents >= 0
    ? shift.opening_cash_cents
    : null;
}

/** What the shop puts into every drawer. */
export function presetCash({ context, expected }: SignIn): Cents | null {
  const float = context?.opening_cash;
  const isUsable = float?.resource_id === expected.resource_id && float.configured === true;
  return isUsable && isCash(float.total_cents) ? float.total_cents : null;
}

/** Why nobody can sign in as it is; empty when somebody can. */
export function blockReason(signIn: SignIn): string {
  const { waitingShift, context } = signIn;
  const blocked = waitingShift || context?.cashier_availability?.blocked_reason;
  if (blocked) return blocked;
  const [resumed, chosen] = [resumedId(signIn), chosenId(signIn)];
  return resumed !== null && chosen !== null && chosen !== resumed ? '换人前，请先结束这台设备的当前班次。' : '';
}

export function mayEnter(signIn: SignIn): boolean {
  const { isSubmitting, context, mode, isRosterRead } = signIn;
  if (isSubmitting || !context || blockReason(signIn)) return false;
  if (mode === 'number') return context.supports_cashier_number === true;
  return isRosterRead && (chosenId(signIn) !== null || resumedId(signIn) !== null);
}

/** Nobody has to wait for the cashiers before he presses the key. */
export function mayPress(signIn: SignIn): boolean {
  if (signIn.onceRead) return false;
  return signIn.isReading ? !blockReason(signIn) : mayEnter(signIn);
}
