import type { TeamPersonRecord } from '../../../contract/people';

/** Taken over from the shop's older program, which numbers its devices. */
export function isOriginalDevice({ object_type, source_device_id }: TeamPersonRecord): boolean {
  return object_type === 'cashier_device' && /^[1-9]\d{0,19}$/.test(source_device_id ?? '');
}
