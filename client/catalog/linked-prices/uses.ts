import { catalogPaths, type RecentSimilarCodes } from '../../../contract/catalog';
import { holdCurrent } from '../../core/current';
import { isEditorOpen } from '../../core/navigation/product-editor';
import { reasonOf } from '../../core/requests/refusals';
import { services } from '../../core/services';
import { codeInput, isFieldOff, usageScope } from './field';
import { isCodeListOpen, openCodeList } from './options';
import { shownProduct } from './product';
import { codesIn, keepRecentCodes, longestCode, recentCodes } from './recent-codes';

/** Which codes were used last is known to the database: it is the same on all devices of an account. */

const quietly = { preserveDatabaseSessionOnForbidden: true };

/** Raised at every use: what was read before it doesn't know it. */
let uses = 0;
const reads = new Map<string, Promise<RecentSimilarCodes>>();

function take(scope: string, { items }: RecentSimilarCodes): void {
  keepRecentCodes(scope, codesIn(items));
  if (isCodeListOpen()) openCodeList();
}

async function sendUse(scope: string, code: string): Promise<void> {
  const isLast = holdCurrent(usageScope, () => uses);
  try {
    const reply = await services.api<RecentSimilarCodes>(catalogPaths.similarCodeUsage, {
      ...quietly,
      method: 'POST',
      json: { code },
    });
    if (isLast()) take(scope, reply);
  } catch (error) {
    if (scope === usageScope()) services.notice(`联动码没有记入最近使用：${reasonOf(error)}`, true);
  }
}

export function recordUsed(typed: string, scope = usageScope()): void {
  const code = typed.trim();
  if (!scope || scope !== usageScope() || !code || code.length > longestCode || isFieldOff()) return;
  uses += 1;
  keepRecentCodes(scope, [code, ...recentCodes()]);
  void sendUse(scope, code);
}

/** One read at a time, whoever asks. */
export function readRecentCodes(scope: string): Promise<RecentSimilarCodes> {
  const running = reads.get(scope);
  if (running) return running;
  const read = services
    .api<RecentSimilarCodes>(catalogPaths.recentSimilarCodes, quietly)
    .finally(() => reads.delete(scope));
  reads.set(scope, read);
  return read;
}

export async function refreshRecent(): Promise<void> {
  const scope = usageScope();
  if (!scope || isFieldOff() || !isEditorOpen()) return;
  const isCurrent = holdCurrent(
    usageScope,
    () => uses,
    () => shownProduct.generation,
  );
  try {
    const reply = await readRecentCodes(scope);
    if (isCurrent()) take(scope, reply);
  } catch {
    // The list that is there serves as well.
  }
}

/** Takes a code of the list into the field. */
export function useCode(code: string): void {
  const input = codeInput();
  if (!input) return;
  input.value = code;
  recordUsed(code);
  input.dispatchEvent(new Event('change', { bubbles: true }));
}
