import { editorDialog, isEditorOpen } from '../../core/navigation/product-editor';
import { feeCell, feeField, feeLimits, fillFee, mayFillFee, mayOpenCalculator, typedFee } from './fee-field';
import { readLastTotal, writeLastTotal } from './stored';

/** The next product often has the fees of the last one: one press takes them over. */

let lastTotal: number | null = null;
/** What the user gave the product that is open. */
let typedTotal: number | null = null;

const reuseKey = (): HTMLElement | null => feeCell()?.querySelector<HTMLElement>('[data-fee-reuse]') ?? null;

function refresh(): void {
  lastTotal = readLastTotal(feeLimits());
  const key = reuseKey();
  if (key) key.ariaDisabled = String(lastTotal === null);
}

function reuse(event: Event): void {
  event.preventDefault();
  if (lastTotal !== null && mayOpenCalculator()) fillFee(lastTotal);
}

function reuseByKey(event: KeyboardEvent): void {
  if (event.key !== 'Enter' && event.key !== ' ') return;
  // The editor's Enter would go on to the next field.
  event.stopPropagation();
  if (event.repeat) event.preventDefault();
  else reuse(event);
}

function keepTotal(): void {
  if (isEditorOpen()) return;
  if (typedTotal !== null) writeLastTotal(typedTotal);
  typedTotal = null;
  refresh();
}

export function startFeeReuse(): void {
  refresh();
  reuseKey()?.addEventListener('click', reuse);
  reuseKey()?.addEventListener('keydown', reuseByKey);
  feeField()?.addEventListener('input', () => {
    if (mayFillFee()) typedTotal = typedFee();
  });
  editorDialog()?.addEventListener('close', keepTotal);
}
