import { purchasePaths } from '../../../contract/purchase';
import { errorStatus } from '../../core/requests/error';
import { services } from '../../core/services';

/** Changes to the shop's suppliers, and the question what a deletion would change. */
export async function sendSupplierChange<Reply>(path: string, body: object): Promise<Reply> {
  const reply = await services.api<Reply>(path, {
    method: 'POST',
    json: body,
    preserveDatabaseSessionOnForbidden: true,
    changesNothing: path === purchasePaths.supplierDeletePreview,
  });
  // What the editor has read of suppliers is out of date.
  window.VarnoProductEditorContext?.invalidate();
  return reply;
}

/** Without an answer, or with one that the shop didn't mean, nobody knows whether it has been done. */
export function isOutcomeUnknown(error: unknown): boolean {
  const status = errorStatus(error);
  return status === 0 || status >= 500;
}

/** Somebody else has changed or deleted the supplier since the list was read. */
export const isOutdated = (error: unknown): boolean => [404, 409].includes(errorStatus(error));
