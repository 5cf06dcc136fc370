import type { PayrollEmployee } from '../../../contract/payroll';
import type { PayrollResult } from '../../../contract/payroll-settlement';
import type { Id } from '../../../contract/values';
import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { randomUuid } from '../../core/values/random-uuid';
import { showStatusLine } from '../../ui/notices/status-line';
import { setWorking } from '../../ui/working-button';

/** What lies on the owner's desk: one settlement of one employee. */
export const desk = {
  employees: [] as readonly PayrollEmployee[],
  employee: null as PayrollEmployee | null,
  /** Of the stored period that the next save changes; empty for a new one. */
  periodId: '' as Id,
  /** Names the new period, however often it is sent before an answer comes. */
  creation: '',
  /** The one on screen. */
  result: null as PayrollResult | null,
  /** The rules on screen are those of a stored period, not the employee's own. */
  showsStoredRules: false,
  /** What lies there is paid already: settling it again makes a second wage. */
  isPaid: false,
};

let settlements = 0;
/** Changes by hand, and how many of them have been saved or given up. */
let [changes, settledChanges] = [0, 0];
/** The save that is on its way, and the key that was pressed for it. */
let saving = { settlement: 0, key: '' };

/** From now on answers that an earlier settlement waits for change nothing on the desk. */
export function clearDesk(employee: PayrollEmployee | null): void {
  settlements += 1;
  Object.assign(desk, { employee, periodId: '', creation: randomUuid(), result: null, isPaid: false });
  settledChanges = changes;
  showSaving();
}

export function noteChange(): void {
  changes += 1;
}

/** Whether leaving would cost what somebody has filled in. */
export const hasUnsavedChanges = (): boolean => changes !== settledChanges;

/** Call it when the changes are sent; what it answers, when they are saved. What is typed in between isn't. */
export function holdChanges(): () => void {
  const sent = changes;
  return () => {
    settledChanges = sent;
  };
}

/** Tells after each wait whether the same settlement still lies there. */
export const holdSettlement = (): (() => boolean) => holdCurrent(() => settlements);

/** Null while this settlement is being saved already. */
export function beginSaving(key: string): { end(): void } | null {
  if (saving.settlement === settlements) return null;
  const own = { settlement: settlements, key };
  saving = own;
  showSaving();
  return {
    end() {
      if (saving === own) saving = { settlement: 0, key: '' };
      showSaving();
    },
  };
}

function showSaving(): void {
  const isSaving = saving.settlement === settlements;
  for (const id of ['savePayrollDraft', 'finalizePayroll']) {
    const key = $<HTMLButtonElement>(`#${id}`);
    setWorking(key, isSaving && saving.key === id);
    if (key) key.disabled = isSaving;
  }
}

/** How everything that is done at the desk has ended. */
export function showStatus(text: string, isError = false): void {
  showStatusLine($('#payrollCalculationStatus'), text, isError);
}
