import type { ApiOptions } from '../../core/requests/options';
import { services } from '../../core/services';

/** Asks for payments. The device keeps no copy of them, and a refusal says nothing about the shop's products. */
export function askPayments<Reply>(path: string, options: ApiOptions = {}): Promise<Reply> {
  const marks: ApiOptions = { connectionDetection: true, preserveDatabaseSessionOnForbidden: true };
  return services.api<Reply>(path, { ...marks, ...options });
}
