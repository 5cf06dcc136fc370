import { services } from '../../core/services';

/** Changes who may use a shop's database. */
export function changeAccess<Reply>(method: 'POST' | 'PUT' | 'DELETE', path: string, body?: object): Promise<Reply> {
  return services.api<Reply>(path, {
    method,
    connectionDetection: true,
    json: body,
  });
}
