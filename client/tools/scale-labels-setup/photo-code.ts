import { isRecord } from '../../core/json-record';

const codeOf = (found: unknown): string => (isRecord(found) && typeof found.barcode === 'string' ? found.barcode : '');

/** The code that was found in a photo; empty unless it is the only one. */
export function singleBarcode(reply: unknown): string {
  if (Array.isArray(reply)) return reply.length === 1 ? codeOf(reply[0]) : '';
  if (!isRecord(reply)) return '';
  const others = Array.isArray(reply.candidates) ? reply.candidates.length : 0;
  return reply.found === true && reply.count === 1 && others === 0 ? codeOf(reply) : '';
}
