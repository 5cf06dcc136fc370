import { services } from '../../core/services';

/** Changes who may use a shop's database. */
export function changeAccess<Reply>(method: 'POST' | 'PUT' | 'DELETE', path: string, body?: unknown): Promise<Reply> {
  return services.api<Reply>(path, {
    method,
    connectionDetection: true,
    ...(body !== undefined && { headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) }),
  });
}
