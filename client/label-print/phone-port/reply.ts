import { isRecord } from '../../core/json-record';

/** What the phone's app says. Text that can't be read answers nobody: the call ends by its time. */
export function readReply(data: unknown): Record<string, unknown> {
  try {
    const reply: unknown = typeof data === 'string' ? JSON.parse(data) : data;
    return isRecord(reply) ? reply : {};
  } catch {
    return {};
  }
}
