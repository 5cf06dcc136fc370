import { services } from '../../core/services';

/** A line that dies without a word must not hold the page: pressed again, the same change is asked for once more. */
const limitMs = 20_000;

/** Changes who may use a shop's database. */
export function changeAccess<Reply>(method: 'POST' | 'PUT' | 'DELETE', path: string, body?: unknown): Promise<Reply> {
  return services.api<Reply>(path, {
    method,
    connectionDetection: true,
    signal: AbortSignal.timeout(limitMs),
    ...(body !== undefined && { headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) }),
  });
}
