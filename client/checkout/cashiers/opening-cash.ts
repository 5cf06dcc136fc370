/*
 * Decides whether the opening cash is the shop's preset or typed by hand, and fetches the preset
 * when the context came without it. A locked amount overrides both and makes the fetch needless.
 * Failure to read is no obstacle: the note changes and the cashier types the amount.
 */
import { cashierPaths } from '../../../contract/cashier';
import type { CashFloat } from '../../../contract/checkout';
import { draw } from './drawing';
import { isCash } from './entry-rules';
import { lockedCash, presetCash, type SignIn } from './sign-in';

/** Where the opening cash comes from, as long as the cashier hasn't said. */
export function settleCashMode(signIn: SignIn): void {
  const hasPreset = presetCash(signIn) !== null;
  // A choice made by the cashier is kept, except that preset falls back to manual when there is no
  // preset to use.
  if (lockedCash(signIn) !== null) signIn.cashMode = 'manual';
  else if (!signIn.isCashModeChosen) signIn.cashMode = hasPreset ? 'preset' : 'manual';
  else if (!hasPreset) signIn.cashMode = 'manual';
}

export function chooseCashMode(signIn: SignIn, mode: SignIn['cashMode']): void {
  const isPossible = lockedCash(signIn) === null && (mode === 'manual' || presetCash(signIn) !== null);
  if (signIn.isSubmitting || !isPossible) return;
  signIn.cashMode = mode;
  signIn.isCashModeChosen = true;
  draw(signIn);
}

const isFloat = (float: CashFloat | undefined, resourceId: string): float is CashFloat =>
  float?.resource_id === resourceId && typeof float.configured === 'boolean' && isCash(float.total_cents);

/** Without it the cashier types the amount. */
export async function readOpeningCash(signIn: SignIn, isCurrent: () => boolean): Promise<void> {
  const { context, expected, reading } = signIn;
  if (!context || lockedCash(signIn) !== null || isFloat(context.opening_cash, expected.resource_id)) return;
  signIn.cashNote = '正在读取门店底金…';
  draw(signIn);
  const options = { cache: 'no-store', ...(reading ? { signal: reading.signal } : {}) } as const;
  const float = await signIn.api<CashFloat>(cashierPaths.openingCash, options).catch(() => undefined);
  // During the wait a newer reading may have begun or the context been replaced. The late answer
  // is then dropped without touching the note or the mode.
  if (!isCurrent() || signIn.context !== context) return;
  const isRead = isFloat(float, expected.resource_id);
  signIn.cashNote = isRead ? '' : '暂时没读到门店底金，可手动输入。';
  if (isRead) signIn.context = { ...context, opening_cash: float };
  // Runs after the context is replaced, so that the mode is settled with the new amount in view.
  settleCashMode(signIn);
  draw(signIn);
}
